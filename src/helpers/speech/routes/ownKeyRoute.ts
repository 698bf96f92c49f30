import { type KeyMember, PROVIDERS } from "#config/providers.ts";
import type { EnvironmentManager } from "#helpers/app/configuration/environmentManager.ts";
import { findServerKey, type ServerKeyStore } from "#helpers/app/configuration/serverKeys.ts";
import { transcribeViaOpenRouter } from "#helpers/speech/cloud/openRouter.ts";
import { recognisePieces } from "#helpers/speech/cloud/recognisePieces.ts";
import { uploadSpeech } from "#helpers/speech/cloud/uploadSpeech.ts";
import type { FFmpegUtils } from "#helpers/speech/ffmpegUtils.ts";
import type { SpeechRoute } from "#helpers/speech/recognise.ts";
import type { SpeechSettings } from "#helpers/speech/speechSettings.ts";
import { audioFileOf, isJoined } from "#utils/speech/audioType.ts";
import { NO_SPEECH_CODE, normalizeSttResult } from "#utils/speech/normalizeSttResult.ts";
import { type AudioFile, speechFields } from "#utils/speech/speechForm.ts";
import { longestAnswer } from "#utils/speech/speechModel.ts";
import { OWN_KEY_LIMIT_BYTES, type SpeechKeys, speechTarget } from "#utils/speech/speechTarget.ts";
import { splitLongSpeech } from "#utils/speech/splitLongSpeech.ts";
import { wavDurationSeconds } from "#utils/speech/wav.ts";
import type { SpeechHearer } from "#utils/speech/whoHears.ts";

/** A language model's answer has an end, and with it the speech that fits in. */
const OPENROUTER_SECONDS = 480;
/** Some models refuse more than 25 minutes, whatever their size. */
const PROVIDER = { longSeconds: 1200, pieceSeconds: 240 };
/** What fits into the answer of a model that ends it early, in any language. */
const SHORT_ANSWER = { longSeconds: 240, pieceSeconds: 160 };
/**
 * It may be slower than speech, and says nothing until it has heard everything: after five minutes it counts as dead. Most
 * hear one recording after another, and the last of several would wait for all of them. No piece is larger than a megabyte,
 * which is what a proxy lets pass unless it is told otherwise.
 */
const OWN_SERVER = { longSeconds: 165, pieceSeconds: 110, atOnce: 1 };
/** WAV is what every server can read; of longer speech it is more than that megabyte. */
const WAV_SECONDS = 30;
/** Speech never takes less: what is shorter by its size needs no look. */
const LEAST_BYTES_PER_SECOND = 3000;

export interface OwnKeyNeeds {
	environmentManager: Pick<EnvironmentManager, `get${KeyMember}`> & ServerKeyStore;
	ffmpeg: Pick<FFmpegUtils, "toSpeechWav" | "toSpeechMp3">;
	speechSettings: Pick<SpeechSettings, "getSttNormalizeOptions">;
}

const keysFor =
	({ address }: SpeechHearer, { environmentManager }: OwnKeyNeeds): SpeechKeys =>
	(provider) =>
		provider === "custom"
			? findServerKey(environmentManager, "speech", address)
			: environmentManager[`get${PROVIDERS[provider].key.member}`]();

/** A provider with the user's key, or the user's own server. What is too long for them goes in pieces. */
export const ownKeyRoute =
	(needs: OwnKeyNeeds): SpeechRoute =>
	async (
		recording,
		{ hearer, language, initialPrompt: prompt },
		{ context, isPiece, signal, onProgress },
	) => {
		const { ffmpeg } = needs;
		const audio = isJoined(recording) ? await ffmpeg.toSpeechMp3(recording, signal) : recording;
		const target = speechTarget(hearer, keysFor(hearer, needs));
		const hints = { language, prompt, isDictation: context === "dictation", isPiece };
		const answered = { success: true, provider: target.provider, model: target.model };

		if (target.provider === "openrouter") {
			const send = async ({ bytes }: AudioFile, signal?: AbortSignal) => {
				const heard = await transcribeViaOpenRouter(target, bytes, { ...hints, signal });
				const options = { ...needs.speechSettings.getSttNormalizeOptions(), detectRefusal: true };
				const normalized = normalizeSttResult(heard.text, options);
				if (normalized.success) return { ...heard, text: normalized.text };
				throw Object.assign(new Error(normalized.message), { code: NO_SPEECH_CODE });
			};
			const wav = await ffmpeg.toSpeechWav(audio, signal);
			const pieces = splitLongSpeech(wav, OPENROUTER_SECONDS);
			if (pieces.length === 1) return { ...answered, ...(await send(audioFileOf(wav), signal)) };
			const readers = pieces.map((piece) => async () => audioFileOf(piece.wav));
			const { text, incomplete } = await recognisePieces(readers, { send, signal, onProgress });
			return { ...answered, text, incomplete };
		}

		// Of a dictation, only Mistral's refusals begin with the name.
		const label = hints.isDictation && target.provider !== "mistral" ? "" : target.label;
		const isServer = target.provider === "custom";
		const toMp3 = async (sound: Uint8Array) => audioFileOf(await ffmpeg.toSpeechMp3(sound, signal));
		const send = (file: AudioFile, signal?: AbortSignal) => {
			const asItIs = async () => file;
			const forms = file.mime === "audio/mpeg" ? [asItIs] : [asItIs, () => toMp3(file.bytes)];
			if (isServer && (wavDurationSeconds(file.bytes) ?? 0) > WAV_SECONDS) forms.reverse();
			return uploadSpeech({ ...target, label }, forms, speechFields(target, hints), signal);
		};
		const sendWhole = async (sound: Uint8Array) => ({
			...answered,
			...(await send(audioFileOf(sound), signal)),
		});
		const service = longestAnswer(target.model) < Number.POSITIVE_INFINITY ? SHORT_ANSWER : PROVIDER;
		const { longSeconds, pieceSeconds, ...pace } = isServer ? OWN_SERVER : service;
		if (!isServer && audio.length < longSeconds * LEAST_BYTES_PER_SECOND) return sendWhole(audio);
		const fits = audio.length <= OWN_KEY_LIMIT_BYTES;
		const wav = await ffmpeg.toSpeechWav(audio, signal).catch((error: unknown) => {
			if (fits && !signal?.aborted) return null; // the service may be able to read it
			throw error;
		});
		const pieces = wav ? splitLongSpeech(wav, longSeconds, pieceSeconds) : [];
		if (pieces.length <= 1 && fits) return sendWhole((isServer && wav) || audio);
		const readers = pieces.map((piece) => async () => (isServer ? audioFileOf(piece.wav) : toMp3(piece.wav)));
		const { text, incomplete } = await recognisePieces(readers, { ...pace, send, signal, onProgress });
		return { ...answered, text, incomplete };
	};
