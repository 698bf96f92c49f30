import type { CaptureSource } from "#types/transcript.ts";
import {
	buildMergedCandidates,
	transcriptsLooselyOverlap,
	transcriptsOverlap,
} from "#utils/transcript/transcriptText.ts";
import type { MicSegmentSuppression } from "./echoLeakDetector.ts";

const DUPLICATE_TRANSCRIPT_WINDOW_MS = 6000;
const DUPLICATE_TRANSCRIPT_MERGE_LIMIT = 3;
/** So far apart the two sides of one sound can be told. */
const RETRACTION_WINDOW_MS = 4000;
/** Until the room is known. */
export const MEETING_STARTUP_WARMUP_MS = 1500;

/** A finished line of a running recording. */
export interface HeardLine {
	text: string;
	source: CaptureSource;
	/** When it was begun to be said. */
	timestamp: number;
	/** And when it was over, at the latest. */
	endedAt: number;
	/** Of the microphone's lines: what its sound says of them. */
	suppression?: MicSegmentSuppression;
}

const isDoubleTalk = ({ suppression }: HeardLine) => suppression?.reason === "double_talk";
const hasBleed = ({ suppression }: HeardLine) =>
	Boolean(suppression?.likelyRenderBleed || suppression?.hasBleedEvidence);

/** Whether the computer's sound says the same at that time. `newest` counts whatever its time. */
export function isSaidBySystem(line: HeardLine, lines: readonly HeardLine[], newest?: HeardLine): boolean {
	const candidates = buildMergedCandidates({
		segments: lines.filter(({ source }) => source === "system"),
		timestamp: line.timestamp,
		windowMs: DUPLICATE_TRANSCRIPT_WINDOW_MS,
		mergeLimit: DUPLICATE_TRANSCRIPT_MERGE_LIMIT,
		extraSegment: newest,
	});
	return candidates.some(
		(text) =>
			transcriptsOverlap(text, line.text) ||
			(isDoubleTalk(line) && transcriptsLooselyOverlap(text, line.text)),
	);
}

/** The microphone has heard the loudspeakers, and the line stands there already. */
export const isDuplicateMicLine = (line: HeardLine, lines: readonly HeardLine[]): boolean =>
	(hasBleed(line) || isDoubleTalk(line)) && isSaidBySystem(line, lines);

/** It may still turn out to be the others': better wait a moment. */
export const isRiskyMicLine = (line: HeardLine, sinceStartMs: number): boolean =>
	sinceStartMs < MEETING_STARTUP_WARMUP_MS ||
	Boolean(line.suppression?.systemSpeaking) ||
	isDoubleTalk(line) ||
	hasBleed(line);

export const isEchoForSure = (line: HeardLine): boolean => Boolean(line.suppression?.hasBleedEvidence);

/** The microphone's lines that the others' new line shows to be theirs. */
export const findRacingMicLines = (lines: readonly HeardLine[], newest: HeardLine): HeardLine[] =>
	lines.filter(
		(line) =>
			line.source === "mic" &&
			Math.abs(line.timestamp - newest.timestamp) <= RETRACTION_WINDOW_MS &&
			(hasBleed(line) || isDoubleTalk(line)) &&
			isSaidBySystem(line, lines, newest),
	);
