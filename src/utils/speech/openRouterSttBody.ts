import { STT_JSON_SCHEMA } from "./sttJsonStatus.ts";

const TOKENS_PER_AUDIO_SECOND = 30;
const OUTPUT_TOKEN_OVERHEAD = 256;
const MIN_OUTPUT_TOKENS = 512;
const MAX_OUTPUT_TOKENS = 16_000;
const FALLBACK_DURATION_SECONDS = 120;
/** Some models think all the same. */
const REASONING_TOKEN_ALLOWANCE = 2048;

/** A model that repeats itself stops at a cost that fits the recording. */
export function resolveMaxOutputTokens(seconds: number | null | undefined, mayReason = true): number {
	const duration = seconds && Number.isFinite(seconds) && seconds > 0 ? seconds : FALLBACK_DURATION_SECONDS;
	const wanted = Math.ceil(duration * TOKENS_PER_AUDIO_SECOND) + OUTPUT_TOKEN_OVERHEAD;
	const speech = Math.min(MAX_OUTPUT_TOKENS, Math.max(MIN_OUTPUT_TOKENS, wanted));
	return speech + (mayReason ? REASONING_TOKEN_ALLOWANCE : 0);
}

interface OpenRouterStt {
	model: string;
	messages: object[];
	durationSec?: number | null;
	/** Some models refuse what isn't part of the plainest request. */
	includeExtras?: boolean;
	temperature?: number;
	frequencyPenalty?: number;
	mayReason?: boolean;
}
export const buildOpenRouterSttBody = ({
	model,
	messages,
	durationSec,
	includeExtras = true,
	temperature = 0,
	frequencyPenalty = 0,
	mayReason = true,
}: OpenRouterStt): object => ({
	model,
	messages,
	temperature,
	max_tokens: resolveMaxOutputTokens(durationSec, mayReason),
	...(includeExtras && {
		response_format: {
			type: "json_schema",
			json_schema: { name: "stt_result", strict: true, schema: STT_JSON_SCHEMA },
		},
		// Many refuse "none", while these don't think unless they are asked to
		...(!model.endsWith("-lite") && { reasoning: { effort: "low", exclude: true } }),
		...(frequencyPenalty > 0 && { frequency_penalty: frequencyPenalty }),
	}),
});
