/*
 * Decides who a transcript line is said to be spoken by and whether that is settled. Stored
 * fields, old status names among them, are reduced to one status, from which the lock flag and
 * lock source are filled in. Patches and locks go through the same normalisation, so the three
 * fields agree after each change made here.
 */
import type { StoredSegment, TranscriptSpeakerStatus } from "#types/transcript.ts";
import { isOwnerSpeaker } from "./speakerIdentity.ts";

/** What is known of who said a line. */
export const SPEAKER_STATE_FIELDS = [
	"speaker",
	"speakerName",
	"speakerIsPlaceholder",
	"suggestedName",
	"suggestedProfileId",
	"speakerStatus",
	"speakerLocked",
	"speakerLockSource",
] as const;
type SpeakerField = (typeof SPEAKER_STATE_FIELDS)[number];
/** A field given as undefined is cleared. */
export type SpeakerPatch = Partial<Pick<StoredSegment, SpeakerField>>;

/**
 * Wanted fields the segment lacks are present as undefined, so applying the result as a patch
 * clears them on the target.
 */
export const speakerStateOf = (
	segment: StoredSegment,
	isWanted: (field: SpeakerField) => boolean = () => true,
): SpeakerPatch =>
	Object.fromEntries(SPEAKER_STATE_FIELDS.filter(isWanted).map((field) => [field, segment[field]]));

const STATUSES: Readonly<Record<string, TranscriptSpeakerStatus | undefined>> = {
	provisional: "provisional",
	confirmed: "confirmed",
	suggested: "suggested",
	locked: "locked",
	// as earlier versions stored them
	user_locked: "locked",
	suggested_profile: "suggested",
	uncertain_overlap: "provisional",
};

export function canonicalizeSpeakerStatus(segment: SpeakerPatch): TranscriptSpeakerStatus | undefined {
	// One sign of a lock is enough. To unlock a line, a patch has to reset flag, source and status
	// together.
	if (segment.speakerLocked || segment.speakerLockSource === "user") return "locked";
	return STATUSES[segment.speakerStatus ?? ""];
}

/** The user has named this line: nothing automatic may change who speaks. */
export const isTranscriptSpeakerLocked = (segment: SpeakerPatch): boolean =>
	canonicalizeSpeakerStatus(segment) === "locked";

function pickSpeakerStatus(segment: StoredSegment): TranscriptSpeakerStatus | undefined {
	const stored = canonicalizeSpeakerStatus(segment);
	// A status once stored isn't derived again: a patch that adds a name to a "suggested" line
	// leaves it "suggested" unless it also clears the status.
	if (stored) return stored;
	if (segment.suggestedName && !segment.speakerName) return "suggested";
	if (segment.source === "system" && segment.speakerIsPlaceholder) return "provisional";
	// The owner's lines, and those without a speaker, have no status.
	return segment.speaker && !isOwnerSpeaker(segment) ? "confirmed" : undefined;
}

/** Status and lock as screens read them, whatever was stored. */
export function normalizeTranscriptSegment<T extends StoredSegment>(segment: T): T {
	const speakerStatus = pickSpeakerStatus(segment);
	const speakerLocked = speakerStatus === "locked";
	// A source that is already there stays, even on a locked line.
	const speakerLockSource = segment.speakerLockSource ?? (speakerLocked ? "user" : undefined);
	return { ...segment, speakerStatus, speakerLocked, speakerLockSource };
}
export const normalizeTranscriptSegments = <T extends StoredSegment>(segments: readonly T[]): T[] =>
	segments.map(normalizeTranscriptSegment);

export const applyTranscriptSpeakerPatch = <T extends StoredSegment>(segment: T, patch: SpeakerPatch): T =>
	normalizeTranscriptSegment({ ...segment, ...patch });

/** What the user says of a speaker stays. */
export const lockTranscriptSpeaker = <T extends StoredSegment>(segment: T, patch: SpeakerPatch = {}): T =>
	applyTranscriptSpeakerPatch(segment, {
		...patch,
		speakerLocked: true,
		speakerStatus: "locked",
		speakerLockSource: "user",
	});
