import { onPageLeft } from "#renderer/app/onPageLeft.ts";
import { assignSpeech } from "#renderer/catalogue/assignSpeech.ts";
import { assignTextAgent } from "#renderer/catalogue/assignTextAgent.ts";
import { captureCurrentPreset } from "#renderer/catalogue/presetSettings.ts";
import { getSettings, useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { isSttAssigned } from "#utils/catalogue/isSttAssigned.ts";
import { isTextAgentAssigned } from "#utils/catalogue/isTextAgentAssigned.ts";

/**
 * A provider's tab is chosen at once, also by whoever only looks at its models and has no key. The models of this computer
 * that worked until then do so again afterwards; nobody is sent back to a service that they have left.
 */
export function keepLocalEngines(): () => void {
	let { stt, llm } = captureCurrentPreset();
	const stop = useSettingsStore.subscribe((settings) => {
		const engines = captureCurrentPreset(settings);
		if (isSttAssigned(settings)) stt = engines.stt;
		if (isTextAgentAssigned(settings)) llm = engines.llm;
	});
	const restore = () => {
		if (stt.route === "onDevice" && !isSttAssigned(getSettings())) assignSpeech(stt);
		if (llm.route === "onDevice" && !isTextAgentAssigned(getSettings())) assignTextAgent(llm);
	};
	const stopWatching = onPageLeft(restore); // whoever quits meanwhile doesn't come back to it
	return () => {
		stopWatching();
		stop();
		restore();
	};
}
