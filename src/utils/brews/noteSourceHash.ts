import type { NoteItem } from "#types/store.ts";
import { stripBrewChipsFromContent } from "./brewChipMarkdown.ts";

/** Another way of counting gets another version: values of an older one say nothing, least of all "changed". */
const HASH_VERSION = "v2";

/** Names what a summary was made from. Body without chips; both processes and stored values must agree on it. */
export function makeNoteSourceHash(content: string | null | undefined, transcript?: string | null): string {
	const words = (transcript ?? "").trim();
	const text = (content ?? "") + (words && `\n---\n${words}`);
	let fnv = 0x811c9dc5;
	let djb = 5381;
	for (let position = 0; position < text.length; position++) {
		const unit = text.charCodeAt(position);
		fnv = Math.imul(fnv ^ unit, 0x01000193);
		djb = (Math.imul(djb, 33) + unit) | 0;
	}
	const digits = [fnv, djb].map((value) => (value >>> 0).toString(16).padStart(8, "0"));
	return `${HASH_VERSION}:${digits.join("")}:${text.length}`;
}

export const hashOfNote = ({ content, transcript }: Pick<NoteItem, "content" | "transcript">): string =>
	makeNoteSourceHash(stripBrewChipsFromContent(content), transcript);

export const isCurrentHashFormat = (value: unknown): value is string =>
	typeof value === "string" && value.startsWith(`${HASH_VERSION}:`);
