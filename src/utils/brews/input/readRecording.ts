import type { TranscriptionItem } from "#types/store.ts";
import type { TranscriptSegment } from "#types/transcript.ts";
import { normalizeTranscriptText } from "#utils/transcript/noteTranscript.ts";
import { hasSides } from "#utils/transcript/speakerIdentity.ts";

/**
 * What a summary of one recording reads: the lines of its note, which have the names and lack what was struck out. Where
 * the note has kept its lines though the recording was transcribed again, they aren't what the recording's card shows.
 */
export function readRecording(
	{ id, text }: Pick<TranscriptionItem, "id" | "text">,
	lines: readonly TranscriptSegment[],
): string {
	const own = lines.filter(({ transcriptionId }) => transcriptionId === id);
	const said = normalizeTranscriptText(text);
	const isSame = own.every((line) => said.includes(normalizeTranscriptText(line.text)));
	if (own.length === 0 || (said && !isSame)) return text.trim();
	const speakerOf = ({ speakerName, source }: TranscriptSegment) =>
		speakerName || (hasSides(lines) && (source === "system" ? "Them" : "You"));
	return own
		.map((line) => [speakerOf(line), line.text].filter(Boolean).join(": "))
		.join("\n")
		.trim();
}
