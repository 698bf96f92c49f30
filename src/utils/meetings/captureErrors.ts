import { describeMicrophoneError, type RecordingError } from "#utils/dictation/recordingErrors.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

type Texts =
	| "notes.capture.startFailed"
	| "notes.capture.otherRecording"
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
export const incompleteError = (rawMessage: string, transcriptionId: number | null): RecordingError => ({
	...captureError("notes.recordings.transcriptIncomplete", rawMessage),
	transcriptionId,
});
/** Browsers have names for what is wrong with a microphone; all else has to do with where the sound goes. */
export const startError = (error: unknown): RecordingError =>
	error instanceof DOMException
		? describeMicrophoneError(error.name, error.message)
		: captureError("notes.capture.startFailed", errorMessage(error));
