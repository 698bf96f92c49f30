import {
	describeMicrophoneError,
	INTERRUPTED_CODE,
	type RecordingError,
} from "#utils/dictation/recordingErrors.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

type Texts =
	| "notes.capture.startFailed"
	| "notes.capture.otherRecording"
	| "notes.capture.newNote"
	| "notes.capture.interrupted"
	| "notes.capture.microphoneLost"
	| "notes.capture.systemAudioLost"
	| "notes.capture.notStored"
	| "notes.capture.wordsLate"
	| "notes.recordings.transcriptIncomplete";

/** What happens to a recorded conversation, in words, with what the system or an engine said itself. */
export const captureError = (texts: Texts, rawMessage?: string): RecordingError => ({
	title: `${texts}.title`,
	messageKey: `${texts}.description`,
	rawMessage,
});
/** Nothing went wrong: its words are in another note than the one that was recorded into. */
export const movedError = (): RecordingError => ({
	...captureError("notes.capture.newNote"),
	code: INTERRUPTED_CODE,
	hasWords: true,
});
/** The words of a recording wait until the store takes them. */
export const NOT_STORED_CODE = "NOT_STORED";
/** The disk's name, when it is full. */
export const waitingError = (disk: string | null, rawMessage: string): RecordingError => ({
	title: "notes.capture.waiting.title",
	messageKey: disk ? "notes.capture.waiting.diskFull" : "notes.capture.waiting.unknown",
	...(disk && { values: { disk } }),
	rawMessage,
});
export const incompleteError = (rawMessage: string, transcriptionId: number | null): RecordingError => ({
	...captureError("notes.recordings.transcriptIncomplete", rawMessage),
	transcriptionId,
});
/** Browsers have names for what is wrong with a microphone; all else has to do with where the sound goes. */
export const startError = (error: unknown, fullDisk: string | null = null): RecordingError => {
	if (error instanceof DOMException) return describeMicrophoneError(error.name, error.message);
	const failed = captureError("notes.capture.startFailed", errorMessage(error));
	return fullDisk ? { ...failed, messageKey: "notes.capture.noRoom", values: { disk: fullDisk } } : failed;
};
