import type { Log } from "./log.ts";

/**
 * Work that nobody waits for: its failure is logged and stops nothing.
 * A function is started at once, so that what it throws before its first `await` is caught as well.
 */
export function inBackground(
	log: Pick<Log, "error">,
	label: string,
	work: Promise<unknown> | (() => unknown),
): void {
	const run = async () => (typeof work === "function" ? work() : work);
	run().catch((error: unknown) => log.error(`${label} failed`, error));
}
