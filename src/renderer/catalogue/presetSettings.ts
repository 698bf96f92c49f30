/*
 * Moves between the settings and model presets, each of which pairs a speech engine with a text
 * engine. Capturing reads the engines in force out of the settings, applying goes the other way
 * through assignEngines, and saving or deleting rewrites the user's own list in the settings
 * store. Readiness is a separate question, answered from the local catalogue, the model registry,
 * the caller's installed models and the stored API keys.
 */
import { KEYED_PROVIDERS, keySettingOf } from "#config/providers.ts";
import { selectTextReader } from "#renderer/settings/selectors.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import type { ResolvedModelTier } from "#utils/catalogue/catalogueRecords.ts";
import {
	captureLlmConfig,
	captureSttConfig,
	describeReadiness,
	hearerOf,
	type ModelPreset,
	type ModelPresetConfig,
	mergePresetLists,
	type PresetReadiness,
	readerOf,
	tierToPreset,
} from "#utils/catalogue/presets/modelPresets.ts";
import type { InstalledModels } from "./canWorkHere.ts";
import { useLocalCatalogStore } from "./catalogueStores.ts";
import { assignEngines, type EngineChoice } from "./chooseEngines.ts";
import { modelRegistry } from "./modelRegistry.ts";

/** The engines that work together now. */
export const captureCurrentPreset = (settings: SettingsValues = getSettings()): ModelPresetConfig => ({
	stt: captureSttConfig(settings),
	llm: captureLlmConfig(selectTextReader(settings), settings.textAgentDisableThinking),
});

/** Those of the catalogue, then the user's own. */
export const listPresets = (
	tiers: readonly ResolvedModelTier[] = [],
	own: SettingsValues["modelPresets"] = getSettings().modelPresets,
): ModelPreset[] => mergePresetLists(tiers.map(tierToPreset), own);

export const choiceOf = ({ id, stt, llm }: ModelPreset): EngineChoice => ({
	speech: hearerOf(stt),
	text: readerOf(llm),
	presetId: id,
});
/** Puts a preset in force, whatever it still needs: callers look at its readiness first. */
export const applyPresetSettings = (preset: ModelPreset): void => assignEngines(choiceOf(preset));

export function saveUserPreset(preset: ModelPreset): void {
	const { modelPresets, setModelPresets } = getSettings();
	// A preset with the same id is replaced and moves to the end. The flag is overwritten last, so
	// even a copy of a catalogue preset is stored as the user's own.
	setModelPresets([...modelPresets.filter(({ id }) => id !== preset.id), { ...preset, builtin: false }]);
}
export function deleteUserPreset(id: string): void {
	const { modelPresets, setModelPresets, activeModelPresetId, setActiveModelPresetId } = getSettings();
	setModelPresets(modelPresets.filter((preset) => preset.id !== id));
	// Otherwise the active id could name a preset that has left the user's list. No engine is
	// reassigned here.
	if (activeModelPresetId === id) setActiveModelPresetId("");
}

export function describePresetReadiness(
	config: ModelPresetConfig,
	installed: InstalledModels,
): PresetReadiness {
	const { tiers } = useLocalCatalogStore.getState(); // their models can be fetched, wherever they are listed
	const known = {
		// Either source is enough: the registry, or a tier that has this id as its speech model.
		// Object.hasOwn keeps inherited names such as "toString" from passing as models.
		whisper: (id: string) =>
			Object.hasOwn(modelRegistry.getWhisperModels(), id) ||
			tiers.some(({ sttModelId }) => sttModelId === id),
		parakeet: (id: string) => Object.hasOwn(modelRegistry.getParakeetModels(), id),
		llm: (id: string) => modelRegistry.getLocalModel(id) !== undefined,
	};
	return describeReadiness(config, {
		isModelKnown: (kind, id) => known[kind](id),
		isModelInstalled: (kind, id) => installed[kind].has(id),
		hasApiKey: (provider) => {
			const keyed = KEYED_PROVIDERS.find((id) => id === provider);
			// A provider that takes no key passes at once; for the others, a key made of spaces
			// counts as missing.
			return !keyed || getSettings()[keySettingOf(keyed)].trim() !== "";
		},
	});
}
