/*
 * Answers requests to have speech recognised by the cloud, by a named provider or by the user's
 * own server. What goes to the cloud passes through `cloudSpeech`, and everything else through
 * `speechInForce.recognise` with a choice that says who hears it. Failures of the cloud's
 * transcriptions, and of files under the user's own key, are caught and become answers with
 * `success: false`, while a failed dictation to a chosen service rejects. `cloudTranscribe` and
 * `transcribeDictation` take their abort signal from the page, so `dropDictation` can stop them.
 */
import { randomUUID } from "node:crypto";
import { readFile, stat } from "node:fs/promises";
import type { cloud } from "#bridge/contract/cloud.ts";
import type { keys } from "#bridge/contract/keys.ts";
import { fromPage, type HandlersOf } from "#bridge/define.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { checkCloudHealth, classifyAndLog, getCloudConfig } from "#helpers/speech/cloud/askCloud.ts";
import { type CloudSpeech, joinReports } from "#helpers/speech/cloud/cloudSpeech.ts";
import type { FFmpegUtils } from "#helpers/speech/ffmpegUtils.ts";
import type { SpeechInForce } from "#helpers/speech/speechInForce.ts";
import { sendEvent } from "#helpers/windows/sendEvent.ts";
import type { NoteRecordingProvider, SttConfig } from "#types/speech.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import { NO_SPEECH_CODE } from "#utils/speech/normalizeSttResult.ts";
import { readChoice, type SpeechChoice } from "#utils/speech/speechChoice.ts";
import { OWN_KEY_LIMIT_BYTES } from "#utils/speech/speechTarget.ts";
import { byService } from "#utils/speech/whoHears.ts";
import { dictationSignal } from "./dictationSignal.ts";

interface CloudSpeechNeeds {
	cloudSpeech: CloudSpeech;
	/** Long recordings go in pieces for minutes, and the rest of them follows a change of the settings. */
	speechInForce: Pick<SpeechInForce, "recognise">;
	ffmpeg: Pick<FFmpegUtils, "readAsWav">;
}
/**
 * The values are strings because they are sent on as form fields: logs are declined with "false",
 * not with a boolean.
 */
type CloudHints = Partial<Record<"language" | "prompt" | "sendLogs", string>>;
const scope = "transcription";
const TOO_LARGE = "File too large. Maximum size for bring-your-own-key is 25 MB.";

export const cloudSpeechHandlers = ({ cloudSpeech, speechInForce, ffmpeg }: CloudSpeechNeeds) => {
	/** The cloud's refusals, with what windows branch on. */
	const refused = (error: unknown, label: string, disabled: string) => {
		const message = errorMessage(error);
		// Without an address the error itself doesn't matter: the caller's `disabled` text is the
		// answer, and nothing is logged.
		if (!cloudSpeech.getUrl() || message.includes("not configured")) {
			return { success: false, error: disabled } as const;
		}
		const code = errorCode(error);
		// A recording without speech is an ordinary outcome, so it is answered like other failures
		// but not logged as an error.
		if (code !== NO_SPEECH_CODE) debugLogger.error(label, message, scope);
		const messageKey = classifyAndLog(error, cloudSpeech.getUrl())?.messageKey;
		// `code` and `messageKey` are left out when there is none, so a window can test for their
		// presence.
		return {
			success: false,
			error: message,
			...(code && { code }),
			...(messageKey && { messageKey }),
		} as const;
	};

	// Errors pass through to the caller. A result without text counts as a success with an empty
	// one.
	const dictated = async (recording: Uint8Array, choice: SpeechChoice, signal?: AbortSignal) => {
		const heard = await speechInForce.recognise(recording, choice, { context: "dictation", signal });
		const { text = "", model, incomplete } = heard;
		return { success: true as const, text, model, incomplete };
	};
	const proxied = (
		provider: "mistral" | "openrouter",
		{ audioBuffer, model, language }: { audioBuffer: Uint8Array; model?: string; language?: string },
		initialPrompt?: string,
	) => dictated(audioBuffer, { hearer: byService(provider, model), language, initialPrompt });

	return {
		cloudTranscribe: fromPage(async (page, audio: Uint8Array, hints: CloudHints = {}) => {
			// Registered before the first await, so that a dictation discarded right after the
			// call is already found by `dropDictation`.
			const signal = dictationSignal(page);
			const clientTranscriptionId = randomUUID();
			// The id comes after the hints, so a hint of the same name can't replace it. The same
			// id is in the form and in the answer, which lets a window match the two.
			const fields = { ...hints, clientTranscriptionId };
			try {
				const work = { purpose: "dictation", fields, signal } as const;
				const { replies, ...heard } = await cloudSpeech.transcribe(audio, work);
				// The spread order decides: the id replaces one in `heard`, and the joined reports
				// of the replies win over both.
				return { success: true, ...heard, clientTranscriptionId, ...joinReports(replies) } as const;
			} catch (error) {
				const disabled = "Cloud transcription is disabled. Please use a local provider.";
				return refused(error, "Cloud transcription error", disabled);
			}
		}),
		transcribeAudioFileCloud: fromPage(async (page, filePath: string) => {
			// A total of 0 means that the number of pieces isn't known yet: (0, 0) is told as
			// "splitting", and (1, 2) as "transcribing" with one of two done.
			const onProgress = (chunksCompleted: number, chunksTotal: number) =>
				sendEvent(page, "upload-transcription-progress", {
					stage: chunksTotal === 0 ? "splitting" : "transcribing",
					chunksTotal,
					chunksCompleted,
				});
			try {
				const work = { purpose: "file_upload", onProgress } as const;
				// The replies to the single pieces stay here; the window gets only the joined
				// result.
				const { replies: _, ...heard } = await cloudSpeech.transcribe(filePath, work);
				return { success: true, ...heard } as const;
			} catch (error) {
				const disabled = "Cloud file transcription is disabled. Please use a local provider.";
				return refused(error, "Cloud audio file transcription error", disabled);
			}
		}),
		cloudHealthCheck: () => checkCloudHealth(cloudSpeech),
		getSttConfig: () => getCloudConfig<SttConfig>("stt-config", cloudSpeech),
		getNoteRecordingConfig: () =>
			getCloudConfig<{ providers: NoteRecordingProvider[] }>("note-recording-config", cloudSpeech),

		// The list of words becomes one prompt: ["Anna", "Graz"] is sent as "Anna Graz". Without a
		// list there is no prompt.
		proxyMistralTranscription: ({ contextBias, ...asked }) =>
			proxied("mistral", asked, contextBias?.join(" ")),
		proxyOpenRouterTranscription: ({ prompt, ...asked }) => proxied("openrouter", asked, prompt),
		transcribeDictation: fromPage((page, recording: Uint8Array, choice: SpeechChoice) =>
			dictated(recording, choice, dictationSignal(page)),
		),
		/** To the provider or server that the settings name, with the key that belongs to it. */
		transcribeAudioFileByok: async (filePath, settings) => {
			try {
				// Inside the `try`, so that settings which can't be turned into a choice also end
				// as an answer.
				const choice = readChoice(settings);
				// The size is asked for before anything is read, so a file that will be refused
				// never gets into memory. A file of exactly the limit isn't large.
				const isLarge = (await stat(filePath)).size > OWN_KEY_LIMIT_BYTES;
				if (isLarge && choice.hearer.provider !== "custom") throw new Error(TOO_LARGE);
				// Only a file for the user's own server can still be large here. It is converted
				// to WAV, and smaller ones are sent byte for byte.
				const sound = await (isLarge ? ffmpeg.readAsWav(filePath) : readFile(filePath));
				const heard = await speechInForce.recognise(sound, choice, { context: "noteRecording" });
				const { text = "", incomplete } = heard;
				return { success: true, text, ...(incomplete && { incomplete }) };
			} catch (error) {
				const [message, code] = [errorMessage(error), errorCode(error)];
				debugLogger.error("BYOK audio file transcription error", message, scope);
				// An error without a code looks up "", which has no entry, so its own message is
				// used. `REFUSALS` is declared further down, which is fine because it is read only
				// when a handler runs.
				return { success: false, error: REFUSALS[code ?? ""] ?? message, ...(code && { code }) };
			}
		},
	} satisfies Partial<HandlersOf<typeof cloud> & HandlersOf<typeof keys>>;
};

/** What people can do about a service's refusal of a file. */
const REFUSALS: Record<string, string> = {
	API_KEY_MISSING: "No API key configured. Add your key in Settings.",
	INVALID_KEY: "Invalid API key. Check your key in Settings.",
};
