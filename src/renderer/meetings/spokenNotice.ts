import { i18n } from "#renderer/app/i18n.ts";
import { logger } from "#renderer/app/logger.ts";
import { playStartCue } from "#renderer/dictation/capture/dictationCues.ts";
import { findUtterance, speak } from "#renderer/notices/voice.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

/** The room's echo: no capture takes it out. */
const POST_SPEECH_GUARD_MS = 250;
/** An output that hangs never gets to the end of the cue. */
const CUE_LIMIT_MS = 2000;

/** Nobody can stop a pause that has begun, but whoever is told to stop doesn't wait for it. */
const pause = (ms: number, signal: AbortSignal) =>
	new Promise<void>((resolve) => {
		setTimeout(resolve, ms);
		signal.addEventListener("abort", () => resolve(), { once: true });
	});

/**
 * Says that a recording begins. Resolves when the microphone may open, and never fails. Whoever does without notices on the
 * screen has silenced them for themselves, not for the others in the room.
 */
export async function announceRecordingAloud(signal: AbortSignal): Promise<void> {
	try {
		const settings = getSettings();
		if (!settings.speakRecordingNotice) return;
		const utterance = await findUtterance(i18n.t("recordingNotice.spoken.micOnly"));
		if (signal.aborted) return;
		if (utterance) {
			const result = await speak(utterance, signal);
			if (result === "cancelled") return;
			if (result !== "spoken") logger.debug("Spoken recording notice did not complete", { result }, "audio");
		} else {
			if (!settings.audioCuesEnabled) return;
			await Promise.race([playStartCue(), pause(CUE_LIMIT_MS, signal)]);
		}
		await pause(POST_SPEECH_GUARD_MS, signal);
	} catch (error) {
		logger.debug("Failed to announce recording aloud", { error: errorMessage(error) }, "audio");
	}
}
