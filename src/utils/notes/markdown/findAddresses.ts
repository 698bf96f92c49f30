import MarkdownIt from "markdown-it";

/**
 * An address that stands for itself is plain text, which the editor draws as a link. So nobody can change the one without
 * the other, and nothing has to be escaped.
 */
export const { linkify } = new MarkdownIt();
/** No address goes on behind them: “https://example.org”, （https://example.org）. The library knows only those of English. */
const ENDS = "[“-‟«»‹›…、。〈-】〔-〛！（），．：；？［］｛｝｟-､।،؛؟]";
linkify.onCompile = () => {
	const re = linkify.re as unknown as Record<string, string>;
	re.src_path = re.src_path!.replace("(?:(?!", `$&${ENDS}|`);
};
linkify
	.set({ fuzzyLink: false, fuzzyEmail: false }) // "README.md" is a file
	.add("//", null)
	.add("www.", {
		validate: (text, pos) => {
			const rest = text.slice(pos);
			const host = /^[\p{L}\p{N}-]+(?:\.[\p{L}\p{N}-]+)+/u.exec(rest)?.[0] ?? "";
			if (!host || !/[:/?#]/.test(rest[host.length] ?? "")) return host.length;
			return (linkify.matchAtStart(`http://${rest}`)?.lastIndex ?? 0) - "http://".length;
		},
		normalize: (match) => {
			match.url = `https://${match.url}`;
		},
	});

interface Address {
	from: number;
	to: number;
	href: string;
}
export const findAddresses = (text: string): Address[] =>
	(linkify.match(text) ?? []).map(({ index, lastIndex, url }) => ({ from: index, to: lastIndex, href: url }));

/** Whether these words are found as this address, also between what stands beside them. */
export function isAddress(words: string, href: string, before = "", after = ""): boolean {
	const from = before.length;
	const to = from + words.length;
	return findAddresses(before + words + after).some(
		(found) => found.from === from && found.to === to && sameAddress(found.href) === sameAddress(href),
	);
}

/** Browsers and readers write foreign letters as codes. */
export function sameAddress(href: string): string {
	try {
		return encodeURI(decodeURI(href));
	} catch {
		return href; // a lone "%"
	}
}
