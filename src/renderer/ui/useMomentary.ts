import { useEffect, useState } from "react";

/** A state that goes back to `rest` by itself. */
export function useMomentary<T>(rest: T, lastsMs: number): [value: T, setValue: (next: T) => void] {
	const [value, setValue] = useState(rest);
	useEffect(() => {
		if (value === rest) return;
		const timer = setTimeout(() => setValue(rest), lastsMs);
		return () => clearTimeout(timer);
	}, [value, rest, lastsMs]);
	return [value, setValue];
}
