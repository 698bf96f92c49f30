/** Waits here until the window that it is meant for takes it, once. A newer one replaces it. */
export function pending<T>(nothing: T, isStillWanted: (waiting: T, since: number) => boolean = () => true) {
	let waiting = nothing;
	let since = 0;
	return {
		put: (value: T): void => {
			waiting = value;
			since = Date.now();
		},
		take: (): T => {
			const taken = waiting;
			waiting = nothing;
			return isStillWanted(taken, since) ? taken : nothing;
		},
	};
}
