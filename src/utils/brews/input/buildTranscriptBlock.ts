import type { StoredSegment } from "#types/transcript.ts";
import { collapseRunawayText } from "#utils/transcript/runawaySegment.ts";
import { hasTranscript, parseTranscriptSegments } from "#utils/transcript/storedTranscript.ts";

interface TranscriptBlock {
	/** Empty when nobody has said anything. */
	transcriptBlock: string;
	/** It says who spoke. */
	isMeetingNote: boolean;
	/** Of loops that a speech engine had fallen into. */
	removedChars: number;
}

/** A stored transcript, or some of its lines, as a model reads it. */
export function buildTranscriptBlock(
	transcript: string | null | undefined | readonly StoredSegment[],
): TranscriptBlock {
	const segments = Array.isArray(transcript) ? transcript : parseTranscriptSegments(transcript);
	const isMeetingNote = segments.length > 0;
	const plainText = typeof transcript === "string" && hasTranscript(transcript) ? transcript : "";
	let removedChars = 0;
	const withoutLoops = (said: unknown) => {
		const { text, removedChars: removed } = collapseRunawayText(said);
		removedChars += removed;
		return text;
	};
	const formatted = isMeetingNote
		? segments
				.map(({ source, text }) => `${source === "system" ? "Them" : "You"}: ${withoutLoops(text)}`)
				.join("\n")
		: withoutLoops(plainText);
	const transcriptBlock = formatted && `## Meeting Transcript\n${formatted}`;
	return { transcriptBlock, isMeetingNote, removedChars };
}
