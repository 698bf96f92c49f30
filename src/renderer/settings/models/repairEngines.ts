import { assignTextAgent } from "#renderer/catalogue/assignTextAgent.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";

/** What older versions and other computers have written may not fit together. */
export function repairEngines(): void {
	const settings = getSettings();
	// A provider of the user's own isn't reached through the maker's cloud.
	const isOwn = (provider: string) => provider !== "" && provider !== "orvasi";
	const isWrong = (provider: string, cloudMode: string) => isOwn(provider) && cloudMode === "orvasi";
	if (
		!settings.useLocalWhisper &&
		isWrong(settings.cloudTranscriptionProvider, settings.cloudTranscriptionMode)
	)
		settings.setCloudTranscriptionMode("byok");
	const { textAgentProvider: provider, textAgentModel: model, textAgentMode: mode } = settings;
	if (isWrong(provider, settings.textAgentCloudMode)) settings.setTextAgentCloudMode("byok");

	const cleansUpAlike = settings.cleanupProvider === provider && settings.cleanupModel === model;
	if (!isOwn(provider) || model === "" || cleansUpAlike) return;
	assignTextAgent({
		route: mode === "local" ? "onDevice" : "ownProvider",
		provider,
		model,
		cloudBaseUrl: settings.textAgentCloudBaseUrl,
		remoteUrl: settings.textAgentRemoteUrl,
	});
}
