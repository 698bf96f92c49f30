import { getBaseLanguageCode } from "#locales/transcriptionLanguages.ts";
import { type TextReader, textChoiceOf, whoReads } from "#utils/reasoning/whoReads.ts";
import type { SettingsValues } from "./settingsState.ts";
import { getSettings } from "./settingsStore.ts";

/** Who reads the user's text. A new record on every call, like the one below: screens select them with `useShallow`. */
export const selectTextReader = (state: SettingsValues): TextReader => whoReads(textChoiceOf(state));
export const getTextReader = (): TextReader => selectTextReader(getSettings());

/** How speech is transcribed. */
export const selectResolvedSttSettings = (state: SettingsValues) => ({
	useLocalWhisper: state.useLocalWhisper,
	whisperModel: state.whisperModel || "base",
	localTranscriptionProvider: state.localTranscriptionProvider,
	parakeetModel: state.parakeetModel || "parakeet-tdt-0.6b-v3",
	cloudTranscriptionProvider: state.cloudTranscriptionProvider || "openai",
	cloudTranscriptionModel: state.cloudTranscriptionModel || "gpt-4o-mini-transcribe",
	cloudTranscriptionBaseUrl: state.cloudTranscriptionBaseUrl,
	cloudTranscriptionMode: state.cloudTranscriptionMode || "byok",
	isSignedIn: state.isSignedIn,
	language: getBaseLanguageCode(state.preferredLanguage),
});
