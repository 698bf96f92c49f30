import type { TranscriptDegeneracy } from "#types/storeResults.ts";
import type { TranscriptSegment } from "#types/transcript.ts";
import { parseTranscriptSegments } from "./storedTranscript.ts";
import {
	collapseMarkdownRepetition,
	collapseRepeatedSegments,
	collapseTranscriptRepetition,
	isTranscriptDegenerate,
} from "./transcriptRepetition.ts";

interface TranscriptRepair {
	/** null for a transcript in plain text, which has `text` instead. */
	segments: TranscriptSegment[] | null;
	text?: string;
	before: number;
	after: number;
	removedChars: number;
	removedSegments: number;
}
export interface RepairPlan {
	repairable: boolean;
	transcript: TranscriptRepair | null;
	brews: { id: number; content: string; before: number; after: number; removedChars: number }[];
	enhancedContent: string | null;
	removedChars: number;
	/** For the preview; the plan doesn't depend on it. */
	diagnosis: TranscriptDegeneracy;
}

const spokenText = (segments: readonly TranscriptSegment[]) => segments.map(({ text }) => text).join(" ");

/** What a repair of a note's loops would change. One plan serves the preview and the repair. */
export function planNoteRepetitionRepair(
	note: { transcript: string | null; enhanced_content: string | null },
	storedBrews: readonly { id: number; content: string }[],
): RepairPlan {
	const stored = note.transcript ?? "";
	const segments = parseTranscriptSegments(stored);
	const spoken = segments.length > 0 ? spokenText(segments) : stored;
	const transcript = segments.length > 0 ? repairSegments(segments) : repairText(stored);
	const brews = storedBrews.flatMap(({ id, content: before }) => {
		const { text, collapsed, removedChars } = collapseMarkdownRepetition(before);
		return collapsed ? [{ id, content: text, before: before.length, after: text.length, removedChars }] : [];
	});
	const enhanced = collapseMarkdownRepetition(note.enhanced_content);
	const removedChars = [transcript, enhanced, ...brews].reduce(
		(sum, part) => sum + (part?.removedChars ?? 0),
		0,
	);
	return {
		repairable: removedChars > 0,
		transcript,
		brews,
		enhancedContent: enhanced.collapsed ? enhanced.text : null,
		removedChars,
		diagnosis: isTranscriptDegenerate(spoken),
	};
}

function repairSegments(segments: readonly TranscriptSegment[]): TranscriptRepair | null {
	const result = collapseRepeatedSegments(segments);
	if (!result.collapsed) return null;
	const before = spokenText(segments).length;
	const after = spokenText(result.segments).length;
	return {
		segments: result.segments,
		before,
		after,
		removedChars: Math.max(0, before - after),
		removedSegments: result.removedCount,
	};
}

function repairText(stored: string): TranscriptRepair | null {
	const { text, collapsed, removedChars } = collapseTranscriptRepetition(stored);
	if (!collapsed) return null;
	return {
		segments: null,
		text,
		before: stored.length,
		after: text.length,
		removedChars,
		removedSegments: 0,
	};
}
