import MarkdownIt from "markdown-it";

/** As other programs read it: with HTML, and with tables, whose cells end what looks like code. */
const reader = new MarkdownIt({ html: true });
const CODE = ["code_inline", "code_block", "fence"];

/** Where something may begin that is loaded as soon as it is shown. */
const START =
	/(?<!(?<!\\)(?:\\\\)*\\)!+(?=\[)|!*<(?=(?:img|image|video|audio|source|iframe|embed|object)\b)/gi;
/** Signs that no text has. With a number between them they stand for a start, and change nothing of what is code. */
const [PICTURE, TAG] = ["\uFDD0", "\uFDD1"];
const SIGNS = /[\uFDD0\uFDD1]/g;
const NUMBERED = /\uFDD0(\d+)\uFDD1/g;

const LINK_OF_TAG = /\uFDD1(\w+)((?:"[^"]*"|'[^']*'|[^"'>])*)>/g;
const ADDRESS = /[\s/](?:src|srcset|data|poster)\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>]+))/i;
const WORDS = /[\s/]alt\s*=\s*(?:"([^"]*)"|'([^']*)')/i;

/**
 * Merely showing a picture sends its address, and whatever a model was talked into writing there. A link waits for a click;
 * without words the address is its text. Code stays as it is.
 */
export function picturesAsLinks(markdown: string): string {
	const starts: string[] = [];
	const numbered = markdown
		.replace(SIGNS, "")
		.replace(START, (start) => `${PICTURE}${starts.push(start) - 1}${TAG}`);
	if (starts.length === 0) return markdown;
	const tokens = reader.parse(numbered, {}).flatMap((token) => [token, ...(token.children ?? [])]);
	const code = tokens.filter(({ type }) => CODE.includes(type)).map(({ content }) => content);
	const inCode = new Set(Array.from(code.join("").matchAll(NUMBERED), ([, number]) => number));
	return numbered
		.replace(NUMBERED, (_start, number: string) => {
			const start = starts[Number(number)] ?? "";
			return inCode.has(number) ? start : start.endsWith("<") ? TAG : PICTURE;
		})
		.replace(LINK_OF_TAG, (_tag, name: string, attributes: string) => {
			const [address, words] = [ADDRESS, WORDS].map((attribute) =>
				attribute.exec(attributes)?.slice(1).join("").trim(),
			);
			return address ? `[${words || address}](<${address}>)` : `&lt;${name}${attributes}>`;
		})
		.replaceAll(TAG, "&lt;")
		.replace(/\uFDD0\[\s*\](?=\(\s*<?([^\s<>)]*)|\[([^\]]*))/g, "[$1$2]")
		.replace(/\uFDD0(?=\[[^\]]*\][([])/g, "")
		.replaceAll(PICTURE, "\\!"); // "Look![1]" is one only where a list of sources stands below
}
