import { as, domain, optional, request } from "#bridge/define.ts";
import type { HotkeyString } from "#types/hotkeys.ts";
import type { EnterpriseConfig, EnterpriseProvider } from "#types/reasoning.ts";
import type { Result } from "#types/result.ts";
import type { ActivationMode, NoteFormattingPreferences, StartupPreferences } from "#types/settings.ts";

/** Answers the empty text when nothing is stored. */
const read = as<() => string>();
/** An empty value removes what was stored. */
const save = as<(value: string) => Result>();

export const keys = domain({
	getOpenAIKey: request("get-openai-key", read),
	saveOpenAIKey: request("save-openai-key", save),
	getAnthropicKey: request("get-anthropic-key", read),
	saveAnthropicKey: request("save-anthropic-key", save),
	getGeminiKey: request("get-gemini-key", read),
	saveGeminiKey: request("save-gemini-key", save),
	getGroqKey: request("get-groq-key", read),
	saveGroqKey: request("save-groq-key", save),
	getMistralKey: request("get-mistral-key", read),
	saveMistralKey: request("save-mistral-key", save),
	proxyMistralTranscription: request(
		"proxy-mistral-transcription",
		as<
			(data: {
				audioBuffer: Uint8Array;
				model?: string;
				language?: string;
				contextBias?: string[];
			}) => { text: string } & Record<string, unknown>
		>(),
	),
	getOpenRouterKey: optional(request("get-openrouter-key", read)),
	saveOpenRouterKey: optional(request("save-openrouter-key", save)),
	proxyOpenRouterTranscription: optional(
		request(
			"proxy-openrouter-transcription",
			as<
				(data: { audioBuffer: Uint8Array; model?: string; language?: string; prompt?: string }) => {
					success: true;
					text: string;
				}
			>(),
		),
	),
	getCustomTranscriptionKey: optional(request("get-custom-transcription-key", read)),
	saveCustomTranscriptionKey: optional(request("save-custom-transcription-key", save)),
	getCleanupCustomKey: optional(request("get-cleanup-custom-key", read)),
	saveCleanupCustomKey: optional(request("save-cleanup-custom-key", save)),
	getSecretStorageMode: optional(
		request("get-secret-storage-mode", as<() => "keychain" | "safeStorage" | "unavailable">()),
	),
	getTextAgentCustomKey: optional(request("get-text-agent-custom-key", read)),
	saveTextAgentCustomKey: optional(request("save-text-agent-custom-key", save)),
	getDictationAgentCustomKey: optional(request("get-dictation-agent-custom-key", read)),
	saveDictationAgentCustomKey: optional(request("save-dictation-agent-custom-key", save)),
	getNoteFormattingCustomKey: optional(request("get-note-formatting-custom-key", read)),
	saveNoteFormattingCustomKey: optional(request("save-note-formatting-custom-key", save)),
	getChatAgentCustomKey: optional(request("get-chat-agent-custom-key", read)),
	saveChatAgentCustomKey: optional(request("save-chat-agent-custom-key", save)),

	getBedrockRegion: optional(request("get-bedrock-region", read)),
	saveBedrockRegion: optional(request("save-bedrock-region", save)),
	getBedrockProfile: optional(request("get-bedrock-profile", read)),
	saveBedrockProfile: optional(request("save-bedrock-profile", save)),
	getBedrockAccessKeyId: optional(request("get-bedrock-access-key-id", read)),
	saveBedrockAccessKeyId: optional(request("save-bedrock-access-key-id", save)),
	getBedrockSecretAccessKey: optional(request("get-bedrock-secret-access-key", read)),
	saveBedrockSecretAccessKey: optional(request("save-bedrock-secret-access-key", save)),
	getBedrockSessionToken: optional(request("get-bedrock-session-token", read)),
	saveBedrockSessionToken: optional(request("save-bedrock-session-token", save)),
	getAzureEndpoint: optional(request("get-azure-endpoint", read)),
	saveAzureEndpoint: optional(request("save-azure-endpoint", save)),
	getAzureApiKey: optional(request("get-azure-api-key", read)),
	saveAzureApiKey: optional(request("save-azure-api-key", save)),
	getAzureDeployment: optional(request("get-azure-deployment", read)),
	saveAzureDeployment: optional(request("save-azure-deployment", save)),
	getAzureApiVersion: optional(request("get-azure-api-version", read)),
	saveAzureApiVersion: optional(request("save-azure-api-version", save)),
	getVertexProject: optional(request("get-vertex-project", read)),
	saveVertexProject: optional(request("save-vertex-project", save)),
	getVertexLocation: optional(request("get-vertex-location", read)),
	saveVertexLocation: optional(request("save-vertex-location", save)),
	getVertexApiKey: optional(request("get-vertex-api-key", read)),
	saveVertexApiKey: optional(request("save-vertex-api-key", save)),
	testEnterpriseConnection: optional(
		request(
			"test-enterprise-connection",
			as<
				(
					provider: EnterpriseProvider,
					config: EnterpriseConfig & { model?: string; apiKey?: string },
				) =>
					| { success: true }
					| { success: false; error: string; action?: string; copyCommand?: string; retryable?: boolean }
			>(),
		),
	),

	getDictationKey: optional(request("get-dictation-key", as<() => HotkeyString>())),
	/** Differs from the stored one when a fallback had to be registered. */
	getActiveDictationKey: optional(request("get-active-dictation-key", as<() => HotkeyString | null>())),
	getEffectiveDefaultHotkey: optional(
		request("get-effective-default-hotkey", as<() => HotkeyString | null>()),
	),
	saveDictationKey: optional(request("save-dictation-key", as<(key: HotkeyString) => Result>())),
	getActivationMode: optional(request("get-activation-mode", as<() => ActivationMode>())),
	saveActivationMode: optional(request("save-activation-mode", as<(mode: ActivationMode) => Result>())),

	saveAllKeysToEnv: request("save-all-keys-to-env", as<() => Result<{ path: string }>>()),
	syncStartupPreferences: request(
		"sync-startup-preferences",
		as<(preferences: StartupPreferences) => void>(),
	),
	syncAudioRetention: optional(
		request("sync-audio-retention", as<(days: number) => Result<{ retentionDays: number }>>()),
	),
	syncLiveTranscriptInterval: optional(
		request("sync-live-transcript-interval", as<(seconds: number) => Result<{ intervalSeconds: number }>>()),
	),
	syncNoteFormattingPreferences: optional(
		request("sync-note-formatting-preferences", as<(preferences: NoteFormattingPreferences) => Result>()),
	),
});
