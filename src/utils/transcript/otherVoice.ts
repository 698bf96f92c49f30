import type { TranscriptSegment } from "#types/transcript.ts";
import { collectSpeakerIds } from "./noteTranscript.ts";
import { OWNER_SPEAKER_ID } from "./speakerIdentity.ts";
import { shownSpeakerName } from "./speakerLabelCommit.ts";
import { isTranscriptSpeakerLocked } from "./transcriptSpeakerState.ts";

/** Of the computer's sound, as long as nobody has told its voices apart. */
const isUntold = ({ source, speaker }: TranscriptSegment) => source === "system" && !speaker;

/** The one voice beside the owner's; null where there are more, since then nothing says who is who. */
export function otherVoice(segments: readonly TranscriptSegment[]): string | null {
	const others = collectSpeakerIds(segments);
	others.delete(OWNER_SPEAKER_ID);
	const [speaker = segments.some(isUntold) ? "speaker_0" : null] = others;
	return others.size > 1 ? null : speaker;
}

/**
 * Null when every line of the speaker has a name or was locked by the user. Of a voice that is known already, only lines
 * that nobody has told apart still lack it.
 */
export function nameVoice(
	segments: readonly TranscriptSegment[],
	speaker: string,
	speakerName: string,
	isKnown: boolean,
): TranscriptSegment[] | null {
	const isOpen = (line: TranscriptSegment) =>
		(isUntold(line) || (line.speaker === speaker && !isKnown)) &&
		!shownSpeakerName(line) &&
		!isTranscriptSpeakerLocked(line);
	if (!segments.some(isOpen)) return null;
	const named = { speaker, speakerName, speakerIsPlaceholder: false, speakerStatus: "confirmed" } as const;
	return segments.map((line) => (isOpen(line) ? { ...line, ...named } : line));
}
