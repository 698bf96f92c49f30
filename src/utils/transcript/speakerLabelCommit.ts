import type { StoredSegment } from "#types/transcript.ts";

export interface SpeakerLabelClaim {
	speaker?: string;
	speakerName?: string;
}
export interface SpeakerLabelCommitVerdict {
	/** "offer": as a suggestion. "skip" writes nothing, not even the same again: each write has its followers. */
	action: "fill" | "offer" | "skip";
	reason: string;
}
type CommittableSegment = Pick<
	StoredSegment,
	"speaker" | "speakerName" | "speakerIsPlaceholder" | "suggestedName"
>;

/** The name that readers take as settled. */
export const shownSpeakerName = ({ speakerName, speakerIsPlaceholder }: CommittableSegment): string | null =>
	speakerIsPlaceholder === true ? null : speakerName?.trim() || null;

/**
 * What an automatic pass may do with its idea of who speaks. It never replaces a shown name, and where nobody is
 * looking (`unattended`) it only offers.
 */
export function planSpeakerLabelCommit(
	existing: CommittableSegment,
	claim: SpeakerLabelClaim,
	{ locked = false, unattended = false } = {},
): SpeakerLabelCommitVerdict {
	const name = claim.speakerName?.trim() || null;
	const shown = shownSpeakerName(existing);
	const isSameSpeaker = claim.speaker === undefined || claim.speaker === existing.speaker;
	if (!name && !claim.speaker) return { action: "skip", reason: "no_claim" };
	if (locked) return { action: "skip", reason: "locked" };
	if (name && name === shown) {
		return isSameSpeaker || unattended
			? { action: "skip", reason: "unchanged" }
			: { action: "fill", reason: "agrees" };
	}
	if (name && name === existing.suggestedName?.trim()) return { action: "skip", reason: "already_offered" };
	if (shown) return { action: "offer", reason: "would_replace_shown_label" };
	if (unattended) {
		return name ? { action: "offer", reason: "unattended" } : { action: "skip", reason: "nothing_to_offer" };
	}
	return isSameSpeaker && !name
		? { action: "skip", reason: "unchanged" }
		: { action: "fill", reason: "unknown" };
}
