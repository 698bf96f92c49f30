const MARKUP = /<[a-z][\s\S]*>/i;
const withoutTags = (markup: string): string =>
	markup
		.replaceAll(/<[^>]*>/g, " ")
		.replaceAll(/\s+/g, " ")
		.trim();

function joined(notes: unknown): string {
	if (typeof notes === "string") return notes;
	if (!Array.isArray(notes)) return "";
	return notes
		.map((entry: unknown) => (entry instanceof Object && "note" in entry ? entry.note : entry))
		.filter((note) => typeof note === "string" && note !== "")
		.join("\n\n");
}

/**
 * The release notes of any feed as plain text. `readMarkup` answers the text of an HTML document, which only
 * a window can read properly.
 */
export function normalizeReleaseNotes(notes: unknown, readMarkup: (markup: string) => string): string {
	const text = joined(notes);
	if (!MARKUP.test(text)) return text;
	try {
		return readMarkup(text).trim();
	} catch {
		return withoutTags(text);
	}
}
