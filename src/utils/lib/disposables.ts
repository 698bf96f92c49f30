type Stop = () => void | Promise<void>;

/** What was started and has to be stopped again, last started first. */
export class Disposables {
	private stops: Stop[] = [];

	add(stop: Stop): void {
		this.stops.push(stop);
	}

	/** Stops all, each once, even if some fail; rejects with the failures at the end. Synchronous stops run before it returns. */
	async dispose(): Promise<void> {
		const failures: unknown[] = [];
		for (const stop of this.stops.splice(0).reverse()) {
			try {
				const stopping = stop();
				if (stopping) await stopping;
			} catch (error) {
				failures.push(error);
			}
		}
		if (failures.length > 0) throw new AggregateError(failures, "Not everything could be stopped");
	}
}
