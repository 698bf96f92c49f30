import type { StoredSegment, TranscriptSegment } from "#types/transcript.ts";
import { ownerSpeakerPatch } from "./speakerIdentity.ts";
import { SPEAKER_STATE_FIELDS } from "./transcriptSpeakerState.ts";

/** In the order in which they are written, so that equal lines give equal text. */
const storedFields: readonly (keyof StoredSegment)[] = [
	"text",
	"source",
	"transcriptionId",
	"timestamp",
	...SPEAKER_STATE_FIELDS,
];

/** Whether a note keeps its transcript as lines; otherwise it is plain text, as dictations into a new note are stored. */
export const isSegmentForm = (stored: string): boolean => stored.trimStart().startsWith("[");

/** Whether there is anything to read: where the last recording has left, an empty list remains. */
export const hasTranscript = (stored: string | null | undefined): boolean =>
	!["", "[]"].includes((stored ?? "").trim());

const parseArray = (text: string): unknown[] | null => {
	try {
		const value: unknown = JSON.parse(text);
		return Array.isArray(value) ? value : null;
	} catch {
		return null; // not JSON: words that happen to begin with a bracket
	}
};

/** The lines of a stored transcript; none for plain text and for anything unreadable. */
export function parseTranscriptSegments(stored: unknown): TranscriptSegment[] {
	if (typeof stored !== "string" || !isSegmentForm(stored)) return [];
	const lines = (parseArray(stored) ?? []) as (Partial<TranscriptSegment> | null)[];
	return lines
		.filter((line): line is Partial<TranscriptSegment> & { text: string } => typeof line?.text === "string")
		.map((line, position) => {
			const segment: TranscriptSegment = {
				id: line.id || `stored-${position}`,
				text: line.text,
				source: line.source === "system" ? "system" : "mic",
			};
			for (const field of storedFields.slice(2)) {
				if (line[field] !== undefined) Object.assign(segment, { [field]: line[field] });
			}
			if (typeof segment.transcriptionId !== "number") delete segment.transcriptionId;
			return segment;
		});
}

export const serializeTranscriptSegments = (segments: readonly StoredSegment[]): string =>
	JSON.stringify(segments, [...storedFields]);

/** Plain text, of any age, as what it is: words that the owner dictated, a line for each paragraph, since each dictation makes one. */
export function legacyPlainTextSegments(transcript: string | null | undefined): TranscriptSegment[] {
	const paragraphs = (transcript ?? "").split(/\n\s*\n/).map((text) => text.trim());
	return paragraphs.filter(Boolean).map((text, position) => ({
		id: `stored-${position}`,
		text,
		source: "mic",
		...ownerSpeakerPatch(),
	}));
}
/** The way back. */
export const plainTextOf = (segments: readonly StoredSegment[]): string =>
	segments.map(({ text }) => text).join("\n\n");

/** The lines of any stored transcript, for whoever writes it back: nothing that the user wrote is lost. */
export function existingSegmentsFromNoteTranscript(
	transcript: string | null | undefined,
): TranscriptSegment[] {
	const segments = parseTranscriptSegments(transcript);
	if (segments.length > 0 || parseArray(transcript ?? "")?.length === 0) return segments;
	return legacyPlainTextSegments(transcript);
}
