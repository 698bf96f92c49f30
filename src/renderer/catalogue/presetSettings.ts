import { KEYED_PROVIDERS, keySettingOf } from "#config/providers.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import type { ResolvedModelTier } from "#utils/catalogue/catalogueRecords.ts";
import {
	captureLlmConfig,
	captureSttConfig,
	describeReadiness,
	type ModelPreset,
	type ModelPresetConfig,
	mergePresetLists,
	type PresetModelKind,
	type PresetReadiness,
	tierToPreset,
} from "#utils/catalogue/presets/modelPresets.ts";
import { textChoiceOf } from "#utils/reasoning/whoReads.ts";
import { assignSpeech } from "./assignSpeech.ts";
import { assignTextAgent } from "./assignTextAgent.ts";
import { useLocalCatalogStore } from "./catalogueStores.ts";
import { syncModelsIncompleteFlag } from "./modelGate.ts";
import { modelRegistry } from "./modelRegistry.ts";
import { readModels } from "./useInstalledModels.ts";

/** The engines that work together now. */
export const captureCurrentPreset = (settings: SettingsValues = getSettings()): ModelPresetConfig => ({
	stt: captureSttConfig(settings),
	llm: captureLlmConfig({ ...textChoiceOf(settings), disableThinking: settings.textAgentDisableThinking }),
});

/** Those of the catalogue, then the user's own. */
export const listPresets = (
	tiers: readonly ResolvedModelTier[] = [],
	own: SettingsValues["modelPresets"] = getSettings().modelPresets,
): ModelPreset[] => mergePresetLists(tiers.map(tierToPreset), own);

/** Puts a preset in force, whatever it still needs: callers look at its readiness first. */
export function applyPresetSettings({ id, stt, llm }: ModelPreset): void {
	assignSpeech(stt);
	assignTextAgent(llm);
	getSettings().setActiveModelPresetId(id);
	syncModelsIncompleteFlag();
}

export function saveUserPreset(preset: ModelPreset): void {
	const { modelPresets, setModelPresets } = getSettings();
	setModelPresets([...modelPresets.filter(({ id }) => id !== preset.id), { ...preset, builtin: false }]);
}
export function deleteUserPreset(id: string): void {
	const { modelPresets, setModelPresets, activeModelPresetId, setActiveModelPresetId } = getSettings();
	setModelPresets(modelPresets.filter((preset) => preset.id !== id));
	if (activeModelPresetId === id) setActiveModelPresetId("");
}

export type InstalledModels = Record<PresetModelKind, ReadonlySet<string>>;
export const NO_MODELS: InstalledModels = { whisper: new Set(), parakeet: new Set(), llm: new Set() };

/** A list that can't be read counts as empty: a needless offer costs a click, a missing model a dictation. */
export async function loadInstalledModels(): Promise<InstalledModels> {
	const read = async (kind: PresetModelKind) => {
		const models = await readModels(kind).catch(() => []);
		return new Set(models.filter(({ isDownloaded }) => isDownloaded).map(({ id }) => id));
	};
	const [whisper, parakeet, llm] = await Promise.all([read("whisper"), read("parakeet"), read("llm")]);
	return { whisper, parakeet, llm };
}

export function describePresetReadiness(
	config: ModelPresetConfig,
	installed: InstalledModels,
): PresetReadiness {
	const { tiers } = useLocalCatalogStore.getState(); // their models can be fetched, wherever they are listed
	const known = {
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
			return !keyed || getSettings()[keySettingOf(keyed)].trim() !== "";
		},
	});
}
