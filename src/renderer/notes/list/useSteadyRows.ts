import { useEffect, useState } from "react";

/** While a row is pressed all stay where they are: a note that comes in above them would move another one under the pointer. */
export function useSteadyRows<T>(rows: T): { rows: T; hold: () => void } {
	const [held, setHeld] = useState<{ rows: T } | null>(null);
	useEffect(() => {
		if (!held) return;
		const release = () => setTimeout(() => setHeld(null)); // the click comes first
		const ends = ["pointerup", "pointercancel"];
		for (const end of ends) addEventListener(end, release);
		return () => ends.forEach((end) => removeEventListener(end, release));
	}, [held]);
	return { rows: held ? held.rows : rows, hold: () => setHeld({ rows }) };
}
