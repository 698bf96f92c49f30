/** What the work answers; undefined as soon as the signal is aborted, so that a stop waits for nothing slow. */
export function untilAborted<T>(work: Promise<T>, signal: AbortSignal): Promise<T | undefined> {
	if (signal.aborted) {
		work.catch(() => {});
		return Promise.resolve(undefined);
	}
	return new Promise((resolve, reject) => {
		const stop = () => resolve(undefined);
		signal.addEventListener("abort", stop, { once: true });
		work.then(resolve, reject).finally(() => signal.removeEventListener("abort", stop));
	});
}
