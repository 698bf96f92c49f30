import type { TranscriptSegment } from "#types/transcript.ts";
import { normalizeTranscriptText } from "./noteTranscript.ts";
import { planSpeakerLabelCommit } from "./speakerLabelCommit.ts";
import {
	isTranscriptSpeakerLocked,
	normalizeTranscriptSegment,
	speakerStateOf,
} from "./transcriptSpeakerState.ts";

/** Lines with the same key say the same thing at the same time. */
const segmentMatchKey = ({ source, timestamp, text }: TranscriptSegment): string =>
	`${source}|${timestamp ?? ""}|${normalizeTranscriptText(text)}`;

/** Hands out each line once: the first one left that has the key, and that may be had. */
export function linesByKey(lines: readonly TranscriptSegment[], keyOf = segmentMatchKey) {
	const waiting = new Map<string, TranscriptSegment[]>();
	for (const line of lines) {
		const key = keyOf(line);
		const same = waiting.get(key);
		if (same) same.push(line);
		else waiting.set(key, [line]);
	}
	return (line: TranscriptSegment, isFree: (candidate: TranscriptSegment) => boolean = () => true) => {
		const same = waiting.get(keyOf(line)) ?? [];
		const at = same.findIndex(isFree);
		return at < 0 ? undefined : same.splice(at, 1)[0];
	};
}

/** Everything of the new line but who speaks: that stays as readers see it, as far as the new line may not tell more. */
function mergeSpeakerFields(existing: TranscriptSegment, incoming: TranscriptSegment): TranscriptSegment {
	const transcriptionId = incoming.transcriptionId ?? existing.transcriptionId;
	const merged = { ...incoming, transcriptionId, ...speakerStateOf(existing) };
	const locked = isTranscriptSpeakerLocked(existing);
	const { action } = planSpeakerLabelCommit(existing, incoming, { locked });
	if (action === "fill") {
		if (incoming.speakerName) merged.speakerIsPlaceholder = false;
		Object.assign(
			merged,
			speakerStateOf(incoming, (field) => incoming[field] !== undefined),
		);
	} else if (action === "offer") {
		merged.suggestedName = incoming.speakerName || incoming.suggestedName;
		merged.suggestedProfileId = incoming.suggestedProfileId;
	}
	return normalizeTranscriptSegment(merged);
}

/** Of the same words: later, somebody has said them again. */
const MOST_APART_MS = 10_000;
const areNear = ({ timestamp: one }: TranscriptSegment, { timestamp: other }: TranscriptSegment) =>
	one === undefined || other === undefined || Math.abs(one - other) <= MOST_APART_MS;

/** The lines of a finished recording, put into those that a view shows already. */
export function mergeTranscriptSegments(
	existing: readonly TranscriptSegment[],
	incoming: readonly TranscriptSegment[],
): TranscriptSegment[] {
	const findById = linesByKey(existing, ({ id }) => id);
	const findSame = linesByKey(existing);
	const findByWords = linesByKey(existing, ({ source, text }) => `${source}|${text}`);
	const replacements = new Map<TranscriptSegment, TranscriptSegment>();
	const isFree = (line: TranscriptSegment) => !replacements.has(line);
	const added: TranscriptSegment[] = [];
	for (const line of incoming) {
		const found =
			findById(line, isFree) ??
			findSame(line, isFree) ??
			findByWords(line, (shown) => isFree(shown) && areNear(shown, line));
		if (found) replacements.set(found, mergeSpeakerFields(found, line));
		else added.push(normalizeTranscriptSegment(line));
	}
	return [...existing.map((line) => replacements.get(line) ?? normalizeTranscriptSegment(line)), ...added];
}
