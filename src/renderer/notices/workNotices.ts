/*
 * Turns the outcome of background work, namely repeated transcriptions, model downloads and
 * summaries, into options for a toast. The builders check the status first and give null when
 * there is nothing to tell, so a caller can hand over a job in whatever state it is. Errors with a
 * known cause get a translated text of their own, and others go to the shared describers of model
 * and download errors. Nothing is shown or stored here, and the texts are in the language that is
 * set at the moment of the call.
 */
import { i18n } from "#renderer/app/i18n.ts";
import { buildModelErrorToast, modelNotice } from "#renderer/reasoning/modelErrorToast.tsx";
import type { ToastOptions } from "#renderer/ui/toasts/toastStore.ts";
import type { AutoBrewStatus } from "#types/brews.ts";
import type { DownloadJob } from "#types/downloads.ts";
import type { TranscriptionJob } from "#types/store.ts";
import { describeDownloadError } from "#utils/catalogue/describeDownloadError.ts";
import { shorten } from "#utils/lib/shorten.ts";

const READ_MS = 8000;
/**
 * For the note's name alone; the words before it are not counted.
 */
const MAX_TITLE_CHARS = 60;
const recordings = "notes.recordings";
/** Why a note kept its old transcript; other reasons share one text. */
const UNCHANGED = ["no_matching_segments", "multi_speaker_range", "no_old_text"] as const;
/**
 * Kept apart from the reasons above, because here the note did take the new transcript.
 */
const INCOMPLETE = "transcription_incomplete";
/**
 * Translation keys by error code. A code that is not listed finds undefined, and the message is
 * used instead.
 */
const BREW_ERRORS = {
	brew_too_large: "notes.veskTasks.errors.tooLarge",
	brew_context_too_small: "notes.veskTasks.errors.contextTooSmall",
	brew_prompt_crowds_out_note: "notes.veskTasks.errors.promptCrowdsOutNote",
} as const;

/** Of a recording that was transcribed again. */
export const retryFailure = (error: string | null | undefined, notice?: string | null): ToastOptions => {
	const title = i18n.t("controlPanel.history.retryError");
	const isSilent = error === "Audio file not found";
	// Only this exact text counts as a lost recording; other wording is treated as an error of the
	// model.
	const explanation = isSilent
		? i18n.t("controlPanel.history.audioNotFound")
		: notice === "explained" && error;
	// Without a usable explanation this is false, null or an empty string, and all of them lead to
	// the general description of model errors.
	return explanation
		? { title, description: explanation, variant: "destructive" }
		: modelNotice(title, error, "speech");
};

type Job = Pick<TranscriptionJob, "kind" | "status" | "notice" | "error_message">;

/** The recording has new words, and its note the former ones. */
export const hasNoteKeptWords = ({ kind, status, notice }: Job): boolean =>
	kind === "retranscribe" && status === "completed" && !!notice && notice !== INCOMPLETE;

/** Null while there is nothing to say. Only a recording that is transcribed anew is announced. */
export function transcriptionNotice(job: Job, noteTitle = ""): ToastOptions | null {
	const { kind, status, notice, error_message: error } = job;
	const ofNote = (title: string) => [title, shorten(noteTitle, MAX_TITLE_CHARS)].filter(Boolean).join(" · ");
	if (kind !== "retranscribe") return null;
	if (status === "failed") {
		// A cancelled job is stored as failed too, and only this text tells it apart.
		if (error === "Cancelled") return null;
		return retryFailure(error, notice);
	}
	if (status !== "completed") return null;
	if (!notice) return { title: i18n.t("controlPanel.history.retrySuccess") };
	// Has to come before the search for a reason, which would turn this notice into "generic" and
	// claim that the note kept its old transcript.
	if (notice === INCOMPLETE) {
		return {
			title: ofNote(i18n.t(`${recordings}.transcriptIncomplete.title`)),
			description: i18n.t(`${recordings}.transcriptIncomplete.description`),
			duration: READ_MS,
		};
	}
	// For example "no_old_text" finds itself, while "title" is not in the list and becomes
	// "generic".
	const reason = UNCHANGED.find((known) => known === notice) ?? "generic";
	return {
		title: ofNote(i18n.t(`${recordings}.transcriptUnchanged.title`)),
		description: i18n.t(`${recordings}.transcriptUnchanged.${reason}`),
		duration: READ_MS,
	};
}

/** "Speech model · small"; of some kinds there is only one. */
export function downloadName({ kind, modelId }: Pick<DownloadJob, "kind" | "modelId">): string {
	// The id turns into false for these kinds and is filtered out, so "diarization" with "small"
	// gives the name of the kind alone.
	const isOnlyOne = kind === "accelerator" || kind === "diarization";
	return [i18n.t(`statusBar.download.kind.${kind}`), !isOnlyOne && modelId].filter(Boolean).join(" · ");
}

export function downloadNotice(job: Pick<DownloadJob, "kind" | "modelId" | "status" | "error">) {
	const { status, error } = job;
	if (status !== "failed") return null;
	// Without an error text neither description nor detail is set, and the title stands alone.
	return {
		title: i18n.t("statusBar.download.failedTitle", { name: downloadName(job) }),
		...(error && { description: describeDownloadError(i18n.t, error), detail: error }),
		variant: "destructive",
		duration: READ_MS,
	} satisfies ToastOptions;
}

export function brewNotice(
	brew: Pick<AutoBrewStatus, "status" | "message" | "httpStatus" | "errorCode" | "errorParams" | "noteTitle">,
): ToastOptions | null {
	const { status, message, httpStatus, errorCode, errorParams, noteTitle } = brew;
	if (status !== "error") return null;
	// A known code wins over the message: the branch for messages below is skipped even if both
	// are there.
	const text = errorCode && BREW_ERRORS[errorCode];
	const whose = shorten(noteTitle ?? "", MAX_TITLE_CHARS);
	const title = [i18n.t("modelErrors.context.summary"), whose].filter(Boolean).join(" · ");
	const failed = { title, variant: "destructive", duration: READ_MS } as const;
	if (!text && message) {
		return (
			buildModelErrorToast({ message, status: httpStatus }, "text", { context: title }) ?? {
				...failed,
				description: message,
			}
		);
	}
	// The parameters fill the placeholders, so 7 and 5 become "7 passes needed, limit 5". Without
	// any, an empty object is spread.
	const description = text ? i18n.t(text, { ...errorParams }) : i18n.t("notes.veskTasks.errors.actionFailed");
	return { ...failed, description };
}
