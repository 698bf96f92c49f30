import { useEffect, useState } from "react";

/** The time, for clocks that run while they are seen. Those that count from the same moment go on together. */
export function useNow(everyMs = 1000, since = 0): number {
	const [now, setNow] = useState(Date.now);
	useEffect(() => {
		const wait = () => setTimeout(tick, everyMs - ((Date.now() - since) % everyMs));
		const tick = () => {
			setNow(Date.now());
			timer = wait();
		};
		let timer = wait();
		return () => clearTimeout(timer);
	}, [everyMs, since]);
	return now;
}
