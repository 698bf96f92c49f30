import { as, domain, event, OF_THIS_MOMENT, question, request, send, signal } from "#bridge/define.ts";
import type { PasteToolsResult } from "#types/platform.ts";
import type { Outcome } from "#types/result.ts";
import type { AudioMetadata } from "#types/storeResults.ts";
import type { DictationPlace } from "#utils/insertion/dictationPlace.ts";

/** What is being said right now. The window makes the id up: the first words wait for nobody. */
export interface SpokenRecording {
	id: string;
	noteId: number | null;
	startedAt: number;
}

export interface PasteOptions {
	/** The text came from a streaming engine: the target is ready sooner. */
	fromStreaming?: boolean;
	/** Only false leaves the text on the clipboard. */
	restoreClipboard?: boolean;
	/** Without permission to paste, leaving the text on the clipboard counts as done. */
	allowClipboardFallback?: boolean;
	/** What `takeDictationPlace` has answered: the text goes nowhere else. */
	place?: DictationPlace | null;
	/** The voice agent's: a terminal gets no several lines of it, which joined could do something else. */
	isAnswer?: boolean;
}
/**
 * "copied": nobody took the text, and the clipboard has it. "missed": the user has copied something else or opened another
 * note since, and it is nowhere, as it is "elsewhere", while another window is in front.
 */
export type PasteOutcome = "pasted" | "copied" | "missed" | "elsewhere";

/** From the press of the hotkey to the text in its place, and what is learned from its corrections. */
export const dictation = domain({
	// To the overlay only.
	onToggleDictation: signal("toggle-dictation", OF_THIS_MOMENT),
	/** With the note that this one goes into, or null. */
	onStartDictation: event("start-dictation", as<number | null>()),
	onStopDictation: signal("stop-dictation"),

	/** Appends to its sound on the disk. Answers how many bytes are there: the rest has to be sent again. */
	keepSpokenSound: request(
		"keep-spoken-sound",
		as<(recording: SpokenRecording, from: number, sound: Uint8Array) => number>(),
	),
	/** It has ended, and its file becomes the sound of this row. */
	storeSpokenSound: request(
		"store-spoken-sound",
		as<(recording: SpokenRecording, transcriptionId: number, metadata?: AudioMetadata) => Outcome>(),
	),
	/** The application quits once the recording under way is stored. */
	answerKeepRecording: question("keep-recording", as<() => void>(), { limitMs: 3000 }),
	discardSpokenSound: request("discard-spoken-sound", as<(recording: SpokenRecording) => Outcome>()),
	/** For an overlay that opens: the rows of what an earlier one could not finish, and can be tried again. */
	takeUpInterrupted: request("take-up-interrupted", as<() => number[]>()),
	/** The name of the disk that recordings lie on, when it has no room left. */
	getFullDisk: request("get-full-disk", as<() => string | null>()),
	/** The same when nothing can be written there, as after a fault of the disk. */
	getReadOnlyDisk: request("get-read-only-disk", as<() => string | null>()),

	/** A dictation begins, or may: gets ready to paste. */
	capturePasteTarget: request("capture-paste-target", as<() => Outcome>()),
	/** A dictation has ended: where the user was at the press of the hotkey, or is now if there was none. */
	takeDictationPlace: request("take-dictation-place", as<() => DictationPlace>()),
	/** Rejects with a message for the user when the text can't be pasted. */
	pasteText: request("paste-text", as<(text: string, options?: PasteOptions) => PasteOutcome>()),
	/** Of the window in front, right before words are pasted there. People choose an input method's word from a list. */
	answerAfterWord: question("after-word", as<() => void>(), { limitMs: 10_000 }),
	answerTextBeforeCaret: question("text-before-caret", as<() => string>(), { limitMs: 500 }),
	/**
	 * Puts them into this note, if its text has the keyboard, without the clipboard. Null where only keys can, as in a title. Later
	 * than `until` it leaves them out, well before the limit: who has no answer offers them elsewhere.
	 */
	answerSpokenWords: question(
		"spoken-words",
		as<(words: string, noteId: number, until: number) => "pasted" | "missed" | null>(),
		{ limitMs: 20_000 },
	),
	/** What has become of them there, for half a minute. */
	tellSpokenWords: send("spoken-words-edited", as<(words: string, text: string) => void>()),
	checkPasteTools: request("check-paste-tools", as<() => PasteToolsResult>()),
	readClipboard: request("read-clipboard", as<() => string>()),
	writeClipboard: request("write-clipboard", as<(text: string) => Outcome>()),
	checkAccessibilityPermission: request(
		"check-accessibility-permission",
		as<(silent?: boolean) => boolean>(),
	),
	promptAccessibilityPermission: request("prompt-accessibility-permission", as<() => boolean>()),

	getDictionary: request("db-get-dictionary", as<() => string[]>()),
	setDictionary: request("db-set-dictionary", as<(words: string[]) => Outcome>()),
	onDictionaryUpdated: event("dictionary-updated", as<string[]>()),
	setAutoLearnEnabled: send("auto-learn-changed", as<(enabled: boolean) => void>()),
	onCorrectionsLearned: event("corrections-learned", as<string[]>()),
	undoLearnedCorrections: request("undo-learned-corrections", as<(words: string[]) => Outcome>()),
});
