import type { AppBridge } from "#bridge/appBridge.ts";
import { isChoosingModels, isOnboardingCompleted } from "#renderer/account/onboardingState.ts";
import { i18n } from "#renderer/app/i18n.ts";
import { logger } from "#renderer/app/logger.ts";
import { isLanguageModelMissing } from "#renderer/catalogue/modelGate.ts";
import type { CaptureTarget } from "#renderer/dictation/capture/capture.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import { reloadSecureApiKeys } from "#renderer/settings/sync.ts";
import type { ToastOptions } from "#renderer/ui/toasts/toastStore.ts";
import type { SpeechReadiness } from "#types/speechReadiness.ts";
import { isDownloadActive } from "#utils/catalogue/downloadProgress.ts";
import { isSttAssigned } from "#utils/catalogue/isSttAssigned.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { OPEN_WORKSPACE } from "#utils/notes/workspaces.ts";
import { describeReadiness } from "#utils/speech/speechReadiness.ts";
import { whoHears } from "#utils/speech/whoHears.ts";
import { tell } from "./tell.ts";

type Bridge = AppBridge;

/**
 * What speech on this computer waits for. Nobody is stopped by a look that fails: recognition will tell. Until the chosen
 * model is here, another one does its work.
 */
async function readSpeech(bridge: Bridge): Promise<SpeechReadiness> {
	try {
		const readiness = await bridge.getSpeechReadiness();
		const isModelAway =
			readiness.state === "fetching" || (readiness.state === "missing" && readiness.what === "model");
		if (!isModelAway || whoHears(getSettings()).route !== "whisper") return readiness;
		const { models } = await bridge.listWhisperModels();
		return models.some(({ downloaded }) => downloaded) ? { state: "ready" } : readiness;
	} catch (error) {
		logger.warn("Could not look whether speech is ready", { error: errorMessage(error) }, "audio");
		return { state: "ready" };
	}
}

/** The set-up was gone through, and its downloads are still running: speech first, then text. */
async function areModelsComing(bridge: Bridge, lacksSpeech: boolean): Promise<boolean> {
	const jobs = await bridge.getDownloadJobs().catch(() => []);
	const kinds = lacksSpeech ? ["speech"] : ["speech", "language"];
	return jobs.some((job) => isDownloadActive(job) && kinds.includes(job.kind));
}

/**
 * What keeps a dictation from being recognised, as a notice; null when nothing does. Opens the set-up when a model has to
 * be chosen or fetched first.
 */
export async function findMissingModel(bridge: Bridge): Promise<ToastOptions | null> {
	if (!isSttAssigned(getSettings()) || isLanguageModelMissing(getSettings())) {
		await reloadSecureApiKeys(); // one may have been typed in another window
	}
	const settings = getSettings();
	let lacksSpeech = !isSttAssigned(settings);
	if (!lacksSpeech && whoHears(settings).provider === "local") {
		const speech = await readSpeech(bridge);
		lacksSpeech = speech.state === "missing" && speech.what === "model";
		const words = describeReadiness(speech, i18n.t);
		const comesByItself = !lacksSpeech || (speech.state === "missing" && speech.reason === "offline");
		if (words && comesByItself) return { ...words, duration: 10_000 };
	}
	const lacksText = isLanguageModelMissing(settings);
	if (!lacksSpeech && !lacksText) return null;
	if (await areModelsComing(bridge, lacksSpeech)) {
		if (!lacksSpeech) return null; // until then the words come as they were heard
		const title = i18n.t("onboarding.download.heading");
		return { title, description: i18n.t("onboarding.download.body"), duration: 6000 };
	}
	const role = lacksSpeech && lacksText ? "both" : lacksSpeech ? "stt" : "llm";
	tell("The control panel could not be opened", bridge.openControlPanel());
	if (!isChoosingModels())
		tell("The model setup could not be opened", bridge.showModelWizard({ role, source: "gate" }));
	return {
		title: i18n.t("modelWizard.gate.title"),
		description: i18n.t(`modelWizard.gate.${role === "both" ? "description" : role}`),
		duration: 6000,
	};
}

/** Where the text of a capture that starts now goes; null when it should go into a note and there is none. */
export async function findTarget(
	bridge: Bridge,
	wanted: number | null = null,
): Promise<CaptureTarget | null> {
	if (wanted !== null) return { destination: "note", noteId: wanted };
	// There is no note yet, and the first run has a field to try it in.
	if (!isOnboardingCompleted()) return { destination: "paste", noteId: null };
	const { dictationDestination: destination, dictationTargetNoteId: noteId } = getSettings();
	if (destination === "paste") return { destination, noteId: null };
	if (noteId === null) return null;
	if (!(await isNoteGone(noteId, bridge))) return { destination, noteId };
	forgetTarget(noteId);
	return null;
}

/** In the open workspace: whoever has no note open reads there that the key makes one. Null when there is none all the same. */
export async function makeTargetNote(bridge: Bridge): Promise<CaptureTarget | null> {
	try {
		const open = Number(localStorage.getItem(OPEN_WORKSPACE));
		const folder = (await bridge.getFolders()).find(({ id }) => id === open);
		const title = i18n.t("notes.list.untitledNote");
		const saved = await bridge.saveNote(title, "", "personal", null, null, folder?.id ?? null);
		if (!saved?.success) return null;
		getSettings().changeDictationTarget({ kind: "made", noteId: saved.note.id });
		return { destination: "note", noteId: saved.note.id };
	} catch (error) {
		logger.warn("No note could be made for a dictation", { error: errorMessage(error) }, "notes");
		return null;
	}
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
