import { BREW_CHIP_RE, stripBrewChipsFromContent } from "#utils/brews/brewChipMarkdown.ts";
import { recordOf, textOf } from "#utils/chat/loose.ts";
import type { ToolArgs } from "#utils/chat/toolArgs.ts";
import { findDifferences } from "#utils/lib/findDifferences.ts";

/** The notes whose whole text the model has seen: only that may be replaced, and only while it is still the same. */
export class BodiesRead {
	private readonly seen = new Map<number, string>();
	/** Results that the model gets with its next step. */
	private readonly arriving = new Map<number, string>();

	/** `data` is what `get_note` has answered. */
	add(data: unknown, { include }: ToolArgs = {}): void {
		const { id, body, body_truncated: isCut } = recordOf(data);
		const isWanted = !Array.isArray(include) || include.length === 0 || include.includes("body");
		if (isWanted && !isCut) this.arriving.set(Number(id), stripBrewChipsFromContent(textOf(body)));
	}
	/** The model has written it itself. Another text of the same step was written without it, and would take it away. */
	addOwn(id: number, content: string): void {
		this.seen.delete(id);
		this.arriving.set(id, stripBrewChipsFromContent(content));
	}
	/** The model sees what has arrived. */
	nextStep(): void {
		for (const [id, body] of this.arriving) this.seen.set(id, body);
		this.arriving.clear();
	}
	forget(id: number): void {
		this.seen.delete(id);
	}
	/** Empty for a note that hasn't been read. */
	textOf(id: number): string {
		return this.seen.get(id) ?? "";
	}

	/** Why a note's text can't be replaced, for the model; null when nothing speaks against it. */
	refusalFor(id: number, stored?: string): string | null {
		const again = `Read it with get_note and include ["body"], then update it.`;
		const seen = this.seen.get(id);
		if (seen === undefined) {
			const advice = `${again} If it is too long to be read whole, leave its text alone and say so.`;
			return `you have not read the whole text of note ${id}, and would delete the rest. ${advice}`;
		}
		const isSame = stored === undefined || seen === stripBrewChipsFromContent(stored);
		return isSame ? null : `note ${id} has changed since you read it. ${again}`;
	}
}

const LINES = /^.*\S.*$/gm;
/**
 * New text for a note, with the links to its summaries, which models never see: each stays above the line that it stood
 * above.
 */
export function keepBrewChips(stored: string, content: string): string {
	const linesOf = (text: string) => stripBrewChipsFromContent(text).match(LINES) ?? [];
	const olds = linesOf(stored);
	const nows = [...content.matchAll(LINES)];
	const changes = findDifferences(
		olds,
		nows.map(([line]) => line),
		(old, now) => old === now,
	);
	let [text, done] = ["", 0];
	for (const { 0: chip, index } of stored.matchAll(BREW_CHIP_RE)) {
		const line = olds.length - linesOf(stored.slice(index + chip.length)).length;
		const change = changes.findLast(({ from, to }) => from < line || to === line);
		const now = change ? change.newTo + Math.max(0, line - change.to) : line;
		const place = nows[now]?.index ?? content.length;
		const above = (text + content.slice(done, place)).trimEnd();
		text = `${above}${above && "\n\n"}${chip}\n${place < content.length ? "\n" : ""}`;
		done = place;
	}
	return text + content.slice(done);
}
