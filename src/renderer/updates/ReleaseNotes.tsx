import { normalizeReleaseNotes } from "#utils/windows/releaseNotes.ts";

export const ReleaseNotes = ({ text }: { text: string }) => (
	<p className="muted scroll max-h-48 text-sm whitespace-pre-wrap select-text">{readReleaseNotes(text)}</p>
);

/** From any feed; "" when it says nothing. */
export const readReleaseNotes = (notes: unknown): string => normalizeReleaseNotes(notes, readMarkup).trim();

/** Text alone would join paragraphs and entries of a list. Nothing in such a document loads or runs. */
function readMarkup(markup: string): string {
	const lines = markup.replace(/\s+/g, " ").replace(/<br\b[^>]*>|<\/(?:p|li|div|h\d)>/gi, "$&\n");
	const { textContent } = new DOMParser().parseFromString(lines, "text/html").body;
	return textContent.replace(/ *\n */g, "\n");
}
