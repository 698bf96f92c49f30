import {
	appendBrewChipMarkdown,
	findBrewChipsInContent,
	stripBrewChipsFromContent,
} from "#utils/brews/brewChipMarkdown.ts";
import { recordOf, textOf } from "#utils/chat/loose.ts";
import type { ToolArgs } from "#utils/chat/toolArgs.ts";
import { breakModelMarks } from "#utils/reasoning/modelMarks.ts";

/** The notes whose whole text the model has seen: only that may be replaced, and only while it is still the same. */
export class BodiesRead {
	private readonly seen = new Map<number, string>();
	/** Results that the model gets with its next step. */
	private readonly arriving = new Map<number, string>();

	/** `data` is what `get_note` has answered. */
	add(data: unknown, { include }: ToolArgs = {}): void {
		const { id, body, body_truncated: isCut } = recordOf(data);
		const isWanted = !Array.isArray(include) || include.length === 0 || include.includes("body");
		const text = textOf(body);
		const isWhole = !isCut && breakModelMarks(text) === text; // some models see it changed
		if (isWanted && isWhole) this.arriving.set(Number(id), stripBrewChipsFromContent(text));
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

/** New text for a note, with the links to its summaries, which models never see. */
export const keepBrewChips = (stored: string, content: string): string =>
	findBrewChipsInContent(stored).reduce((text, chip) => appendBrewChipMarkdown(text, chip), content);
