import type { SpeakerMapping } from "#types/store.ts";
import { hasSides, isOwnerSpeaker } from "#utils/transcript/speakerIdentity.ts";
import { existingSegmentsFromNoteTranscript } from "#utils/transcript/storedTranscript.ts";
import { labelOf } from "#utils/transcript/transcriptFormatter.ts";

/** A stored transcript as language models read it: "Speaker: text", a line for each turn, or the text alone if nobody knows. */
export function renderTranscript(
	stored: string | null,
	mappings: readonly Pick<SpeakerMapping, "speaker_id" | "display_name">[] = [],
): string {
	const names = new Map(mappings.map(({ speaker_id, display_name }) => [speaker_id, display_name]));
	const labels = { names, numbered: (number: number) => `Speaker ${number}` };
	const lines: { label: string; text: string }[] = [];
	const segments = existingSegmentsFromNoteTranscript(stored);
	const isOwnerKnown = hasSides(segments);
	for (const segment of segments) {
		const text = segment.text.trim();
		if (!text) continue;
		const unnamed = isOwnerSpeaker(segment) ? "You" : "Unknown speaker";
		const label = labelOf(segment, labels) ?? (isOwnerKnown ? unnamed : "");
		const last = lines.at(-1);
		if (last?.label === label) last.text += ` ${text}`;
		else lines.push({ label, text });
	}
	return lines.map(({ label, text }) => (label ? `${label}: ${text}` : text)).join("\n");
}
