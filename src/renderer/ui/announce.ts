/** A screen reader says it at once: for what is done without a change that it would tell of by itself. */
export function announce(text: string): void {
	// Too new for the types, and for some browsers
	const page: { ariaNotify?: (text: string) => void } = document as object;
	page.ariaNotify?.(text);
}
