/*
 * Sends a WAV as base64 inside a chat request and gets the transcript out of what the model writes
 * back. `ask` posts the request, and `readReply` sorts the answer into one of four kinds. A
 * reading that is cut off or repeats itself is asked for once more with other sampling settings,
 * and the one with more distinct tokens is kept. At the end the kind decides between a text and an
 * error.
 */
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { proxyFetch } from "#shell/messages/proxyFetch.ts";
import type { HeardSpeech } from "#types/speech.ts";
import type { Log } from "#utils/lib/log.ts";
import { stripReasoningText } from "#utils/reasoning/reasoningText.ts";
import { NO_SPEECH_CODE, NO_SPEECH_MESSAGE } from "#utils/speech/normalizeSttResult.ts";
import { buildOpenRouterSttBody } from "#utils/speech/openRouterSttBody.ts";
import type { SpeechHints } from "#utils/speech/speechForm.ts";
import { serviceFailure } from "#utils/speech/speechReply.ts";
import type { SpeechTarget } from "#utils/speech/speechTarget.ts";
import {
	looksLikeSttJsonEnvelope,
	parseSttJsonResponse,
	recoverTruncatedSttJson,
} from "#utils/speech/sttJsonStatus.ts";
import { wavDurationSeconds } from "#utils/speech/wav.ts";
import { analyzeSegmentRepetition } from "#utils/transcript/runawaySegment.ts";
import { countDistinctTokens } from "#utils/transcript/transcriptRepetition.ts";

const scope = "transcription";

/**
 * `text` is empty for "empty" and "unparseable". With "noSpeech" it holds whatever the model put
 * into its transcription field, which is not returned to the caller.
 */
interface Reading {
	kind: "text" | "noSpeech" | "empty" | "unparseable";
	text: string;
	/** The answer was cut off. */
	truncated: boolean;
}
export interface OpenRouterWork extends SpeechHints {
	signal?: AbortSignal;
	log?: Pick<Log, "warn">;
}

/** Has a language model that can listen write down what is said. The recording is a WAV. */
export async function transcribeViaOpenRouter(
	{ url, headers, model, label }: SpeechTarget,
	wav: Uint8Array,
	{ language, prompt, signal, log = debugLogger }: OpenRouterWork,
): Promise<HeardSpeech> {
	// Offset and length matter where the array is a view of a larger buffer: without them the
	// bytes around the recording would be encoded, too.
	const data = Buffer.from(wav.buffer, wav.byteOffset, wav.byteLength).toString("base64");
	const content = [
		{ type: "text", text: instruction(language, prompt) },
		{ type: "input_audio", input_audio: { data, format: "wav" } },
	];
	const request = { model, messages: [{ role: "user", content }], durationSec: wavDurationSeconds(wav) };
	const post = (body: object) =>
		proxyFetch(url, {
			method: "POST",
			headers: { ...headers, "Content-Type": "application/json" },
			body: JSON.stringify(body),
			signal,
		});
	const ask = async (variation: { temperature?: number; frequencyPenalty?: number }): Promise<Reading> => {
		let reply = await post(buildOpenRouterSttBody({ ...request, ...variation }));
		// Only a 400 is tried again here, and only once: a second one falls through to the check
		// below and throws.
		if (reply.status === 400) {
			const about = { status: 400, error: (await reply.text()).slice(0, 300), model };
			log.warn("OpenRouter rejected the optional request parameters; retrying without them", about, scope);
			reply = await post(buildOpenRouterSttBody({ ...request, ...variation, includeExtras: false }));
		}
		if (!reply.ok)
			throw serviceFailure(reply.status, await reply.text(), label, reply.headers.get("retry-after"));
		const answer = (await reply.json()) as ChatReply;
		const reading = readReply(answer);
		// What befell the model comes as a success, too.
		const { code, message = "" } = answer.error ?? answer.choices?.[0]?.error ?? {};
		// Text wins over a reported error, so words that came before the model failed are kept.
		// Without text the code is treated like an HTTP status, and "429" as a string becomes 429.
		if (code === undefined || reading.text) return reading;
		throw serviceFailure(Number(code), message, label, reply.headers.get("retry-after"));
	};

	let reading = await ask({});
	if (isDegenerate(reading)) {
		const { truncated } = reading;
		log.warn("OpenRouter reply looks degenerate; retrying off greedy decoding", { model, truncated }, scope);
		// A failure of the second attempt is dropped, because the first reading still stands.
		const second = await ask({ temperature: 0.2, frequencyPenalty: 0.5 }).catch(() => null);
		const isReadable = second?.kind === "text" || second?.kind === "noSpeech";
		// The second reading must have strictly more distinct tokens: a first one counted at 2
		// gives way to a second at 4, but not to another at 2. Sheer length would favour a text
		// that runs in circles.
		if (isReadable && countDistinctTokens(second.text) > countDistinctTokens(reading.text)) reading = second;
	}
	switch (reading.kind) {
		case "text":
			// `recognisePieces` looks for this same flag in its replies and passes it on in its
			// result.
			return { text: reading.text, ...(reading.truncated && { incomplete: true }) };
		case "noSpeech":
			// The code sets silence apart from a failure: `recognisePieces` takes such a piece as
			// empty and doesn't send it again.
			throw Object.assign(new Error(NO_SPEECH_MESSAGE), { code: NO_SPEECH_CODE });
		case "unparseable":
			throw new Error("OpenRouter returned an unparseable response");
		case "empty":
			log.warn("OpenRouter returned no transcript content", { model }, scope);
			throw new Error(
				reading.truncated
					? `${model} used its whole output budget before transcribing. Choose a transcription model that does not reason.`
					: `${model} returned no transcript`,
			);
	}
}

/**
 * The field names asked for here are those that `readReply` uses, so both must change together. A
 * missing hint or the language "auto" leaves a falsy entry, which the filter removes.
 */
const instruction = (language?: string, prompt?: string): string =>
	[
		"Transcribe the audio verbatim into the transcription field.",
		'Respond with a JSON object: {"has_speech": boolean, "transcription": string}.',
		"Set has_speech to true only when clear human speech is present.",
		"If the audio is silence, tones, beeps, music, noise, or otherwise has no speech, set has_speech to false and transcription to an empty string.",
		"Do not invent dialogue, labels, speaker names, or commentary.",
		language && language !== "auto" && `The audio language is "${language}".`,
		prompt && `Vocabulary hints (names/terms that may appear): ${prompt}`,
	]
		.filter(Boolean)
		.join(" ");

interface ChatFailure {
	/** As the status of an answer. */
	code?: number | string;
	message?: string;
}
/**
 * The JSON is cast to this without a check, so its fields are optional and `readReply` has to cope
 * when they are missing.
 */
interface ChatReply {
	error?: ChatFailure;
	choices?: {
		error?: ChatFailure;
		message?: { content?: string | (string | { text?: string })[] | null };
		finish_reason?: string | null;
		native_finish_reason?: unknown;
	}[];
}
function readReply({ choices }: ChatReply): Reading {
	const { message, finish_reason, native_finish_reason } = choices?.[0] ?? {};
	const isWhole = !finish_reason || finish_reason === "stop";
	// Any finish reason but "stop" counts as cut off, a missing one doesn't. The native reason can
	// overrule it: "stop" with "MAX_TOKENS" is still truncated. If it is missing, it becomes the
	// string "undefined", which doesn't match.
	const truncated = !isWhole || /max_tokens|length/i.test(String(native_finish_reason));
	// Brings the forms of `content` to one list: null gives no parts, "a" gives one, and ["a", {
	// text: "b" }] gives two, which join to "ab".
	const parts = [message?.content ?? []].flat();
	const content = stripReasoningText(
		parts.map((part) => (typeof part === "string" ? part : (part?.text ?? ""))).join(""),
	);
	if (!content) return { kind: "empty", text: "", truncated };
	const isEnvelope = truncated || looksLikeSttJsonEnvelope(content);
	// A cut-off answer goes to recovery even if it doesn't look like JSON. Afterwards undefined
	// stands for plain text, and any other falsy value for an envelope that yields nothing.
	const answer = parseSttJsonResponse(content) ?? (isEnvelope ? recoverTruncatedSttJson(content) : undefined);
	if (answer === undefined) return { kind: "text", text: content, truncated }; // a model that just writes it down
	if (!answer) return { kind: "unparseable", text: "", truncated };
	return { kind: answer.has_speech ? "text" : "noSpeech", text: answer.transcription, truncated };
}

/**
 * An empty answer isn't asked for again, even when it was cut off. An unparseable one is, but only
 * if it was cut off.
 */
const isDegenerate = ({ kind, text, truncated }: Reading): boolean =>
	kind !== "empty" && (truncated || (kind === "text" && analyzeSegmentRepetition(text).runaway));
