import { errorCode } from "#utils/lib/errorMessage.ts";

/** Enough to find a text again, also where somebody has cut it. */
const BEGINNING = 24;
const MAX_KNOWN = 500;
/** A code tells no secrets. */
const CODE = /^[\w.:-]*$/;

/** How the latest refusals of servers begin. */
const known = new Set<string>();

const textsIn = (value: unknown): string[] => {
	if (typeof value === "string") return [value];
	return value instanceof Object ? Object.values(value).flatMap(textsIn) : [];
};
function parse(reply: string): unknown {
	try {
		return JSON.parse(reply);
	} catch {
		return null;
	}
}

/** Servers quote in a refusal what they were sent: dictated words, notes, and keys. People read it, and no log gets it. */
export function rememberRefusal(reply: string): void {
	for (const text of [reply, ...textsIn(parse(reply))].map((one) => one.trim()))
		if (!CODE.test(text)) known.add(text.slice(0, BEGINNING));
	for (const oldest of known) {
		if (known.size <= MAX_KNOWN) break;
		known.delete(oldest);
	}
}

/** A log's entry without what servers have said. */
export function withoutRefusals(entry: string): string;
export function withoutRefusals(entry: unknown): unknown;
export function withoutRefusals(entry: unknown): unknown {
	if (typeof entry === "string") {
		const starts = [...known].map((beginning) => entry.indexOf(beginning)).filter((start) => start >= 0);
		return starts.length > 0 ? `${entry.slice(0, Math.min(...starts))}…` : entry;
	}
	if (entry instanceof Error) {
		const message = withoutRefusals(entry.message);
		return message === entry.message ? entry : { name: entry.name, message, code: errorCode(entry) };
	}
	if (Array.isArray(entry)) return entry.map((one) => withoutRefusals(one));
	if (!(entry instanceof Object) || Object.getPrototypeOf(entry) !== Object.prototype) return entry;
	return Object.fromEntries(Object.entries(entry).map(([key, value]) => [key, withoutRefusals(value)]));
}
