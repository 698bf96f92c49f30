import type { TranscriptionSettingsSnapshot } from "#types/inference.ts";
import type { BatchTranscriptionOptions } from "#types/meetings.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import { normalizeProviderSttResult, type SttNormalizedResult } from "#utils/speech/normalizeSttResult.ts";
import { speechChoice } from "#utils/speech/speechChoice.ts";
import type { ChunkResult } from "#utils/transcript/batchSegmentMerge.ts";
import { captureSettings } from "#utils/transcript/captureSettings.ts";
import { collapseRepeatedSegments } from "#utils/transcript/transcriptRepetition.ts";
import type { Recognise, SpeechChoice, SpeechWork } from "./recognise.ts";
import type { SpeechSettings } from "./speechSettings.ts";

export interface ChunkNeeds {
	recognise: Recognise;
	speechSettings: Pick<SpeechSettings, "getSttNormalizeOptions">;
}
export type ChunkAnswer = SttNormalizedResult & Pick<ChunkResult, "segments">;
export type ChunkWork = Pick<SpeechWork, "context" | "signal" | "onOffline">;

/** As a retry of the whole recording would choose, with the words that it may have to spell. */
export function chunkChoice(
	settings: Partial<TranscriptionSettingsSnapshot>,
	initialPrompt: string | undefined,
): SpeechChoice {
	const takesPrompt = settings.useLocalWhisper || settings.cloudTranscriptionProvider === "openrouter";
	return { ...speechChoice(settings), ...(takesPrompt && { initialPrompt }) };
}

/** Recognises one piece of a long recording. Never fails: a piece that can't be recognised is an answer, too. */
export async function transcribeBatchChunk(
	wav: Uint8Array,
	options: BatchTranscriptionOptions,
	work: ChunkWork,
	{ recognise, speechSettings }: ChunkNeeds,
): Promise<ChunkAnswer> {
	if (options.provider !== "local" && !options.mode)
		return { success: false, message: "Unsupported batch transcription options" };
	const choice = chunkChoice(captureSettings(options), options.initialPrompt);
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
	}));
	const result = normalizeProviderSttResult(raw, speechSettings.getSttNormalizeOptions());
	const { segments } = raw;
	if (!result.success || !segments?.length) return result;
	const isCollapsed = result.repetitionCollapsed !== undefined; // text and lines say the same
	return { ...result, segments: isCollapsed ? collapseRepeatedSegments(segments).segments : segments };
}
