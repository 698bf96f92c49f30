import type { NoteItem } from "#types/store.ts";
import { hasTranscript } from "#utils/transcript/storedTranscript.ts";

export type NoteEditorTab = "transcript" | "raw" | "brews" | "recordings";

export interface TabFacts {
	/** Something is being recorded into the note, or transcribed after that. */
	isCapturing: boolean;
	hasRecordings: boolean;
	/** Or there will be some. */
	hasSummaries: boolean;
}
/** The tabs of a note in their order. One that stands alone needs no switcher. */
export function noteTabs({ isCapturing, hasRecordings, hasSummaries }: TabFacts): NoteEditorTab[] {
	const tabs: [NoteEditorTab, boolean][] = [
		["transcript", isCapturing],
		["raw", true],
		["brews", hasSummaries],
		["recordings", hasRecordings],
	];
	return tabs.filter(([, isThere]) => isThere).map(([tab]) => tab);
}

/** A note that was only spoken doesn't open as an empty sheet. */
export const firstTab = ({ content, transcript }: Pick<NoteItem, "content" | "transcript">): NoteEditorTab =>
	!content.trim() && hasTranscript(transcript) ? "recordings" : "raw";

/** The chosen one; what has gone gives way to the place where its words went. */
export function shownTab(chosen: NoteEditorTab, tabs: readonly NoteEditorTab[]): NoteEditorTab {
	if (tabs.includes(chosen)) return chosen;
	return chosen === "transcript" && tabs.includes("recordings") ? "recordings" : "raw";
}
