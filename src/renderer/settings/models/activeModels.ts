import { selectResolvedLLMConfig } from "#renderer/settings/roles.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import { hasOwnAddress } from "#utils/catalogue/ownServer.ts";
import { isOwnServer } from "#utils/catalogue/presets/engineRoutes.ts";
import { speechProvider } from "#utils/speech/speechTarget.ts";

/** The speech engine in force, as its tab shows it. A new record on every call: screens select it with `useShallow`. */
export function selectSpeechChoice(state: SettingsValues) {
	const isLocal = state.transcriptionMode === "local" || state.useLocalWhisper;
	const isWhisper = state.localTranscriptionProvider !== "nvidia";
	const localModel = isWhisper ? state.whisperModel : state.parakeetModel;
	const service = speechProvider(state);
	const address = service === "lan" ? state.remoteTranscriptionUrl : state.cloudTranscriptionBaseUrl;
	const server = !isLocal && isOwnServer(service) && hasOwnAddress(address) ? address : "";
	const provider = server ? "custom" : state.cloudTranscriptionProvider;
	return {
		isLocal,
		isWhisper,
		provider: isLocal ? "local" : provider,
		model: isLocal ? localModel : state.cloudTranscriptionModel,
		/** The address of a server of the user's own, which no list of services names. */
		server,
	};
}

/** The same for the language model. */
export function selectLanguageChoice(state: SettingsValues) {
	const { mode, provider, model, remoteUrl, cloudBaseUrl } = selectResolvedLLMConfig(state, "textAgent");
	const isLocal = mode === "local";
	const address = remoteUrl || cloudBaseUrl;
	const server = !isLocal && isOwnServer(provider) && hasOwnAddress(address) ? address : "";
	return { provider: isLocal ? "local" : provider, model, server };
}
