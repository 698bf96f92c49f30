/** The longest message, in UTF-16 units. */
const MESSAGE_LIMIT = 2800;
const RULE_LINE = "─".repeat(10);

/** Markdown as Slack writes it. Nothing in a note can alert a channel or a person. */
export function markdownToMrkdwn(markdown: string | null | undefined): string {
	const held: string[] = [];
	const hold: Hold = (text) => `\0${held.push(text) - 1}\0`;
	const restore = (text: string): string =>
		text.replace(/\0(\d+)\0/g, (_mark, index: string) => restore(held[Number(index)] ?? ""));
	const holdCode = (code: string) => hold(withoutAlerts(code));
	const lines = (markdown ?? "")
		.replaceAll("\0", "")
		.replace(/```[\s\S]*?```/g, holdCode)
		.replace(/`[^`\n]+`/g, holdCode)
		.split("\n");
	return restore(lines.map((line) => inlineToMrkdwn(escapeMrkdwn(lineToMrkdwn(line)), hold)).join("\n"));
}
/** Puts a text aside that further steps mustn't change. */
type Hold = (text: string) => string;

/** Slack reads `<!channel>` and the like in code too. */
const withoutAlerts = (code: string): string => code.replace(/<(?=[!@#])/g, "&lt;");
const escapeMrkdwn = (line: string): string =>
	line.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;");

/** The first matching line wins. */
function lineToMrkdwn(line: string): string {
	const heading = /^#{1,6}\s+(.*)$/.exec(line)?.[1]?.trim();
	if (heading !== undefined) return heading && `*${replaceBold(heading, "")}*`; // it is bold already
	const [, taskIndent = "", box, task] = /^(\s*)[-*+]\s+\[([ xX])\]\s+(.*)$/.exec(line) ?? [];
	if (box) return `${taskIndent}${box === " " ? "☐" : "☑"} ${task}`;
	const [, indent = "", item] = /^(\s*)[-*+]\s+(.*)$/.exec(line) ?? [];
	if (item !== undefined) return `${indent}• ${item}`;
	return /^\s*([-*_])\s*\1\s*\1[\s\-*_]*$/.test(line) ? RULE_LINE : line;
}

/** Addresses that begin with one of Slack's own signs stay text: they would call people. */
const ADDRESS = String.raw`\[([^\]]*)\]\((?![!@#])([^)\s]+)(?:\s+"[^"]*")?\)`;
const IMAGE = new RegExp(`!${ADDRESS}`, "g");
const LINK = new RegExp(ADDRESS, "g");

function inlineToMrkdwn(line: string, hold: Hold): string {
	const toLink = (_link: string, text: string, address: string) => `<${hold(address)}${text && `|${text}`}>`;
	return replaceBold(line.replace(IMAGE, toLink).replace(LINK, toLink), "*").replace(
		/~~([^~\n]+)~~/g,
		"~$1~",
	);
}

/** Bold and highlighted words. */
const replaceBold = (line: string, sign: string): string =>
	line
		.replace(/\*\*([^*\n]+)\*\*/g, `${sign}$1${sign}`)
		.replace(/__([^_\n]+)__/g, `${sign}$1${sign}`)
		.replace(/(^|[^=])==([^\s=](?:[^=\n]*[^\s=])?)==(?!=)/g, `$1${sign}$2${sign}`);

/** Messages of one thread, parted where the text has blank lines. Blocks of code stay whole, however long. */
export function chunkMrkdwn(text: string, limit = MESSAGE_LIMIT): string[] {
	if (text.length <= limit) return text ? [text] : [];
	const chunks: string[] = [];
	let current = "";
	const close = (next: string) => {
		chunks.push(current.trim());
		current = next;
	};
	for (const block of blocksOf(text)) {
		const joined = current ? `${current}\n\n${block}` : block;
		if (joined.length <= limit) {
			current = joined;
			continue;
		}
		close(block);
		if (block.startsWith("```")) {
			if (block.length > limit) close("");
			continue;
		}
		while (current.length > limit) {
			const rest = current;
			const end = findCut(rest, limit);
			current = rest.slice(0, end);
			close(rest.slice(end));
		}
		current = current.trim();
	}
	close("");
	return chunks.filter(Boolean);
}
const blocksOf = (text: string): string[] =>
	text
		.split(/(```[\s\S]*?```)/)
		.flatMap((part, index) => (index % 2 === 1 ? part : part.split(/\n{2,}/)))
		.filter((block) => block.trim());

const INSEPARABLE = /<[^<>\s][^<>]*>|&\w+;|[\uD800-\uDBFF][\uDC00-\uDFFF]/g;
/** After a line if one ends late enough, else within it, but never within a link, an entity or a character. */
function findCut(text: string, limit: number): number {
	const lineEnd = text.lastIndexOf("\n", limit);
	if (lineEnd > limit / 2) return lineEnd;
	for (const { index, 0: piece } of text.slice(0, 2 * limit).matchAll(INSEPARABLE)) {
		if (index < limit && index + piece.length > limit) return index || limit;
	}
	return limit;
}

/** Ends the last message, or follows it where there is no room. `productUrl` may be empty. */
export function appendPushFooter(
	chunks: readonly string[],
	productUrl: string,
	limit = MESSAGE_LIMIT,
): string[] {
	const last = chunks.at(-1);
	if (last === undefined) return [];
	const footer = `_Powered by ORVASI ${productUrl ? `<${productUrl}|Corvalen>` : "Corvalen"}_`;
	const joined = `${last}\n\n${footer}`;
	return joined.length <= limit ? [...chunks.slice(0, -1), joined] : [...chunks, footer];
}
