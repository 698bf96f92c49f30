import { useState } from "react";
import type { AppBridge } from "#bridge/appBridge.ts";
import { i18n } from "#renderer/app/i18n.ts";
import { onPageLeft } from "#renderer/app/onPageLeft.ts";
import { transcribeAgain } from "#renderer/dictation/routes/transcribeAgain.ts";
import { addNotification, dismissNotification } from "#renderer/notices/notificationStore.ts";
import { retryFailure } from "#renderer/notices/workNotices.ts";
import { buildModelErrorToast } from "#renderer/reasoning/modelErrorToast.tsx";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import { announce } from "#renderer/ui/announce.ts";
import { Button } from "#renderer/ui/Button.tsx";
import type { ToastOptions } from "#renderer/ui/toasts/toastStore.ts";
import { useMomentary } from "#renderer/ui/useMomentary.ts";
import {
	getRecordingErrorDescription,
	getRecordingErrorTitle,
	INTERRUPTED_CODE,
	type RecordingError,
} from "#utils/dictation/recordingErrors.ts";
import { joinSentences } from "#utils/lib/joinSentences.ts";
import { settle } from "#utils/lib/settle.ts";
import { shorten } from "#utils/lib/shorten.ts";
import { withoutCodeMarks } from "#utils/reasoning/withoutFence.ts";
import { NO_SPEECH_CODE } from "#utils/speech/normalizeSttResult.ts";

export type ShowToast = (options: ToastOptions) => void;

/** About four lines of a notice. */
const OFFERED_CHARS = 140;
const OFFERED_MS = 10_000;
const COPIED_MS = 2000;
/** Most words have arrived by then. */
const WAITING_MS = 3000;

const texts = "hooks.audioRecording";
export const noAudioNotice = (): ToastOptions => ({
	title: i18n.t(`${texts}.noAudio.title`),
	description: i18n.t(`${texts}.noAudio.description`),
});
export const noTargetNotice = (): ToastOptions => ({
	title: i18n.t(`${texts}.noTargetNote.title`),
	description: i18n.t(`${texts}.noTargetNote.description`),
	duration: 8000,
});
export const repairNotice = (kind: "transcriptionLooped" | "repetitionCleaned"): ToastOptions => ({
	title: i18n.t(`${texts}.${kind}.title`),
	description: i18n.t(`${texts}.${kind}.description`),
});
export const speakersAddedNotice = (): ToastOptions => ({
	title: i18n.t("app.overlay.addedWithSpeakers"),
	variant: "success",
	duration: 4000,
});
export const busyNotice = (): ToastOptions => ({
	title: i18n.t("dictation.busy.title"),
	description: i18n.t("dictation.busy.description"),
});
/** "inNote": in the control panel, into the note that is chosen for dictations, which would get the words twice. */
export const conversationNotice = (advice: "description" | "inNote" = "description"): ToastOptions => ({
	title: i18n.t("dictation.conversation.title"),
	description: i18n.t(`dictation.conversation.${advice}`),
});
/** Nobody has to wait for them any longer. */
export const lateNotice = (): ToastOptions => ({ title: i18n.t("dictation.busy.title") });
/** The disk's name, when it is full. */
export const notStoredNotice = (disk: string | null): ToastOptions => ({
	title: i18n.t("dictation.notStored.title"),
	description: disk
		? i18n.t("dictation.notStored.diskFull", { disk })
		: i18n.t("dictation.notStored.unknown"),
	variant: "destructive",
	duration: 15_000,
});
/**
 * Words that aren't at their place can be taken there by hand: from a notice, and from the bell for as long as dictations are
 * kept. Where none are, the notice waits for its button, but whoever comes to the screen next doesn't read them.
 */
export function offerWords(text: string, title: string, bridge: AppBridge, show: ShowToast): void {
	const notice = { title, description: shorten(text, OFFERED_CHARS) };
	const copy = (close?: () => void) => <CopyButton text={text} bridge={bridge} onCopied={close} />;
	if (keepUnderBell(text, title)) show({ ...notice, duration: OFFERED_MS, action: copy() });
	else show({ ...notice, duration: 0, readableMs: OFFERED_MS, action: copy });
}
function keepUnderBell(text: string, title: string): string | null {
	if (!getSettings().dataRetentionEnabled) return null;
	return addNotification({ type: "info", title, description: shorten(text, OFFERED_CHARS), text });
}
/** Words on their way to a locked screen or a busy program outlive the application under the bell, until `delivered`. */
export async function keepWhileWaiting<T>(text: string, delivered: Promise<T>): Promise<T> {
	let entry: string | null = null;
	const keep = () => {
		entry ??= keepUnderBell(text, i18n.t("transcriptionPreview.ready"));
	};
	const timer = setTimeout(keep, WAITING_MS);
	const stopLeaving = onPageLeft(keep);
	try {
		return await delivered;
	} finally {
		clearTimeout(timer);
		stopLeaving();
		if (entry !== null) dismissNotification(entry);
	}
}
export function CopyButton(props: { text: string; bridge: AppBridge; onCopied?: () => void }) {
	const { text, bridge, onCopied } = props;
	const [isCopied, setIsCopied] = useMomentary(false, COPIED_MS);
	const copy = async () => {
		if (!(await settle(bridge.writeClipboard(text))).success) return;
		setIsCopied(true);
		announce(i18n.t("common.copied"));
		onCopied?.();
	};
	return (
		<Button size="sm" onClick={() => void copy()}>
			{i18n.t(isCopied ? "common.copied" : "transcriptionPreview.copy")}
		</Button>
	);
}

/** `onDone` runs once the words have left the dictionary. */
export function UnlearnButton(props: { words: string[]; bridge: AppBridge; onDone: () => void }) {
	const { words, bridge, onDone } = props;
	const unlearn = async () => {
		if ((await settle(bridge.undoLearnedCorrections(words))).success) onDone();
	};
	return (
		<Button size="sm" onClick={() => void unlearn()}>
			{i18n.t("app.toasts.undo")}
		</Button>
	);
}

/** Errors name their texts by keys that only they know. */
const findText = (key: string, values?: Record<string, string>) =>
	i18n.t(key as "dictation.noSpeech.title", values);

/** `again` answers whether the recording was recognised after all, or will be. */
export function errorNotice(
	error: RecordingError,
	bridge: AppBridge,
	show: ShowToast,
	again = (id: number) => retry(id, bridge, show),
): ToastOptions {
	const { code = "", transcriptionId } = error;
	const canRetry = typeof transcriptionId === "number";
	const isNoSpeech = code === NO_SPEECH_CODE;
	const title = getRecordingErrorTitle(error, findText);
	const { role = "speech", status, rawMessage: message, spokenText, hasWords } = error;
	// On a full disk it waits in memory
	const isLost = transcriptionId === null && !hasWords && !spokenText && !getSettings().dataRetentionEnabled;
	const given = isLost && isNoSpeech ? "" : getRecordingErrorDescription(error, findText);
	const advice = given ? null : buildModelErrorToast({ code, status, message }, role, { context: title });
	const isAsHeard = role === "text" && hasWords === true;
	let kept = "";
	if (isAsHeard) kept = i18n.t("dictation.asHeard");
	else if (isLost) kept = i18n.t("dictation.notKept");
	else if (canRetry && !isNoSpeech) {
		kept = role === "text" ? i18n.t("dictation.wordsKept") : i18n.t("dictation.kept");
	}
	const spoken = spokenText && shorten(spokenText, OFFERED_CHARS);
	return {
		title: advice?.title ?? title,
		description: given ? joinSentences(given, kept) : [spoken, kept].filter(Boolean).join("\n"),
		detail: given ? undefined : (advice?.detail ?? message),
		variant: isNoSpeech || isAsHeard || code === INTERRUPTED_CODE ? "default" : "destructive",
		duration: canRetry || isNoSpeech ? 10_000 : code === "AUTH_EXPIRED" ? 8000 : undefined,
		action: (advice?.action || spokenText || canRetry) && (
			<div className="toast-actions">
				{advice?.action}
				{spokenText && <CopyButton text={spokenText} bridge={bridge} />}
				{canRetry && <RetryButton retry={() => again(transcriptionId)} />}
			</div>
		),
	};
}

/** Recognises a stored recording again. `retry` answers whether that worked. */
export function RetryButton({ retry }: { retry: () => Promise<boolean> }) {
	const [state, setState] = useState<"offered" | "running" | "done">("offered");
	const press = async () => {
		setState("running");
		setState((await retry()) ? "done" : "offered");
	};
	if (state === "done") return null; // the notice outlives it
	return (
		<Button size="sm" isBusy={state === "running"} onClick={() => void press()}>
			{i18n.t("dictation.noSpeech.retry")}
		</Button>
	);
}

/** With the engine that is chosen when the button is pressed. Its text is in no window yet. */
export async function retry(id: number, bridge: AppBridge, show: ShowToast): Promise<boolean> {
	const answer = await settle(transcribeAgain(id, bridge));
	if (answer.success) {
		const isHalf = "notice" in answer && answer.notice === "transcription_incomplete";
		const title = i18n.t(
			isHalf ? "notes.recordings.transcriptIncomplete.title" : "controlPanel.history.retrySuccess",
		);
		const { text = "", note_id: noteId = null } = ("transcription" in answer && answer.transcription) || {};
		if (text) offerWords(noteId === null ? withoutCodeMarks(text) : text, title, bridge, show);
		else show({ title, variant: "success" });
	} else {
		show(retryFailure(answer.error, "notice" in answer ? answer.notice : null));
	}
	return answer.success;
}
