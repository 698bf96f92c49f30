import { useEffect, useState } from "react";

/** What loads at once never flashes that it loads, nor has a screen reader say it. */
export function useTakesLong(): boolean {
	const [takesLong, setTakesLong] = useState(false);
	useEffect(() => {
		const timer = setTimeout(() => setTakesLong(true), 150);
		return () => clearTimeout(timer);
	}, []);
	return takesLong;
}
