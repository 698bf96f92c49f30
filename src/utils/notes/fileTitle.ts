const signs = new Intl.Segmenter(undefined, { granularity: "grapheme" });
const encoder = new TextEncoder();
const bytesOf = (text: string): number => encoder.encode(text).length;

/** The beginning of a name, in whole signs: file systems count bytes, and a Japanese sign has three. */
export function cutFileName(name: string, maxBytes: number): string {
	if (bytesOf(name) <= maxBytes) return name;
	let cut = "";
	for (const { segment } of signs.segment(name)) {
		if (bytesOf(cut + segment) > maxBytes) break;
		cut += segment;
	}
	return cut.trimEnd();
}

/** Of 255; the rest is for an ending, and for what a file is called while it is written. */
const MAX_TITLE_BYTES = 200;
/** A title without the characters that file systems refuse. */
export const fileTitle = (title: string | null | undefined): string =>
	cutFileName((title || "Untitled").replace(/[/\\?%*:|"<>\0]/g, "-"), MAX_TITLE_BYTES);
