/*
 * Gathers what one answer may cite and turns it into the fields stored with that answer. The
 * constructor fills the state from earlier messages, addRead extends it as notes are read, and
 * extrasOf puts it together once the text is there. Names and ids are kept apart, so that a note
 * can have a title here without counting as known.
 */
import type { NoteSource } from "#types/chat.ts";
import { buildCallSources, clampCallTimeMarkers, collectCallTimes } from "#utils/chat/callTime.ts";
import type { AgentLoopResult } from "./agentLoop.ts";
import { groundingOf } from "./answerText.ts";
import type { AnswerExtras, Message } from "./chatMessage.ts";
import type { LiveCall } from "./liveCallTool.ts";

/** What the answer may cite, and where it comes from. */
export class TurnSources {
	readonly known: Set<number>;
	private readonly readBefore: number[] = [];
	private readonly notes = new Map<number, NoteSource>();
	call: LiveCall | null = null;

	constructor(history: readonly Message[]) {
		this.known = new Set(
			history.flatMap(({ seenNoteIds = [], citations = [] }) => [...seenNoteIds, ...citations]),
		);
		for (const { sources = [] } of history) this.name(sources);
	}
	/** Reading a whole note doesn't tell where a search has found it. */
	name(notes: readonly NoteSource[]): void {
		for (const note of notes) this.notes.set(note.id, { ...this.notes.get(note.id), ...note });
	}
	addRead(notes: readonly NoteSource[]): void {
		this.name(notes);
		for (const { id } of notes) {
			this.known.add(id);
			// Holds what was read through this object, not what the history had seen. Duplicates
			// are allowed here, since extrasOf passes the ids through a Set.
			this.readBefore.push(id);
		}
	}
	/** Without moments of the call that nobody has transcribed yet. */
	clamp(text: string): string {
		if (!this.call) return text;
		const { mode, transcribedThroughSeconds } = this.call.meta;
		// A stream gets no upper limit. Otherwise a missing count of seconds becomes 0.
		return clampCallTimeMarkers(text, mode === "stream" ? Infinity : transcribedThroughSeconds || 0);
	}

	extrasOf(content: string, result: AgentLoopResult | null): AnswerExtras {
		const citations = result?.citations ?? [];
		const { call } = this;
		const callSources = call ? buildCallSources(collectCallTimes(content), call.meta, call.segments) : [];
		const isUnverified =
			result?.stopReason === "done" &&
			groundingOf(result.text, citations, callSources.length) === "unverified";
		// A cited note that was never named still gets a source: 12 becomes "#12".
		return {
			citations,
			sources: citations.map((id) => this.notes.get(id) ?? { id, title: `#${id}` }),
			seenNoteIds: [...new Set([...this.readBefore, ...(result?.seenNoteIds ?? [])])],
			stopped: result?.stopReason === "cancelled",
			callSources,
			...(call && callSources.length > 0 && { callSessionId: call.meta.sessionId }),
			...(isUnverified && { grounding: "unverified" }),
		};
	}
}
