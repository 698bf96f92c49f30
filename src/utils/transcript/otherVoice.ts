import type { TranscriptSegment } from "#types/transcript.ts";
import { collectSpeakerIds } from "./noteTranscript.ts";
import { OWNER_SPEAKER_ID } from "./speakerIdentity.ts";
import { shownSpeakerName } from "./speakerLabelCommit.ts";
import { isTranscriptSpeakerLocked } from "./transcriptSpeakerState.ts";

/** The one voice beside the owner's; null where there are more, since then nothing says who is who. */
export function otherVoice(segments: readonly TranscriptSegment[]): string | null {
	const others = collectSpeakerIds(segments);
	others.delete(OWNER_SPEAKER_ID);
	const [speaker] = others;
	return others.size === 1 && speaker ? speaker : null;
}

/** Null when every line of the speaker has a name or was locked by the user. */
export function nameVoice(
	segments: readonly TranscriptSegment[],
	speaker: string,
	speakerName: string,
): TranscriptSegment[] | null {
	const isOpen = (line: TranscriptSegment) =>
		line.speaker === speaker && !shownSpeakerName(line) && !isTranscriptSpeakerLocked(line);
	if (!segments.some(isOpen)) return null;
	const named = { speakerName, speakerIsPlaceholder: false, speakerStatus: "confirmed" } as const;
	return segments.map((line) => (isOpen(line) ? { ...line, ...named } : line));
}
