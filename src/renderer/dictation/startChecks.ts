import type { AppBridge } from "#bridge/appBridge.ts";
import { i18n } from "#renderer/app/i18n.ts";
import { logger } from "#renderer/app/logger.ts";
import type { CaptureTarget } from "#renderer/dictation/capture/capture.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import type { ToastOptions } from "#renderer/ui/toasts/toastStore.ts";
import { isSttAssigned } from "#utils/catalogue/isSttAssigned.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { describeReadiness } from "#utils/speech/speechReadiness.ts";

type Bridge = AppBridge;

/** What keeps the settings' speech engine from working, as a notice; null when nothing does. */
export async function findSpeechNotice(bridge: Bridge): Promise<ToastOptions | null> {
	const settings = getSettings();
	if (!isSttAssigned(settings)) {
		void bridge.openControlPanel().catch(() => {}); // the notice says what to do there
		return {
			title: i18n.t("modelWizard.gate.title"),
			description: i18n.t("modelWizard.gate.description"),
			duration: 6000,
		};
	}
	if (!settings.useLocalWhisper) return null;
	try {
		const words = describeReadiness(await bridge.getSpeechReadiness(), i18n.t);
		return words && { ...words, duration: 10_000 };
	} catch (error) {
		logger.warn("Could not look whether speech is ready", { error: errorMessage(error) }, "audio");
		return null; // recognition will tell
	}
}

/** Where the text of a capture that starts now goes; null when it should go into a note and there is none. */
export async function findTarget(bridge: Bridge): Promise<CaptureTarget | null> {
	const { dictationDestination: destination, dictationTargetNoteId: noteId } = getSettings();
	if (destination === "paste") return { destination, noteId: null };
	if (noteId === null) return null;
	if (!(await isNoteGone(noteId, bridge))) return { destination, noteId };
	forgetTarget(noteId);
	return null;
}

/** A busy store must not stop anybody from speaking: what can't be looked up counts as there. */
export async function isNoteGone(noteId: number, bridge: Bridge): Promise<boolean> {
	try {
		const note = await bridge.getNote(noteId);
		return !note || Boolean(note.deleted_at);
	} catch (error) {
		logger.warn("Could not look up the target note", { error: errorMessage(error) }, "notes");
		return false;
	}
}

/** A deleted note takes no more words. Whoever has chosen another one meanwhile keeps it. */
export function forgetTarget(noteId: number): void {
	const settings = getSettings();
	if (settings.dictationTargetNoteId === noteId) settings.setDictationTargetNoteId(null);
}
