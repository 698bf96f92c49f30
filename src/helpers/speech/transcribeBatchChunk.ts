import type { BatchTranscriptionOptions } from "#types/meetings.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import { normalizeProviderSttResult, type SttNormalizedResult } from "#utils/speech/normalizeSttResult.ts";
import type { SpeechChoice } from "#utils/speech/speechChoice.ts";
import type { ChunkResult } from "#utils/transcript/batchSegmentMerge.ts";
import { captureChoice } from "#utils/transcript/captureChoice.ts";
import { collapseRepeatedSegments } from "#utils/transcript/transcriptRepetition.ts";
import type { Recognise, SpeechAnswer, SpeechWork } from "./recognise.ts";
import type { SpeechSettings } from "./speechSettings.ts";

export interface ChunkNeeds {
	recognise: Recognise;
	speechSettings: Pick<SpeechSettings, "getSttNormalizeOptions">;
}
export type ChunkAnswer = SttNormalizedResult &
	Pick<ChunkResult, "segments"> &
	Pick<SpeechAnswer, "incomplete">;
export type ChunkWork = Pick<SpeechWork, "context" | "signal" | "onOffline"> & { isDictation?: boolean };

/**
 * Other services may hear the words to be spelled right where nobody speaks, as in most pieces of one side of a
 * conversation.
 */
export const chunkChoice = (
	{ hearer, language, initialPrompt }: SpeechChoice,
	isDictation = false,
): SpeechChoice => ({
	hearer,
	language,
	...((isDictation || ["local", "openrouter"].includes(hearer.provider)) && { initialPrompt }),
});

/** Recognises one piece of a long recording. Never fails: a piece that can't be recognised is an answer, too. */
export async function transcribeBatchChunk(
	wav: Uint8Array,
	options: BatchTranscriptionOptions,
	{ isDictation, ...work }: ChunkWork,
	{ recognise, speechSettings }: ChunkNeeds,
): Promise<ChunkAnswer> {
	if (options.provider !== "local" && !options.mode)
		return { success: false, message: "Unsupported batch transcription options" };
	const choice = chunkChoice(captureChoice(options), isDictation);
	return recogniseChunk(wav, choice, work, { recognise, speechSettings });
}

/** The same for whoever knows the engine already. */
export async function recogniseChunk(
	wav: Uint8Array,
	choice: SpeechChoice,
	work: ChunkWork,
	{ recognise, speechSettings }: ChunkNeeds,
): Promise<ChunkAnswer> {
	const raw = await recognise(wav, choice, { ...work, isPiece: true }).catch((error: unknown) => ({
		success: false,
		message: errorMessage(error) || "Transcription failed",
		code: errorCode(error),
		segments: undefined,
		incomplete: undefined,
	}));
	const normalized = normalizeProviderSttResult(raw, speechSettings.getSttNormalizeOptions());
	const { segments, incomplete } = raw;
	const result = { ...normalized, ...(incomplete && { incomplete }) };
	if (!result.success || !segments?.length) return result;
	const isCollapsed = result.repetitionCollapsed !== undefined; // text and lines say the same
	return { ...result, segments: isCollapsed ? collapseRepeatedSegments(segments).segments : segments };
}
