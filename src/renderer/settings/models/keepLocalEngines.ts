import { onPageLeft } from "#renderer/app/onPageLeft.ts";
import { assignSpeech } from "#renderer/catalogue/assignSpeech.ts";
import { assignTextAgent } from "#renderer/catalogue/assignTextAgent.ts";
import { captureCurrentPreset } from "#renderer/catalogue/presetSettings.ts";
import { getSettings, useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { isSttAssigned } from "#utils/catalogue/isSttAssigned.ts";
import { isTextAgentAssigned } from "#utils/catalogue/isTextAgentAssigned.ts";
import type { ModelPresetConfig } from "#utils/catalogue/presets/modelPresets.ts";

const KEPT = "enginesBehindSettings";

/**
 * A provider's tab is chosen at once, also by whoever only looks at its models and has no key. The models of this computer
 * that worked until then do so again afterwards; nobody is sent back to a service that they have left.
 */
export function keepLocalEngines(): () => void {
	const kept = captureCurrentPreset();
	const keep = (settings = getSettings()) => {
		const { stt, llm } = captureCurrentPreset(settings);
		if (isSttAssigned(settings)) kept.stt = stt;
		if (isTextAgentAssigned(settings)) kept.llm = llm;
		localStorage.setItem(KEPT, JSON.stringify(kept));
	};
	keep();
	const stop = useSettingsStore.subscribe((settings) => keep(settings));
	const stopWatching = onPageLeft(restoreLocalEngines); // whoever quits meanwhile doesn't come back to it
	return () => {
		stopWatching();
		stop();
		restoreLocalEngines();
	};
}
/** A start does it after a crash, which has left no time for it. */
export function restoreLocalEngines(): void {
	const { stt, llm } = JSON.parse(localStorage.getItem(KEPT) ?? "{}") as Partial<ModelPresetConfig>;
	if (stt?.route === "onDevice" && !isSttAssigned(getSettings())) assignSpeech(stt);
	if (llm?.route === "onDevice" && !isTextAgentAssigned(getSettings())) assignTextAgent(llm);
	localStorage.removeItem(KEPT);
}
