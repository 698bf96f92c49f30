import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import type { ModelWizardOptions } from "#types/modelWizard.ts";
import { isSttAssigned } from "#utils/catalogue/isSttAssigned.ts";
import { isTextAgentAssigned } from "#utils/catalogue/isTextAgentAssigned.ts";

export const areRequiredModelsAssigned = (settings: SettingsValues = getSettings()): boolean =>
	isSttAssigned(settings) && isTextAgentAssigned(settings);

/** What the set-up has to ask for; all of it when nothing is missing. A chosen speech model may have no file. */
export function getMissingWizardRoles(isSpeechModelMissing = false): ModelWizardOptions["role"] {
	const settings = getSettings();
	const hasSpeech = isSttAssigned(settings) && !isSpeechModelMissing;
	if (hasSpeech === isTextAgentAssigned(settings)) return "both";
	return hasSpeech ? "llm" : "stt";
}

/** For dictations: those that nobody tidies up need none, and whoever skipped it wants none. */
export const isLanguageModelMissing = (settings: SettingsValues): boolean =>
	settings.useCleanupModel && !isTextAgentAssigned(settings) && !languageModelSkip.isSet();

/** A fact that is true or not written down at all; every window sees it. */
const mark = (row: string) => ({
	isSet: () => localStorage.getItem(row) === "true",
	set: (isTrue: boolean) => {
		if (isTrue) localStorage.setItem(row, "true");
		else localStorage.removeItem(row);
	},
});

const incomplete = mark("modelsIncomplete");
export const setModelsIncompleteFlag = incomplete.set;
/** Writes down whether models are missing, and answers it. */
export function syncModelsIncompleteFlag(): boolean {
	const isIncomplete = !areRequiredModelsAssigned();
	incomplete.set(isIncomplete);
	return isIncomplete;
}

/** Whoever skips the set-up dictates without a language model, until one is chosen. */
export const languageModelSkip = mark("languageModelSkipped");
