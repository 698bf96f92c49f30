/** The line of a note's body that stands for one of its brews. */
interface BrewChip {
	brewId: number;
	title: string;
	createdAt: string;
}

/** `[brew:7|Meeting Minutes|2026-01-31 10:00:00]`, anywhere in a text. */
export const BREW_CHIP_RE = /\[brew:(\d+)\|([^\]|]*)\|([^\]]+)\]/g;

const toChip = ([, brewId, title = "", createdAt = ""]: RegExpExecArray): BrewChip => ({
	brewId: Number(brewId),
	title,
	createdAt,
});

export function formatBrewChipMarkdown(chip: Partial<BrewChip>): string {
	// The token must stay on one line, whatever the VeskTask is called.
	const title = (chip.title ?? "")
		.replaceAll("|", "/")
		.replace(/[[\]]/g, "")
		.replace(/\s*[\r\n]+\s*/g, " ");
	return `[brew:${Number(chip.brewId)}|${title.trim()}|${(chip.createdAt ?? "").replace(/[[\]|]/g, "")}]`;
}

/** For a line that holds one token and nothing else. */
export function parseBrewChipToken(line: string | null | undefined): BrewChip | null {
	const text = (line ?? "").trim();
	const [match] = text.matchAll(BREW_CHIP_RE);
	return match?.[0] === text ? toChip(match) : null;
}

export const findBrewChipsInContent = (content: string | null | undefined): BrewChip[] =>
	[...(content ?? "").matchAll(BREW_CHIP_RE)].map(toChip);

export const contentHasBrewChip = (content: string | null | undefined, brewId: number): boolean =>
	(content ?? "").includes(`[brew:${brewId}|`);

/** A chip stands on a line of its own, below a blank one; a brew gets just one. */
export function appendBrewChipMarkdown(content: string | null | undefined, chip: BrewChip): string {
	if (contentHasBrewChip(content, chip.brewId)) return content ?? "";
	const body = (content ?? "").trimEnd();
	return `${body}${body && "\n\n"}${formatBrewChipMarkdown(chip)}\n`;
}

/** A summary's words as text of the note. They take its chip's place: a file would have them twice. */
export function addBrewText(content: string, brewId: number, text: string): string {
	if (content.includes(text)) return content; // a double click
	const lines = content.split("\n");
	const chip = lines.findIndex((line) => parseBrewChipToken(line)?.brewId === brewId);
	if (chip >= 0) return lines.toSpliced(chip, 1, text).join("\n");
	return content.trim() ? `${content}\n\n${text}` : text;
}

/** The body as models and hashes see it. */
export const stripBrewChipsFromContent = (content: string | null | undefined): string =>
	(content ?? "")
		.replace(BREW_CHIP_RE, "")
		.replace(/\n{3,}/g, "\n\n")
		.trim();

/** A body without the chips of summaries that have left it. */
export const withoutBrewChips = (content: string, gone: readonly { id: number }[]): string => {
	const text = content.replace(BREW_CHIP_RE, (chip, id) =>
		gone.some((brew) => brew.id === Number(id)) ? "" : chip,
	);
	return text === content ? content : text.replace(/\n{3,}/g, "\n\n").trimEnd();
};

/** A chip in a model's answer would become a link to whatever brew has its number. */
export function stripForgedBrewChips(answer: string | null | undefined): { text: string; stripped: number } {
	let text = answer ?? "";
	let stripped = 0;
	// What is left around one may be another.
	for (let found = findBrewChipsInContent(text).length; found > 0; ) {
		stripped += found;
		text = text.replace(BREW_CHIP_RE, "");
		found = findBrewChipsInContent(text).length;
	}
	if (stripped > 0) text = stripBrewChipsFromContent(text.replace(/[ \t]+\n/g, "\n"));
	return { text, stripped };
}
