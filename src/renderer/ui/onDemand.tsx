import { type ComponentType, type ReactNode, useEffect, useRef, useState } from "react";

/**
 * A component in a module of its own, fetched when it is first drawn. React's `lazy` would do, but keeps what has come
 * hidden for 300 ms, and whoever has pressed Escape or typed on by then meant something else.
 */
export function onDemand<P extends object>(
	load: () => Promise<{ default: ComponentType<P> }>,
	meanwhile: ReactNode = null,
): ComponentType<P> {
	let Loaded: ComponentType<P> | undefined;
	return function OnDemand(props: P) {
		const [{ error }, setOutcome] = useState<{ error?: unknown }>({});
		const isThere = useRef(Loaded !== undefined); // another one may bring it before the effect
		useEffect(() => {
			if (isThere.current) return;
			load().then(
				(module) => {
					Loaded = module.default;
					setOutcome({});
				},
				(failure: unknown) => setOutcome({ error: failure }),
			);
		}, []);
		if (error) throw error;
		return Loaded ? <Loaded {...props} /> : meanwhile;
	};
}
