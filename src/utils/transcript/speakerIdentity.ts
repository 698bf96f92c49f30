import type { StoredSegment } from "#types/transcript.ts";

/** The speaker id of whoever the application belongs to; it names the same person in every note. */
export const OWNER_SPEAKER_ID = "you";

export const ownerSpeakerPatch = () => ({ speaker: OWNER_SPEAKER_ID, speakerIsPlaceholder: false });

/** The microphone is its owner's; of other sound nobody knows yet who speaks. */
export const resolveCaptureSpeaker = (source: unknown) => (source === "mic" ? ownerSpeakerPatch() : null);

/**
 * Whether the lines of a note say who spoke. In a room the microphone hears everybody: its words are known to be its owner's
 * only beside what the computer played.
 */
export const hasSides = (lines: readonly Pick<StoredSegment, "source">[]): boolean =>
	lines.some(({ source }) => source === "system");

/** By the id and not by the source: a microphone's line may have been given to somebody else. */
export const isOwnerSpeaker = (segment: Pick<StoredSegment, "speaker">): boolean =>
	segment.speaker === OWNER_SPEAKER_ID;
