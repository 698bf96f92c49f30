import { i18nMain } from "#helpers/app/i18nMain.ts";
import type { LocalTranscriptionResult } from "#types/engines.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import { joinHeardPieces } from "#utils/speech/parseWhisperResult.ts";
import type { splitLongSpeech } from "#utils/speech/splitLongSpeech.ts";

interface PiecesWork {
	hear(wav: Uint8Array): Promise<LocalTranscriptionResult>;
	/** Nobody wants the words any more, or the application quits. */
	isOver(): boolean;
	onProgress?: (done: number, total: number) => void;
	log: Pick<Log, "warn">;
	scope: string;
}

/** Has an engine on this computer hear a long recording. A lost piece costs its own words only. */
export async function hearPieces(
	pieces: ReturnType<typeof splitLongSpeech>,
	{ hear, isOver, onProgress, log, scope }: PiecesWork,
): Promise<LocalTranscriptionResult> {
	const results: Parameters<typeof joinHeardPieces>[0] = [];
	let loss: { index: number; error: unknown } | undefined;
	for (const [index, { start, wav }] of pieces.entries()) {
		try {
			results.push({ start, result: await hear(wav) });
		} catch (error) {
			if (isOver() || pieces.length === 1) throw error;
			log.warn("A piece of a recording is lost", { index, error: errorMessage(error) }, scope);
			if (loss?.index === index - 1) break; // the next would fail as well
			loss = { index, error };
			results.push({ start, result: null });
		}
		if (pieces.length > 1) onProgress?.(index + 1, pieces.length);
	}
	if (loss && !results.some(({ result }) => result?.success)) throw loss.error; // who knows what was said there
	return joinHeardPieces(results, i18nMain.t("transcript.gap.notTranscribed"));
}
