import type { AppBridge } from "#bridge/appBridge.ts";
import type { PasteOutcome } from "#bridge/contract/dictation.ts";
import { i18n } from "#renderer/app/i18n.ts";
import { logger } from "#renderer/app/logger.ts";
import type { AudioManager } from "#renderer/dictation/capture/audioManager.ts";
import type { Capture } from "#renderer/dictation/capture/capture.ts";
import { isAccessibilitySkipped } from "#renderer/dictation/permissionRules.ts";
import type { DictationResult } from "#renderer/dictation/routes/dictationResult.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import { settle } from "#utils/lib/settle.ts";
import { withoutCodeMarks } from "#utils/reasoning/withoutFence.ts";
import {
	keepWhileWaiting,
	noAudioNotice,
	offerWords,
	repairNotice,
	type ShowToast,
	speakersAddedNotice,
} from "./dictationNotices.tsx";
import { noteLastWords } from "./lastWords.ts";
import { forgetTarget, isNoteGone } from "./startChecks.ts";
import { tell } from "./tell.ts";

/**
 * Brings recognised text to the place that was frozen when its capture started, or where it was stopped. Words that can't
 * get there are offered: no dictation ends without one of both.
 */
export async function deliverDictation(
	result: DictationResult,
	capture: Capture,
	audio: AudioManager,
	show: ShowToast,
): Promise<void> {
	const { bridge } = audio;
	// The preview may already show the words of the next capture.
	const complete = (text?: string) => {
		if (audio.current !== capture) return;
		const request = text ? bridge.completeDictationPreview({ text }) : bridge.hideDictationPreview();
		tell("The preview could not be completed", request);
	};
	const text = await textFor(capture, result);
	if (!text.trim()) {
		complete();
		show(noAudioNotice());
		return;
	}
	complete(text);
	noteLastWords(result.rawText);
	const { destination, noteId } = capture.target;
	if (destination === "note" && noteId !== null) await append(noteId, text, capture, bridge, show);
	else {
		const refusal = await paste({ ...result, text }, capture, audio);
		if (refusal) offerWords(text, i18n.t(refusal), bridge, show);
	}
	tellRepairs(result, show);
}

/** A note makes a block of code of its marks. Elsewhere they would stand there, and a shell would follow them. */
async function textFor(capture: Capture, { text, isAnswer }: DictationResult): Promise<string> {
	const { destination, noteId } = capture.target;
	if (!isAnswer || (destination === "note" && noteId !== null)) return text;
	return typeof (await capture.place)?.noteId === "number" ? text : withoutCodeMarks(text);
}

/** The main process has put them into their note, unless it was deleted meanwhile. */
export async function confirmLines(
	text: string,
	capture: Capture,
	bridge: AppBridge,
	show: ShowToast,
): Promise<void> {
	const { noteId } = capture.target;
	if (!capture.isConversation) noteLastWords(text);
	if (noteId !== null && (await isNoteGone(noteId, bridge))) await offerForNote(text, capture, bridge, show);
	else show(speakersAddedNotice());
}

async function append(
	noteId: number,
	text: string,
	capture: Capture,
	bridge: AppBridge,
	show: ShowToast,
): Promise<void> {
	const { success, error } = await settle(bridge.appendDictationToNote(noteId, text));
	if (success) return;
	logger.warn("Failed to append dictation to note", { error }, "notes");
	if (await isNoteGone(noteId, bridge)) await offerForNote(text, capture, bridge, show);
	else offerWords(text, i18n.t("hooks.audioRecording.appendFailed.title"), bridge, show);
}
/** In place of a deleted one. The recording goes along. */
async function offerForNote(
	text: string,
	capture: Capture,
	bridge: AppBridge,
	show: ShowToast,
): Promise<void> {
	const { noteId } = capture.target;
	if (noteId !== null) forgetTarget(noteId);
	offerWords(text, i18n.t("hooks.audioRecording.appendFailed.title"), bridge, show);
	const row = await capture.row;
	tell("The note picker could not be shown", bridge.showDictationNotePicker(text, row?.id));
}

/** Why the words aren't in their window. */
const REASONS = {
	pasted: null,
	copied: "dictation.copied",
	missed: "transcriptionPreview.ready",
	elsewhere: "dictation.elsewhere",
} as const satisfies Record<PasteOutcome, string | null>;

/** Answers the text that says why the words aren't in their window, unless their owner has heard of it. */
async function paste({ text, source, isAnswer }: DictationResult, capture: Capture, audio: AudioManager) {
	// Nobody expects a paste any more that comes minutes late.
	if (capture.phase !== "delivering") return "transcriptionPreview.ready";
	const { autoPasteEnabled, keepTranscriptionInClipboard } = getSettings();
	if (!autoPasteEnabled) {
		const { success } = await settle(audio.bridge.writeClipboard(text));
		return success ? "dictation.copied" : "transcriptionPreview.ready";
	}
	const startedAt = performance.now();
	const pasting = audio.safePaste(capture, text, {
		fromStreaming: source.includes("streaming"),
		restoreClipboard: !keepTranscriptionInClipboard,
		allowClipboardFallback: isAccessibilitySkipped(),
		isAnswer,
	});
	const outcome = await keepWhileWaiting(text, pasting);
	const pasteMs = Math.round(performance.now() - startedAt);
	logger.info("Paste timing", { pasteMs, outcome, source, textLength: text.length }, "streaming");
	return outcome && REASONS[outcome];
}

/** One notice at most. The cut counts more: words may be missing. */
function tellRepairs({ source, repetitionCollapsed, loopTruncated }: DictationResult, show: ShowToast): void {
	if (repetitionCollapsed) {
		const { repeats, removedChars } = repetitionCollapsed;
		logger.warn(
			"Collapsed repeated transcription output",
			{ source, repeats, removedChars },
			"transcription",
		);
	}
	if (loopTruncated) {
		logger.warn("Truncated runaway transcription output", { source, ...loopTruncated }, "transcription");
	}
	if (loopTruncated) show(repairNotice("transcriptionLooped"));
	else if (repetitionCollapsed) show(repairNotice("repetitionCleaned"));
}
