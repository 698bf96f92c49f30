/*
 * Sums up the results of moving recordings in a single toast. The results are split into moved and
 * failed, the failures' reasons are turned into sentences, and one of three notices comes back:
 * none moved, some moved or all moved. An empty list ends as none moved.
 */
import { i18n } from "#renderer/app/i18n.ts";
import type { ToastOptions } from "#renderer/ui/toasts/toastStore.ts";
import type { MoveTranscriptionResult } from "#types/storeResults.ts";
import { joinSentences } from "#utils/lib/joinSentences.ts";

/**
 * A success needs no more than the target's title here, so one can be built without a whole note.
 */
export type Moved =
	{ success: true; targetNote: { title: string } } | Extract<MoveTranscriptionResult, { success: false }>;
const texts = "notes.recordings";
/** Other reasons share one text. */
const REASONS = [
	"no_matching_segments",
	"empty_transcription",
	"job_active",
	"already_in_note",
	"note_not_found",
	"transcription_not_found",
	"invalid_input",
] as const;

/** What became of recordings that were to move to one note. */
export function moveNotice(all: readonly Moved[]): ToastOptions {
	const moved = all.filter((one) => one.success);
	const failed = all.filter((one) => !one.success);
	// Unknown reasons become "generic" before repeats are dropped, so two different unknown ones
	// still give one sentence.
	const reasons = failed.map(({ reason }) => REASONS.find((known) => known === reason) ?? "generic");
	const why = joinSentences(
		...[...new Set(reasons)].map((reason) => i18n.t(`${texts}.moveFailed.${reason}`)),
	);
	const [first] = moved;
	if (!first) return { title: i18n.t(`${texts}.moveFailed.title`), description: why, variant: "destructive" };
	if (failed.length > 0) {
		const count = { moved: moved.length, failed: failed.length };
		return { title: i18n.t(`${texts}.bulk.movePartial`, count), description: why };
	}
	// The first result names the target for all of them, since they went to one note; an untitled
	// note gets a substitute name.
	const title = first.targetNote.title || i18n.t("dictationNotePicker.untitled");
	return {
		title:
			moved.length === 1
				? i18n.t(`${texts}.moveSuccess.title`)
				: i18n.t(`${texts}.bulk.moveSuccessMany`, { count: moved.length }),
		description: i18n.t(`${texts}.moveSuccess.description`, { title }),
	};
}
