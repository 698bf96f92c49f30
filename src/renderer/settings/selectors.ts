import { BYOK_CLOUD_PROVIDERS } from "#config/providers.ts";
import { getBaseLanguageCode } from "#locales/transcriptionLanguages.ts";
import type { InferenceScope } from "#types/inference.ts";
import { useNoteRecordingProvidersStore } from "./noteRecordingProviders.ts";
import { selectResolvedLLMConfig } from "./roles.ts";
import type { SettingsValues } from "./settingsState.ts";
import { getSettings } from "./settingsStore.ts";

/** Whether a role is served by the maker's cloud, which then chooses the model itself. */
const isServedByCloud = (scope: InferenceScope) => (state: SettingsValues) => {
	const { provider, mode, cloudMode } = selectResolvedLLMConfig(state, scope);
	if (["local", "lan", ...BYOK_CLOUD_PROVIDERS].includes(provider)) return false;
	return state.isSignedIn && mode === "providers" && (cloudMode || "orvasi") === "orvasi";
};
export const selectIsCloudCleanupMode = isServedByCloud("dictationCleanup");
export const selectIsCloudChatAgentMode = isServedByCloud("chatIntelligence");
export const selectIsCloudTextAgentMode = isServedByCloud("textAgent");
export const selectIsCloudNoteFormattingMode = isServedByCloud("noteFormatting");
export const isCloudCleanupMode = () => selectIsCloudCleanupMode(getSettings());
export const isCloudChatAgentMode = () => selectIsCloudChatAgentMode(getSettings());

export const selectEffectiveCleanupProvider = (state: SettingsValues): string => state.cleanupProvider;
export const getEffectiveCleanupModel = (): string =>
	isCloudCleanupMode() ? "" : selectResolvedLLMConfig(getSettings(), "dictationCleanup").model.trim();

/** How dictation is transcribed. A new record on every call, like the two below: screens select them with `useShallow`. */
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

export const selectResolvedNoteFormatting = (state: SettingsValues) => {
	const { provider, model, mode, cloudMode, cloudBaseUrl, remoteUrl } = selectResolvedLLMConfig(
		state,
		"noteFormatting",
	);
	return {
		provider,
		model,
		mode,
		cloudMode: cloudMode ?? "",
		cloudBaseUrl: cloudBaseUrl ?? "",
		remoteUrl: remoteUrl ?? "",
	};
};

/** How meetings are transcribed: what they leave empty is taken from dictation. */
export const selectResolvedMeetingTranscription = (state: SettingsValues) => ({
	useLocalWhisper: state.meetingUseLocalWhisper,
	whisperModel: state.meetingWhisperModel || state.whisperModel,
	localTranscriptionProvider: state.meetingLocalTranscriptionProvider,
	parakeetModel: state.meetingParakeetModel || state.parakeetModel,
	cloudTranscriptionProvider: useNoteRecordingProvidersStore.getState().providers?.[0]?.id ?? "",
	cloudTranscriptionModel: state.meetingCloudTranscriptionModel || state.cloudTranscriptionModel,
	cloudTranscriptionBaseUrl: state.meetingCloudTranscriptionBaseUrl || state.cloudTranscriptionBaseUrl,
	cloudTranscriptionMode: state.meetingCloudTranscriptionMode || state.cloudTranscriptionMode,
	transcriptionMode: state.meetingTranscriptionMode,
	remoteTranscriptionType: state.meetingRemoteTranscriptionType,
	remoteTranscriptionUrl: state.meetingRemoteTranscriptionUrl || state.remoteTranscriptionUrl,
});
