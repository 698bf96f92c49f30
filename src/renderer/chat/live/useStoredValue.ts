import { useCallback, useEffect, useState } from "react";

function read(key: string): string | null {
	try {
		return localStorage.getItem(key);
	} catch {
		return null; // a storage that can't be read counts as empty
	}
}

/** A text in the storage that all windows share; it follows them. */
export function useStoredValue(key: string): [value: string | null, store: (value: string) => void] {
	const [value, setValue] = useState(() => read(key));
	useEffect(() => {
		const follow = (event: StorageEvent) => {
			if (event.key === key || event.key === null) setValue(event.newValue);
		};
		addEventListener("storage", follow);
		return () => removeEventListener("storage", follow);
	}, [key]);
	const store = useCallback(
		(next: string) => {
			setValue(next);
			try {
				localStorage.setItem(key, next);
			} catch {
				// it holds for as long as this is shown
			}
		},
		[key],
	);
	return [value, store];
}
