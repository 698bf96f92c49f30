import type { ShellPage } from "#types/shell.ts";

/** The latest of each page. */
const running = new WeakMap<ShellPage, AbortController>();

/** Of a dictation that begins to be recognised, here or by a service. */
export function dictationSignal(page: ShellPage): AbortSignal {
	const handle = new AbortController();
	running.set(page, handle);
	return handle.signal;
}
/** Its user has discarded it: nobody gets the rest. */
export const dropDictation = (page: ShellPage): void => running.get(page)?.abort();
