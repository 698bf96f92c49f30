import { logger } from "#renderer/app/logger.ts";
import type { AudioManager } from "#renderer/dictation/capture/audioManager.ts";
import type { Capture } from "#renderer/dictation/capture/capture.ts";
import type { DictationResult } from "#renderer/dictation/routes/dictationResult.ts";
import { isAccessibilitySkipped } from "#renderer/onboarding/permissions/permissionRules.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import { settle } from "#utils/lib/settle.ts";
import {
	appendFailedNotice,
	lateNotice,
	noAudioNotice,
	repairNotice,
	type ShowToast,
} from "./dictationNotices.tsx";
import { forgetTarget, isNoteGone } from "./startChecks.ts";
import { tell } from "./tell.ts";

/** Brings recognised text to the place that was frozen when its capture started. */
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
	const { text } = result;
	if (!text.trim()) {
		complete();
		show(noAudioNotice());
		return;
	}
	complete(text);
	const { destination, noteId } = capture.target;
	if (destination === "note" && noteId !== null) await append(noteId, text, audio, show);
	else if (capture.phase === "delivering") await paste(result, capture, audio);
	// Nobody expects a paste any more that comes minutes late: it would land in whatever has the focus by then.
	else show(lateNotice(text, bridge));

	tellRepairs(result, show);
}

async function append(
	noteId: number,
	text: string,
	{ bridge }: AudioManager,
	show: ShowToast,
): Promise<void> {
	const { success, error } = await settle(bridge.appendDictationToNote(noteId, text));
	if (success) return;
	logger.warn("Failed to append dictation to note", { error }, "notes");
	if (!(await isNoteGone(noteId, bridge))) return show(appendFailedNotice(error));
	forgetTarget(noteId);
	show(lateNotice(text, bridge, appendFailedNotice().title));
	tell("The note picker could not be shown", bridge.showDictationNotePicker(text));
}

async function paste(
	{ text, source }: DictationResult,
	capture: Capture,
	audio: AudioManager,
): Promise<void> {
	const { autoPasteEnabled, keepTranscriptionInClipboard } = getSettings();
	if (autoPasteEnabled) {
		const startedAt = performance.now();
		await audio.safePaste(capture, text, {
			fromStreaming: source.includes("streaming"),
			restoreClipboard: !keepTranscriptionInClipboard,
			allowClipboardFallback: isAccessibilitySkipped(),
		});
		const pasteMs = Math.round(performance.now() - startedAt);
		logger.info("Paste timing", { pasteMs, source, textLength: text.length }, "streaming");
	} else if (keepTranscriptionInClipboard) {
		await audio.bridge.writeClipboard(text);
	}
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
