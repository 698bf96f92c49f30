/*
 * Lists the model presets and finds the one that matches the current settings. Nothing stores
 * which preset is active: each is compared with a preset captured from the settings, so the answer
 * follows any change made there.
 */
import type { TFunction } from "i18next";
import { useMemo } from "react";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { configsMatch, type ModelPreset } from "#utils/catalogue/presets/modelPresets.ts";
import { useLocalCatalogStore } from "./catalogueStores.ts";
import { captureCurrentPreset, listPresets } from "./presetSettings.ts";

/** All presets, and the first one that says what the settings say, whoever has put it in force. */
export function useModelPresets(): { presets: ModelPreset[]; active: ModelPreset | undefined } {
	const tiers = useLocalCatalogStore((state) => state.tiers);
	const own = useSettingsStore((state) => state.modelPresets);
	const presets = useMemo(() => listPresets(tiers, own), [tiers, own]);
	// The selector runs at each change of the settings but returns an element of the memoised
	// list, so nothing renders again while the same preset matches.
	const active = useSettingsStore((settings) => {
		const current = captureCurrentPreset(settings);
		return presets.find((preset) => configsMatch(preset, current));
	});
	return { presets, active };
}

/**
 * A missing translation falls back to the name, and an empty name to the id.
 */
export const presetLabel = ({ id, name, nameKey }: ModelPreset, t: TFunction): string =>
	nameKey ? t(nameKey, { defaultValue: name || id }) : name || id;
