/** A record of its own with the named fields. */
export const pick = <T extends object, K extends keyof T>(record: T, keys: readonly K[]): Pick<T, K> =>
	Object.fromEntries(keys.map((key) => [key, record[key]])) as Pick<T, K>;
