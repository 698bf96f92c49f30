interface Work {
	status: string;
}
const isRunning = ({ status }: Work): boolean => status === "processing";
export const isActive = (work: Work): boolean => work.status === "queued" || isRunning(work);

/** Keeps what still runs; whatever has ended leaves the list. A late message doesn't put running work back into the queue. */
export function putActive<T extends Work>(list: readonly T[], entry: T, idOf: (entry: T) => unknown): T[] {
	const listed = list.find((other) => idOf(other) === idOf(entry));
	if (!isActive(entry)) return list.filter((other) => other !== listed);
	if (!listed) return [...list, entry];
	return isRunning(listed) && !isRunning(entry) ? [...list] : list.with(list.indexOf(listed), entry);
}
