/*
 * Keeps a React state and a `localStorage` entry in step. The first render reads the entry, or
 * writes `initial` there if it has none; later changes go to the storage first, then to the ref,
 * then to the state. So a write or conversion that throws is logged and leaves the shown value as
 * it was.
 */
import { useCallback, useRef, useState } from "react";
import { logger } from "#renderer/app/logger.ts";

interface Options<T> {
	serialize?: (value: T) => string;
	deserialize?: (text: string) => T;
}
type Next<T> = T | ((current: T) => T);

/** A value kept in the shared storage. It is read once; other windows' changes are not followed. */
export function useLocalStorage<T>(
	key: string,
	initial: T,
	{ serialize = JSON.stringify, deserialize = JSON.parse }: Options<T> = {},
): [value: T, setValue: (next: Next<T>) => void, remove: () => void] {
	const [value, setValue] = useState<T>(() => {
		try {
			const stored = localStorage.getItem(key);
			if (stored !== null) return deserialize(stored);
			localStorage.setItem(key, serialize(initial)); // for readers that go straight to the storage
		} catch (error) {
			logger.warn(`The stored "${key}" can't be read`, error);
		}
		return initial;
	});

	// Updaters start from here, as `value` stays the same until the next render: from 1, two
	// `set((n) => n + 1)` in one handler give 3.
	const current = useRef(value);
	const set = useCallback(
		(next: Next<T>) => {
			try {
				const wanted = next instanceof Function ? next(current.current) : next;
				localStorage.setItem(key, serialize(wanted));
				current.current = wanted;
				setValue(wanted);
			} catch (error) {
				logger.error(`"${key}" can't be stored`, error);
			}
		},
		[key, serialize],
	);
	const remove = useCallback(() => {
		try {
			localStorage.removeItem(key);
			current.current = initial;
			setValue(initial);
		} catch (error) {
			logger.error(`"${key}" can't be removed`, error);
		}
	}, [key, initial]);
	return [value, set, remove];
}
