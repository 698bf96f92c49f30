import type { StreamingFailure } from "#types/speech.ts";
import type { NoteItem } from "#types/store.ts";
import type { EngineRole } from "#utils/catalogue/engineRole.ts";
import { NO_SPEECH_CODE } from "#utils/speech/normalizeSttResult.ts";

/** One failure of a dictation, as its owner hears of it. */
export interface RecordingError {
	code?: string;
	/** Of a server's answer. */
	status?: number;
	/** The key of a text. */
	title: string;
	/** Also a key. It wins over the description. */
	messageKey?: string;
	/** What the texts put in. */
	values?: Record<string, string>;
	/** In words: what the engine or provider advises. */
	description?: string;
	/** The row that keeps the recording: it can be tried again. */
	transcriptionId?: number | null;
	/** What the engine or provider said itself. */
	rawMessage?: string;
	/** Words that were heard and are delivered nowhere. */
	spokenText?: string;
	/** The note whose recording was cut off, which can go on. */
	recorded?: Pick<NoteItem, "id" | "title" | "folder_id">;
	/** Which engine failed. */
	role?: EngineRole;
	/** The words are there already, or come all the same. */
	hasWords?: boolean;
}
/** Finds the text of a key; keys come from errors, too. */
type FindText = (key: string, values?: Record<string, string>) => string;

/** Nothing went wrong: the user, a crash or the end of the application came between. */
export const INTERRUPTED_CODE = "INTERRUPTED";
const SESSION_EXPIRED_TITLE = "hooks.audioRecording.errorTitles.sessionExpired";
const TITLE_KEYS: Record<string, string> = {
	[NO_SPEECH_CODE]: "dictation.noSpeech.title",
	AUTH_EXPIRED: SESSION_EXPIRED_TITLE,
	AUTH_REQUIRED: SESSION_EXPIRED_TITLE,
	OFFLINE: "hooks.audioRecording.errorTitles.offline",
};

export const noSpeechError = (transcriptionId: number | null): RecordingError => ({
	code: NO_SPEECH_CODE,
	title: "dictation.noSpeech.title",
	messageKey: "dictation.noSpeech.description",
	transcriptionId,
});
export const interruptedError = (
	by: "dictation.stopped" | "dictation.interrupted",
	transcriptionId: number | null,
): RecordingError => ({ code: INTERRUPTED_CODE, title: by, transcriptionId });
/** Some words are delivered, and the recording has the others. */
export const partialError = (rawMessage: string, transcriptionId: number | null): RecordingError => ({
	title: "notes.recordings.transcriptIncomplete.title",
	rawMessage,
	transcriptionId,
	role: "speech",
	hasWords: true,
});
/** They are delivered as they were heard. */
export const untidiedError = (
	reason: Pick<RecordingError, "code" | "status" | "messageKey" | "rawMessage">,
): RecordingError => ({ ...reason, title: "dictation.cleanupFailed", role: "text", hasWords: true });
export const pasteError = (description: string): RecordingError => ({
	title: "dictation.paste.title",
	description,
	hasWords: true,
});
/** Somebody may have spoken, and nothing was recorded. */
export const microphoneLateError = (): RecordingError => ({
	code: INTERRUPTED_CODE,
	title: "dictation.microphone.late.title",
	messageKey: "dictation.microphone.late.description",
});
export const microphoneLostError = (): RecordingError => ({
	code: INTERRUPTED_CODE,
	title: "notes.capture.microphoneLost.title",
	messageKey: "dictation.microphone.lost",
	hasWords: true,
});
/** The recording goes on, and its words come at the end. */
export const streamingError = ({ error, code, messageKey }: StreamingFailure): RecordingError => ({
	code: code ?? INTERRUPTED_CODE,
	title: code === "NETWORK_ERROR" ? "streaming.errors.cloudUnreachable.title" : "dictation.streaming.title",
	messageKey: messageKey ?? "dictation.streaming.goesOn",
	rawMessage: error,
	role: "speech",
});
export const getRecordingErrorTitle = ({ code = "", title }: RecordingError, t: FindText): string =>
	t((Object.hasOwn(TITLE_KEYS, code) && TITLE_KEYS[code]) || title);

export function getRecordingErrorDescription(error: RecordingError, t: FindText): string {
	const { code, messageKey, description = "", values } = error;
	if (code === NO_SPEECH_CODE) return t("dictation.noSpeech.description");
	return messageKey ? t(messageKey, values) : description;
}

/** By the names that browsers give to a microphone that doesn't open. */
const MICROPHONE_ERRORS: Record<string, string> = {
	NotAllowedError: "denied",
	PermissionDeniedError: "denied",
	NotFoundError: "missing",
	DevicesNotFoundError: "missing",
	NotReadableError: "busy",
	TrackStartError: "busy",
};
export function describeMicrophoneError(name: string, error: string): RecordingError {
	const kind = (Object.hasOwn(MICROPHONE_ERRORS, name) && MICROPHONE_ERRORS[name]) || "failed";
	const texts = `dictation.microphone.${kind}`;
	return { title: `${texts}.title`, messageKey: `${texts}.description`, values: { error } };
}
