/** One start of a server at a time: whoever asks meanwhile shares it, and a stop calls it off. */
export class SingleStart {
	private current: { work: Promise<void>; cancel: AbortController } | null = null;
	/** The application quits: nothing may start any more. */
	isClosed = false;

	/** `refusal` is what a start fails with that is called off or comes too late. */
	constructor(private readonly refusal: string) {}

	/** The start looks at its signal after each wait, before it makes anything that would stay behind. */
	run(start: (cancelled: AbortSignal) => Promise<void>): Promise<void> {
		if (this.isClosed) return Promise.reject(new Error(this.refusal));
		if (this.current) return this.current.work;
		const cancel = new AbortController();
		const work = start(cancel.signal).finally(() => {
			if (this.current?.cancel === cancel) this.current = null;
		});
		this.current = { work, cancel };
		return work;
	}

	/** Answers once nothing of it is left. */
	async cancel(): Promise<void> {
		const { current } = this;
		this.current = null;
		current?.cancel.abort(new Error(this.refusal));
		await current?.work.catch(() => {}); // whoever asked for it hears of it
	}

	/** Also calls off the current one. */
	close(): Promise<void> {
		this.isClosed = true;
		return this.cancel();
	}
}
