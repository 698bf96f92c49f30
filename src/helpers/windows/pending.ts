/** Waits here until the window that it is meant for takes it, once. A newer one replaces it. */
export function pending<T>(nothing: T) {
	let waiting = nothing;
	return {
		put: (value: T): void => {
			waiting = value;
		},
		take: (): T => {
			const taken = waiting;
			waiting = nothing;
			return taken;
		},
	};
}
