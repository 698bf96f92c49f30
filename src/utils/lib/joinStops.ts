/** One function that ends several subscriptions. What was never there has nothing to end. */
export const joinStops =
	(stops: readonly ((() => unknown) | undefined)[]): (() => void) =>
	() => {
		for (const stop of stops) stop?.();
	};
