import type { StoredSegment } from "#types/transcript.ts";
import { collapseRunawayText } from "#utils/transcript/runawaySegment.ts";
import { hasSides } from "#utils/transcript/speakerIdentity.ts";
import { hasTranscript, parseTranscriptSegments } from "#utils/transcript/storedTranscript.ts";

interface TranscriptBlock {
	/** Empty when nobody has said anything. */
	transcriptBlock: string;
	/** It says who spoke. */
	isMeetingNote: boolean;
	/** Of loops that a speech engine had fallen into. */
	removedChars: number;
}

/** A stored transcript, or some lines of a note, as a model reads it. */
export function buildTranscriptBlock(
	transcript: string | null | undefined | readonly StoredSegment[],
	noteLines?: readonly StoredSegment[],
): TranscriptBlock {
	const segments = Array.isArray(transcript) ? transcript : parseTranscriptSegments(transcript);
	const isMeetingNote = segments.length > 0 && hasSides(noteLines ?? segments);
	const plainText = typeof transcript === "string" && hasTranscript(transcript) ? transcript : "";
	let removedChars = 0;
	const withoutLoops = (said: unknown) => {
		const { text, removedChars: removed } = collapseRunawayText(said);
		removedChars += removed;
		return text;
	};
	const speakerOf = ({ source }: StoredSegment) => (source === "system" ? "Them: " : "You: ");
	const formatted =
		segments.length > 0
			? segments.map((line) => (isMeetingNote ? speakerOf(line) : "") + withoutLoops(line.text)).join("\n")
			: withoutLoops(plainText);
	const transcriptBlock = formatted && `## Meeting Transcript\n${formatted}`;
	return { transcriptBlock, isMeetingNote, removedChars };
}
