/*
 * Declares the requests through which windows read and save provider keys, the settings of
 * enterprise providers, the dictation key and a few preferences. The rows of ordinary providers
 * are built from the provider table when the module loads, typed by `KeyRows`, and spread into the
 * domain beside rows written out by hand. Most of those share the two signatures `read` and
 * `save`, so a stored text needs just a pair of names and channels. The `sync…` members go the
 * other way round: they hand over settings that a window holds.
 */
import { as, domain, type RequestRow, request, send } from "#bridge/define.ts";
import { KEYED_PROVIDERS, type KeyedProvider, PROVIDERS } from "#config/providers.ts";
import type { HotkeyString } from "#types/hotkeys.ts";
import type { EnterpriseConfig, EnterpriseProvider } from "#types/reasoning.ts";
import type { Result } from "#types/result.ts";
import type { ActivationMode, NoteFormattingPreferences, StartupPreferences } from "#types/settings.ts";
import type { EngineRole } from "#utils/catalogue/engineRole.ts";
import type { KeptSettings } from "#utils/settings/keptSettings.ts";

/** Answers the empty text when nothing is stored. */
const read = as<() => string>();
/** An empty value removes what was stored. */
const save = as<(value: string) => Result>();

/** Two requests for each provider that the user has a key of. */
type KeyRows = {
	/**
	 * The member's name comes from the provider's `key.member`, the channel from its id: an id
	 * `acme` with the member `AcmeKey` would give `getAcmeKey` on `get-acme-key`. This needs the
	 * literal types in `PROVIDERS`; were `member` widened to `string`, the exact names would be
	 * lost and a misspelt one would compile.
	 */
	[Id in KeyedProvider as `get${(typeof PROVIDERS)[Id]["key"]["member"]}`]: RequestRow<
		`get-${Id}-key`,
		() => string
	>;
} & {
	/**
	 * A mapping of its own, since these rows differ from the others in channel and signature; the
	 * intersection puts both halves on one object.
	 */
	[Id in KeyedProvider as `save${(typeof PROVIDERS)[Id]["key"]["member"]}`]: RequestRow<
		`save-${Id}-key`,
		(value: string) => Result
	>;
};
/**
 * `Object.fromEntries` forgets which name belongs to which row, so the cast restores it,
 * unchecked. The templates below must therefore change together with those in `KeyRows`. Two
 * providers with the same `member` would leave one pair of rows, that of the later one.
 */
const keyRows = Object.fromEntries(
	KEYED_PROVIDERS.flatMap((id) => {
		// Just what callers write; renaming it leaves the channels as they are, while another id
		// changes them.
		const { member } = PROVIDERS[id].key;
		// Two name and row pairs for each provider. `flatMap` removes the outer array, so three
		// providers give six entries; with a plain `map`, each provider's two pairs would be taken
		// for one entry.
		return [
			[`get${member}`, request(`get-${id}-key`, read)],
			[`save${member}`, request(`save-${id}-key`, save)],
		];
	}),
) as KeyRows;

/**
 * A provider added to `KEYED_PROVIDERS` gets its two members here without an edit. The spread
 * comes first, so a row below with the same name would silently replace the generated one.
 */
export const keys = domain({
	...keyRows,
	proxyMistralTranscription: request(
		"proxy-mistral-transcription",
		as<
			(data: {
				audioBuffer: Uint8Array;
				model?: string;
				language?: string;
				/**
				 * A list of texts, where the OpenRouter request takes a single `prompt`; the two
				 * data objects can't be swapped.
				 */
				contextBias?: string[];
			}) => { text: string } & Record<string, unknown>
		>(),
	),
	proxyOpenRouterTranscription: request(
		"proxy-openrouter-transcription",
		as<
			(data: { audioBuffer: Uint8Array; model?: string; language?: string; prompt?: string }) => {
				/**
				 * The answer has no shape for a failure, unlike those typed `Result`, so there is
				 * no `success: false` to test for.
				 */
				success: true;
				text: string;
				/**
				 * Either true or left out, and `text` is there in both cases: look at this before
				 * taking the text for the whole.
				 */
				incomplete?: true;
			}
		>(),
	),
	getCustomTranscriptionKey: request("get-custom-transcription-key", read),
	saveCustomTranscriptionKey: request("save-custom-transcription-key", save),
	getCleanupCustomKey: request("get-cleanup-custom-key", read),
	saveCleanupCustomKey: request("save-cleanup-custom-key", save),
	/** Empty unless the key was typed for the server at this address. */
	getServerKey: request("get-server-key", as<(role: EngineRole, address: string) => string>()),
	saveServerKey: request("save-server-key", as<(role: EngineRole, key: string, server: string) => Result>()),
	getSecretStorageMode: request(
		"get-secret-storage-mode",
		as<() => "keychain" | "safeStorage" | "unavailable">(),
	),
	getTextAgentCustomKey: request("get-text-agent-custom-key", read),
	saveTextAgentCustomKey: request("save-text-agent-custom-key", save),
	getDictationAgentCustomKey: request("get-dictation-agent-custom-key", read),
	saveDictationAgentCustomKey: request("save-dictation-agent-custom-key", save),
	getNoteFormattingCustomKey: request("get-note-formatting-custom-key", read),
	saveNoteFormattingCustomKey: request("save-note-formatting-custom-key", save),
	getChatAgentCustomKey: request("get-chat-agent-custom-key", read),
	saveChatAgentCustomKey: request("save-chat-agent-custom-key", save),

	getBedrockRegion: request("get-bedrock-region", read),
	saveBedrockRegion: request("save-bedrock-region", save),
	getBedrockProfile: request("get-bedrock-profile", read),
	saveBedrockProfile: request("save-bedrock-profile", save),
	getBedrockAccessKeyId: request("get-bedrock-access-key-id", read),
	saveBedrockAccessKeyId: request("save-bedrock-access-key-id", save),
	getBedrockSecretAccessKey: request("get-bedrock-secret-access-key", read),
	saveBedrockSecretAccessKey: request("save-bedrock-secret-access-key", save),
	getBedrockSessionToken: request("get-bedrock-session-token", read),
	saveBedrockSessionToken: request("save-bedrock-session-token", save),
	getAzureEndpoint: request("get-azure-endpoint", read),
	saveAzureEndpoint: request("save-azure-endpoint", save),
	getAzureApiKey: request("get-azure-api-key", read),
	saveAzureApiKey: request("save-azure-api-key", save),
	getAzureDeployment: request("get-azure-deployment", read),
	saveAzureDeployment: request("save-azure-deployment", save),
	getAzureApiVersion: request("get-azure-api-version", read),
	saveAzureApiVersion: request("save-azure-api-version", save),
	getVertexProject: request("get-vertex-project", read),
	saveVertexProject: request("save-vertex-project", save),
	getVertexLocation: request("get-vertex-location", read),
	saveVertexLocation: request("save-vertex-location", save),
	getVertexApiKey: request("get-vertex-api-key", read),
	saveVertexApiKey: request("save-vertex-api-key", save),
	testEnterpriseConnection: request(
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

	getDictationKey: request("get-dictation-key", as<() => HotkeyString>()),
	/** Differs from the stored one when a fallback had to be registered. */
	getActiveDictationKey: request("get-active-dictation-key", as<() => HotkeyString | null>()),
	getEffectiveDefaultHotkey: request("get-effective-default-hotkey", as<() => HotkeyString | null>()),
	saveDictationKey: request("save-dictation-key", as<(key: HotkeyString) => Result>()),
	getActivationMode: request("get-activation-mode", as<() => ActivationMode>()),
	saveActivationMode: request("save-activation-mode", as<(mode: ActivationMode) => Result>()),

	saveAllKeysToEnv: request("save-all-keys-to-env", as<() => Result<{ path: string }>>()),
	syncStartupPreferences: request(
		"sync-startup-preferences",
		as<(preferences: StartupPreferences) => void>(),
	),
	/** Settings of the windows that the main process also needs while none is open. */
	syncKeptSettings: send("sync-kept-settings", as<(settings: KeptSettings) => void>()),
	syncAudioRetention: request(
		"sync-audio-retention",
		as<(days: number) => Result<{ retentionDays: number }>>(),
	),
	syncLiveTranscriptInterval: request(
		"sync-live-transcript-interval",
		as<(seconds: number) => Result<{ intervalSeconds: number }>>(),
	),
	syncNoteFormattingPreferences: request(
		"sync-note-formatting-preferences",
		as<(preferences: NoteFormattingPreferences) => Result>(),
	),
});
