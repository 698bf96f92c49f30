import type { TimedText, WhisperTranscriptionResult } from "#types/engines.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { joinLines, joinTexts } from "./joinTexts.ts";
import { NO_AUDIO_DETECTED } from "./localSpeechFailures.ts";

/** What whisper writes for a clip without words. Within longer text it stays. */
const isSpoken = (text: string) => text !== "" && !/^\[ ?blank_audio ?\]$/i.test(text);
const textOf = (item: unknown): string =>
	item instanceof Object && "text" in item && typeof item.text === "string" ? item.text : "";

const answer = (text: string, segments: TimedText[] = []): WhisperTranscriptionResult => {
	if (!isSpoken(text)) return { success: false, message: NO_AUDIO_DETECTED };
	return { success: true, text, ...(segments.length > 0 && { segments }) };
};

/** The reply of whisper's server, or of its command line. */
export function parseWhisperResult(reply: unknown): WhisperTranscriptionResult {
	if (typeof reply === "string") {
		try {
			return parseWhisperResult(JSON.parse(reply) as object);
		} catch (error) {
			const text = joinLines(reply);
			if (isSpoken(text)) return { success: true, text };
			throw new Error(`Failed to parse Whisper output: ${errorMessage(error)}`);
		}
	}
	if (!(reply instanceof Object)) throw new Error(`Unexpected Whisper output type: ${typeof reply}`);
	if ("transcription" in reply && Array.isArray(reply.transcription)) {
		return answer(joinLines(reply.transcription.map(textOf).join("")));
	}
	return answer(joinLines(textOf(reply)), parseServerSegments("segments" in reply ? reply.segments : null));
}

/** Seconds from the start of the clip. What has no words or no place is left out. */
function parseServerSegments(segments: unknown): TimedText[] {
	if (!Array.isArray(segments)) return [];
	return segments.flatMap((segment: { start?: unknown; end?: unknown } | null) => {
		const text = joinLines(textOf(segment));
		const { start, end } = segment ?? {};
		if (!isSpoken(text) || !isTime(start)) return [];
		return [{ text, start, ...(isTime(end) && { end }) }];
	});
}
const isTime = (value: unknown): value is number => Number.isFinite(value);

/** One result for a recording that was recognised in pieces. One without a result is lost. */
export function joinHeardPieces(
	pieces: { start: number; result: WhisperTranscriptionResult | null }[],
	gapMarker = "",
): WhisperTranscriptionResult {
	const lost: WhisperTranscriptionResult = { success: true, text: gapMarker };
	const spoken = pieces
		.map(({ start, result }) => ({ start, result: result ?? lost }))
		.filter(({ result }) => result.success);
	const shift = (start: number) => (segment: TimedText) => ({
		...segment,
		start: segment.start + start,
		...(segment.end !== undefined && { end: segment.end + start }),
	});
	const whole = answer(
		joinTexts(spoken.map(({ result }) => result.text ?? "")),
		spoken.flatMap(({ start, result }) => (result.segments ?? []).map(shift(start))),
	);
	return pieces.every(({ result }) => result) ? whole : { ...whole, incomplete: true };
}
