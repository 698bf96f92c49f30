import { NO_SPEECH_CODE } from "#utils/speech/normalizeSttResult.ts";

/** One failure of a dictation, as its owner hears of it. Titles and descriptions are keys of texts, or plain English. */
export interface RecordingError {
	code?: string;
	title: string;
	description?: string;
	/** Wins over the description. */
	messageKey?: string;
	/** The row that keeps the recording: it can be tried again. */
	transcriptionId?: number | null;
	/** What the engine or provider said itself. */
	rawMessage?: string;
	/** Which kind of model failed. */
	role?: "stt" | "llm";
}
/** Finds the text of a key; keys come from errors, too. */
type FindText = (key: string) => string;

const NO_SPEECH_TITLE = "dictation.noSpeech.title";
const NO_SPEECH_DESCRIPTION = "dictation.noSpeech.description";
const SESSION_EXPIRED_TITLE = "hooks.audioRecording.errorTitles.sessionExpired";
const TITLE_KEYS: Record<string, string> = {
	[NO_SPEECH_CODE]: NO_SPEECH_TITLE,
	AUTH_EXPIRED: SESSION_EXPIRED_TITLE,
	AUTH_REQUIRED: SESSION_EXPIRED_TITLE,
	OFFLINE: "hooks.audioRecording.errorTitles.offline",
};

export const noSpeechError = (transcriptionId: number | null): RecordingError => ({
	code: NO_SPEECH_CODE,
	title: NO_SPEECH_TITLE,
	messageKey: NO_SPEECH_DESCRIPTION,
	transcriptionId,
});

export function getRecordingErrorTitle({ code = "", title }: RecordingError, t: FindText): string {
	const known = Object.hasOwn(TITLE_KEYS, code) ? TITLE_KEYS[code] : undefined;
	if (known) return t(known);
	return code === "NETWORK_ERROR" || title === NO_SPEECH_TITLE ? t(title) : title;
}

export function getRecordingErrorDescription(error: RecordingError, t: FindText): string {
	if (error.code === NO_SPEECH_CODE) return t(NO_SPEECH_DESCRIPTION);
	return error.messageKey ? t(error.messageKey) : (error.description ?? "");
}

/** By the names that browsers give to a microphone that doesn't open. */
const MICROPHONE_ERRORS = [
	{
		names: ["NotAllowedError", "PermissionDeniedError"],
		title: "Microphone Access Denied",
		description: "Please grant microphone permission in your system settings and try again.",
	},
	{
		names: ["NotFoundError", "DevicesNotFoundError"],
		title: "No Microphone Found",
		description: "No microphone was detected. Please connect a microphone and try again.",
	},
	{
		names: ["NotReadableError", "TrackStartError"],
		title: "Microphone In Use",
		description:
			"The microphone is being used by another application. Please close other apps and try again.",
	},
];
export function describeMicrophoneError(name: string, message: string): RecordingError {
	const known = MICROPHONE_ERRORS.find(({ names }) => names.includes(name));
	if (known) return { title: known.title, description: known.description };
	return { title: "Recording Error", description: `Failed to access microphone: ${message}` };
}
