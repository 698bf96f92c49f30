import { z } from "zod";
import { PROVIDERS } from "#config/providers.ts";
import type { SessionOptions, SpeechNews, SpeechService } from "./speechService.ts";

const SAMPLE_RATE = 16_000;
const SILENCE = new Uint8Array(3200);
/** Languages that the newer model knows. "multi" stands for several at once. */
const NOVA3_LANGUAGES: readonly string[] =
	"ar be bn bs bg ca hr cs da nl en et fi fr de el he hi hu id it ja kn ko lv lt mk ms mr no fa pl pt ro ru sr sk sl es sv tl ta te tr uk ur vi multi".split(
		" ",
	);
const languageOf = ({ language }: SessionOptions) =>
	language === "auto" ? undefined : language || undefined;
function modelOf(options: SessionOptions): "nova-3" | "nova-2" {
	const language = languageOf(options);
	const codes = [language, language?.split("-")[0]?.toLowerCase()];
	return !language || codes.some((code) => NOVA3_LANGUAGES.includes(code ?? "")) ? "nova-3" : "nova-2";
}

const flag = z.boolean().optional().catch(undefined);
const text = z.string().optional().catch(undefined);
const messageSchema = z.object({
	type: z.string(),
	request_id: text,
	description: text,
	is_final: flag,
	from_finalize: flag,
	start: z.number().optional().catch(undefined),
	duration: z.number().optional().catch(undefined),
	channel: z
		.object({ alternatives: z.array(z.object({ transcript: text })) })
		.optional()
		.catch(undefined),
});

/** Every stretch of sound is answered, silence too, and the session's end by closing it. */
export const deepgram: SpeechService = {
	name: "Deepgram WebSocket",
	url: `${PROVIDERS.deepgram.base.replace("https", "wss")}/listen`,
	query: (options) => {
		const { sampleRate = SAMPLE_RATE, keyterms = [] } = options;
		const language = languageOf(options);
		const model = modelOf(options);
		const hint = model === "nova-3" ? "keyterm" : "keywords";
		return [
			["encoding", "linear16"],
			["sample_rate", String(sampleRate)],
			["channels", "1"],
			["model", model],
			["punctuate", "true"],
			["smart_format", "true"],
			["interim_results", "true"],
			["endpointing", "300"], // the default of 10 ms would cut sentences at every breath
			["utterance_end_ms", "1000"],
			["language", language ?? "multi"], // without one, all is taken for English
			...keyterms.filter(Boolean).map((term): [string, string] => [hint, term]),
		];
	},
	headers: (token) => {
		const isIssued = token.split(".").length === 3; // signed, for a session; the user's own key is no such thing
		return { Authorization: `${isIssued ? "Bearer" : "Token"} ${token}` };
	},
	modelOf,
	isReadyWhenOpen: true,
	connectMs: 30_000,
	endMs: 5000,
	answersWithinMs: 2500,
	tokenMs: 270_000,
	warm: { renewAfterMs: 240_000, isReopened: true },
	open({ sampleRate = SAMPLE_RATE }) {
		let turn = 0;
		/** Of what keeps it open before the first sound: the service counts that, too. */
		let silentMs = 0;
		return {
			read(raw): SpeechNews {
				const message = messageSchema.parse(raw);
				switch (message.type) {
					case "Metadata":
						return { sessionId: message.request_id };
					case "Results": {
						const { is_final, from_finalize, start, duration, channel } = message;
						const isFinal = Boolean(is_final || from_finalize);
						const text = channel?.alternatives[0]?.transcript ?? "";
						const startMs = start === undefined ? undefined : start * 1000 - silentMs;
						const endMs = startMs === undefined || !duration ? undefined : startMs + duration * 1000;
						return { words: { turn: isFinal ? turn++ : turn, text, isFinal, startMs, endMs } };
					}
					case "Error":
						return { error: message.description ?? "Deepgram error" };
					default:
						return {};
				}
			},
			sound: (pcm) => [pcm],
			// Only sound keeps a session open that has heard none.
			keepAlive: {
				everyMs: 3000,
				frame: () => {
					silentMs += (SILENCE.length / 2 / sampleRate) * 1000;
					return SILENCE;
				},
			},
			endTurn: () => [{ type: "Finalize" }],
			end: () => [{ type: "CloseStream" }],
		};
	},
};
