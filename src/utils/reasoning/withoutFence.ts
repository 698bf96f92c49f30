const FENCE = /^[^\S\n]*(?:`{3,}|~{3,})[^\S\n]*([^\s`]*)[^\S\n]*$/;
/** The lines that begin and end blocks, for `replace`. */
export const FENCES = new RegExp(FENCE.source, "gm");
const MARKDOWN = /^(?:markdown|md)$/i;
const PLAIN = /^(?:|te?xt|plain(?:text)?)$/i;

/**
 * Many models hand their Markdown over as a block of code, which would be shown as one. A block in a programming language is
 * what was asked for, and so is one that stands between words.
 *
 * @param isText of a block without a language
 * @param wrapping the languages of blocks that are nothing but a wrapping if they are the whole answer
 */
export function withoutFence(
	answer: string,
	isText: (inner: string) => boolean = () => true,
	wrapping = PLAIN,
): string {
	const text = answer.trim();
	const lines = text.split("\n");
	const labels = lines.map((line) => FENCE.exec(line)?.[1]);
	const start = labels.findIndex((label) => label !== undefined);
	const label = labels[start];
	if (label === undefined) return answer;
	// Blocks within it have a language, and an end of their own.
	let open = 0;
	const found = labels.findIndex((one, line) => {
		if (line <= start || one === undefined) return false;
		open += one ? 1 : -1;
		return open < 0;
	});
	// Others have none: then the last line ends the wrapping, if each block before it has both its ends.
	const last = labels.findLastIndex((one) => one !== undefined);
	const between = labels.slice(start + 1, last).filter((one) => one !== undefined);
	const isWrapping = start === 0 && last === lines.length - 1 && MARKDOWN.test(label);
	const isLast = isWrapping && last > 0 && labels[last] === "" && between.length % 2 === 0;
	const end = isLast ? last : found < 0 ? lines.length : found;
	const inner = lines
		.filter((_line, line) => line !== start && line !== end)
		.join("\n")
		.replace(/^(?:[^\S\n]*\n)+|\s+$/g, ""); // the first line of code may be indented
	const isWhole = start === 0 && end >= lines.length - 1;
	return MARKDOWN.test(label) || (isWhole && wrapping.test(label) && isText(inner)) ? inner : answer;
}

/** The same answer for programs that know no Markdown: if it is nothing but a piece of code, that is what they get. */
export const withoutCodeMarks = (answer: string): string =>
	withoutFence(answer, undefined, /^/).replace(/^`([^`\n]+)`$/, "$1");

/** A few plain words, which nobody wanted as code or as the only value of a record. */
export function plainWords(answer: string): string {
	const text = answer.replace(FENCES, "").trim();
	if (!text.startsWith("{")) return text;
	try {
		const values = Object.values(JSON.parse(text) as object);
		return values.length === 1 && typeof values[0] === "string" ? values[0].trim() : text;
	} catch {
		return text;
	}
}
