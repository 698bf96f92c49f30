/** Listeners by name, in order of registration. The same function may listen several times. */
export class Listeners<Name, F> {
	private readonly entries = new Map<Name, { call: F }[]>();

	/** Answers the remover of exactly this registration. */
	add(name: Name, call: F): () => void {
		const entry = { call };
		this.entries.set(name, [...(this.entries.get(name) ?? []), entry]);
		return () => {
			const left = this.entries.get(name)?.filter((other) => other !== entry);
			if (left) this.entries.set(name, left);
		};
	}

	/** Those of this moment: listeners added or removed while they are called change nothing. */
	of(name: Name): F[] {
		return (this.entries.get(name) ?? []).map(({ call }) => call);
	}

	/** Those that somebody listens to. */
	names(): Name[] {
		return [...this.entries].flatMap(([name, entries]) => (entries.length > 0 ? [name] : []));
	}

	clear(name: Name): void {
		this.entries.delete(name);
	}
}
