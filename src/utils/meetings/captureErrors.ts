import type { RecordingError } from "#utils/dictation/recordingErrors.ts";

type Texts =
	| "notes.capture.startFailed"
	| "notes.capture.microphoneLost"
	| "notes.capture.systemAudioLost"
	| "notes.capture.notStored"
	| "notes.recordings.transcriptIncomplete";

/** What happens to a recorded conversation, in words, with what the system or an engine said itself. */
export const captureError = (
	texts: Texts,
	rawMessage?: string,
	transcriptionId?: number | null,
): RecordingError => ({
	title: `${texts}.title`,
	messageKey: `${texts}.description`,
	rawMessage,
	transcriptionId,
});
