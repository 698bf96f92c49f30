import { createHash } from "node:crypto";
import type { NoteItem, NoteUpdates } from "#types/store.ts";
import { mergeApart } from "#utils/notes/mergeApart.ts";

/** Enough to know the spoken words again: years of them would fill the memory. */
const withShortened = <Row extends NoteUpdates>(row: Row): Row =>
	row.transcript
		? { ...row, transcript: createHash("sha256").update(row.transcript).digest("base64") }
		: { ...row };

interface KnownNote {
	/** As it was told them last. */
	told: NoteItem;
	/** As one of them has read or sent it itself: many go on from that, and look at no answer. */
	own: NoteItem;
}

/** The text that was changed into the one sent: the nearer one, and only what was told last where no line of the own is left. */
function findChanged({ told, own }: KnownNote, sent: string): string {
	const lines = new Set(sent.split("\n").filter((line) => line.trim()));
	const isReplaced = !own.content.split("\n").some((line) => lines.has(line));
	const isOwn = !isReplaced && countChanges(own.content, sent) < countChanges(told.content, sent);
	return isOwn ? own.content : told.content;
}
/** Words that only one of both has. */
function countChanges(before: string, after: string): number {
	const counts = new Map<string, number>();
	for (const word of before.split(/\s+/)) counts.set(word, (counts.get(word) ?? 0) + 1);
	for (const word of after.split(/\s+/)) counts.set(word, (counts.get(word) ?? 0) - 1);
	return Array.from(counts.values()).reduce((sum, count) => sum + Math.abs(count), 0);
}

/** What clients know of each note: what they send is a change of that, and somebody may have written or spoken meanwhile. */
export class KnownNotes {
	private readonly known = new Map<number, KnownNote>();

	/** `sent`: what the client has just made of it. */
	give(note: NoteItem, sent: NoteUpdates = {}): NoteItem {
		const told = withShortened(note);
		const own = { ...(this.known.get(note.id)?.own ?? told), ...withShortened(sent) };
		this.known.set(note.id, { told, own });
		return note;
	}
	/** To a client that goes on from this answer. */
	giveAnew(note: NoteItem): NoteItem {
		this.known.delete(note.id);
		return this.give(note);
	}

	/** Whoever sends a whole note back has changed some of it; the rest stays as it is by now. */
	keepNewer(updates: NoteUpdates, stored: NoteItem): NoteUpdates {
		const known = this.known.get(stored.id);
		if (!known) return updates;
		const sent = withShortened(updates);
		const names = Object.keys(updates) as (keyof NoteUpdates)[];
		// A title or workspace that comes alone is meant, also when it was the same before somebody changed it.
		const isWhole = names.length > 1 || names[0] === "transcript";
		const unchanged = names.filter(
			(name) => isWhole && (sent[name] === known.told[name] || sent[name] === known.own[name]),
		);
		return {
			...updates,
			...Object.fromEntries(unchanged.map((name) => [name, stored[name]])),
			...(updates.content !== undefined && {
				content: mergeApart(findChanged(known, updates.content), stored.content, updates.content).text,
			}),
		};
	}
}
