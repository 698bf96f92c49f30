import { selectResolvedLLMConfig } from "#renderer/settings/roles.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";

/** The speech engine in force, as its tab shows it. A new record on every call: screens select it with `useShallow`. */
export function selectSpeechChoice(state: SettingsValues) {
	const isLocal = state.transcriptionMode === "local" || state.useLocalWhisper;
	const isWhisper = state.localTranscriptionProvider !== "nvidia";
	const localModel = isWhisper ? state.whisperModel : state.parakeetModel;
	return {
		isLocal,
		isWhisper,
		provider: isLocal ? "local" : state.cloudTranscriptionProvider,
		model: isLocal ? localModel : state.cloudTranscriptionModel,
	};
}

/** The same for the language model. */
export function selectLanguageChoice(state: SettingsValues) {
	const { mode, provider, model } = selectResolvedLLMConfig(state, "textAgent");
	return { provider: mode === "local" ? "local" : provider, model };
}
