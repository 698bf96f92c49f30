import { isDeepStrictEqual } from "node:util";
import type { SentForm, SpeechAnswer } from "#testing/speechServer.ts";

/** What a service or server takes, as its makers publish it. */
interface SpeechRule {
	/** Where it listens: the end of the address. */
	path: string;
	/** What each model may be told beside the recording; "*" is any model. One that isn't here isn't offered any more. */
	models: Record<string, { fields: string; answerTokens?: number }>;
	/** The kinds of recording that it can read. */
	sound: RegExp;
	languages: RegExp;
	/** How it says no. */
	refuse: (reason: string, status?: number) => SpeechAnswer;
	/** What it calls itself in each answer. */
	server?: string;
	maxBytes?: number;
}

const MIB = 1024 * 1024;
const ANY_SOUND = /webm|ogg|mp4|mpeg|wav|flac/;
const TWO_LETTERS = /^[a-z]{2}$/;
const FORM = "/audio/transcriptions";
const asJson = (message: string, status = 400): SpeechAnswer => ({
	status,
	body: { error: { message, type: "invalid_request_error", code: null } },
});

const RULES = {
	// openai 7.79.0, `TranscriptionCreateParams` (December 2026). Its model pages: 2,000 tokens of answer for both GPT-4o.
	openai: {
		path: FORM,
		models: {
			"gpt-4o-mini-transcribe": { fields: "language prompt stream", answerTokens: 2000 },
			"gpt-4o-transcribe": { fields: "language prompt stream", answerTokens: 2000 },
			"gpt-transcribe": { fields: "languages[] keywords[] stream" },
			"whisper-1": { fields: "language prompt response_format" },
		},
		sound: ANY_SOUND,
		languages: TWO_LETTERS,
		refuse: asJson,
		maxBytes: 25 * MIB,
	},
	// groq-sdk 1.6.0, `TranscriptionCreateParams` (August 2026)
	groq: {
		path: FORM,
		models: {
			"whisper-large-v3": { fields: "language prompt response_format" },
			"whisper-large-v3-turbo": { fields: "language prompt response_format" },
		},
		sound: ANY_SOUND,
		languages: TWO_LETTERS,
		refuse: asJson,
		maxBytes: 25 * MIB,
	},
	// Mistral's specification (August 2026)
	mistral: {
		path: FORM,
		models: { "voxtral-mini-latest": { fields: "language context_bias" } },
		sound: ANY_SOUND,
		languages: TWO_LETTERS,
		refuse: asJson,
	},
	// Its `examples/server/server.cpp` 1.9.1 (2026), started as its manual says: without `--convert`
	"whisper.cpp": {
		path: "/inference",
		models: { "*": { fields: "language prompt response_format" } },
		sound: /mpeg|wav|flac/,
		languages: /^([a-z]{2}|auto)$/,
		refuse: (_reason, status = 400) => ({
			status,
			body: status === 404 ? "File Not Found" : "Invalid request",
		}),
		server: "whisper.cpp",
	},
	// Its `openai/openai.go` (August 2026)
	ollama: {
		path: `/v1${FORM}`,
		models: { "*": { fields: "language prompt" } },
		sound: /mpeg|wav/,
		languages: TWO_LETTERS,
		refuse: asJson,
	},
	// Any of them behind nginx as it is installed: `client_max_body_size` (its documentation, 2026)
	nginx: {
		path: `/v1${FORM}`,
		models: { "*": { fields: "language prompt" } },
		sound: ANY_SOUND,
		languages: TWO_LETTERS,
		refuse: (_reason, status = 400) => ({ status, type: "text/html", body: `<h1>${status}</h1>` }),
		maxBytes: MIB,
	},
} satisfies Record<string, SpeechRule>;
export type SpeechService = keyof typeof RULES | "openrouter";

/** What it says to a request that it doesn't take. */
function findRefusal(rule: SpeechRule, { path, fields, body }: SentForm): SpeechAnswer | undefined {
	const { refuse, models } = rule;
	if (!path.endsWith(rule.path)) return refuse(`Unknown request URL: ${path}`, 404);
	if (body.length > (rule.maxBytes ?? Number.POSITIVE_INFINITY)) return refuse("Request too large", 413);
	const { file = "", model = "", language } = Object.fromEntries(fields);
	const taken = models["*"] ?? models[model];
	if (!taken) return refuse(`The model \`${model}\` does not exist`, 404);
	const known = ["file", "model", ...taken.fields.split(" ")];
	const other = fields.find(([name]) => !known.includes(name));
	if (other) return refuse(`Unknown parameter: ${other[0]}`);
	if (!rule.sound.test(file)) return refuse("Audio file might be corrupted or unsupported");
	if (language !== undefined && !rule.languages.test(language))
		return refuse(`Invalid language '${language}'`);
	return undefined;
}

// @openrouter/sdk 1.3.19 (September 2026): `ModelReasoning.mandatory`, and the models that Google's guide says it of
const ALWAYS_THINKS = /^google\/gemini-/;
// openai 7.79.0 (December 2026): shut down on 7 May 2026. Google's deprecations: Gemini 2.5 Flash on 1 December 2026.
const ENDED = ["openai/gpt-4o-audio-preview", "google/gemini-2.5-flash"];
/** OpenRouter has models that listen, and no form for recordings. */
function findChatRefusal({ body }: SentForm): SpeechAnswer | undefined {
	const { model, reasoning } = JSON.parse(body.toString()) as {
		model: string;
		reasoning?: { effort?: string };
	};
	if (ENDED.includes(model)) return asJson(`No endpoints found for ${model}.`, 404);
	if (ALWAYS_THINKS.test(model) && reasoning?.effort === "none")
		return asJson("Reasoning is mandatory for this endpoint and cannot be disabled.");
	return undefined;
}

/** Some 1.3 tokens make an English word. What follows the last one is gone without a word. */
function cut(answer: SpeechAnswer, tokens = Number.POSITIVE_INFINITY): SpeechAnswer {
	const { text } = answer.body instanceof Object && "text" in answer.body ? answer.body : {};
	const words = typeof text === "string" ? text.split(" ") : [];
	if (words.length * 1.3 <= tokens) return answer;
	const body = {
		text: words.slice(0, tokens / 1.3).join(" "),
		usage: { type: "tokens", output_tokens: tokens },
	};
	return { ...answer, body };
}

/** A stand-in that takes what the real one takes. `answer` is what it has heard. */
export const answerAs =
	(service: SpeechService, answer: (sent: SentForm, count: number) => SpeechAnswer | Promise<SpeechAnswer>) =>
	async (sent: SentForm, count = 1): Promise<SpeechAnswer> => {
		if (service === "openrouter") return findChatRefusal(sent) ?? answer(sent, count);
		const rule: SpeechRule = RULES[service];
		const said = findRefusal(rule, sent) ?? (await answer(sent, count));
		const model = Object.fromEntries(sent.fields).model ?? "";
		return { server: rule.server, ...cut(said, rule.models[model]?.answerTokens) };
	};

export interface LiveSession {
	type: string;
	audio: { input: { format: object; transcription: { model: string }; turn_detection?: object | null } };
}
// openai 7.79.0, `RealtimeTranscriptionSessionCreateRequest`, and OpenAI's guide "Realtime transcription" (December 2026)
const LIVE_HINTS: Record<string, string[]> = {
	"gpt-4o-mini-transcribe": ["language", "prompt"],
	"gpt-4o-transcribe": ["language", "prompt"],
	"gpt-live-transcribe": ["languages", "keywords"],
};
/** Why OpenAI doesn't listen live to such a session; undefined when it does. */
export function refuseLive({ type, audio }: LiveSession): string | undefined {
	const { format, transcription, turn_detection } = audio.input;
	const { model, ...hints } = transcription;
	const known = LIVE_HINTS[model];
	if (type !== "transcription") return `Invalid value: '${type}'`;
	if (!isDeepStrictEqual(format, { type: "audio/pcm", rate: 24_000 })) return "Unsupported format";
	if (!known) return `The model '${model}' does not exist`;
	const other = Object.keys(hints).find((name) => !known.includes(name));
	if (other) return `Unknown parameter: '${other}'`;
	if (model.startsWith("gpt-live") && turn_detection !== null) return "Turn detection is not supported";
	return undefined;
}
