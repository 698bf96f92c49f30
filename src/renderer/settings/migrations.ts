import { API_ENDPOINTS, BYOK_CLOUD_PROVIDERS, ENTERPRISE_PROVIDERS } from "#config/providers.ts";
import { hasOwnAddress } from "#utils/catalogue/ownServer.ts";
import { list } from "./settingKinds.ts";

/** Written by versions that ran language models under the name of their family. */
const LOCAL_MODEL_FAMILIES = ["qwen", "llama", "mistral", "openai-oss", "gemma"];

const capitalize = (name: string) => name.charAt(0).toUpperCase() + name.slice(1);
const isCustomSpeech = (storage: Storage) => storage.getItem("cloudTranscriptionProvider") === "custom";
const isAlwaysOwnKey = (provider: string | null) => BYOK_CLOUD_PROVIDERS.includes(provider ?? "");

/** The marker holds "1" once the step has run; no step may change after it was shipped. */
const once = (marker: string, step: (storage: Storage) => void) => (storage: Storage) => {
	if (storage.getItem(marker) === "1") return;
	step(storage);
	storage.setItem(marker, "1");
};

/** For some versions meetings had settings of their own, which began with those of dictation. Later steps read and remove them. */
const MEETING_COPIES: Record<string, readonly string[]> = {
	meetingFollowsTranscription: [
		"useLocalWhisper",
		"whisperModel",
		"localTranscriptionProvider",
		"parakeetModel",
		"cloudTranscriptionProvider",
		"cloudTranscriptionModel",
		"cloudTranscriptionBaseUrl",
		"cloudTranscriptionMode",
		"transcriptionMode",
		"remoteTranscriptionType",
		"remoteTranscriptionUrl",
	],
	meetingFollowsReasoning: [
		"reasoningProvider",
		"reasoningModel",
		"reasoningMode",
		"cloudReasoningMode",
		"cloudReasoningBaseUrl",
		"remoteReasoningType",
		"remoteReasoningUrl",
	],
};
function migrateMeetingFollowsSettings(storage: Storage): void {
	for (const [flag, keys] of Object.entries(MEETING_COPIES)) {
		if (storage.getItem(flag) === "false") continue;
		for (const key of keys) {
			const value = storage.getItem(key);
			if (value !== null) storage.setItem(`meeting${capitalize(key)}`, value);
		}
		storage.setItem(flag, "false");
	}
}

function migratePreferredLanguageCode(storage: Storage): void {
	if (storage.getItem("preferredLanguage") === "zh") storage.setItem("preferredLanguage", "zh-CN");
}

function inferenceMode(cloudMode: string | null, provider: string | null): string {
	if (cloudMode !== "byok") return "providers";
	if (provider === "custom") return "self-hosted";
	if (ENTERPRISE_PROVIDERS.includes(provider ?? "")) return "enterprise";
	return LOCAL_MODEL_FAMILIES.includes(provider ?? "") ? "local" : "providers";
}

const migrateProviderSettings = once("_providerSettingsMigrated", (storage) => {
	const isOwnKey = storage.getItem("cloudTranscriptionMode") === "byok";
	const isCustom = isCustomSpeech(storage);
	const ownKeyMode = isCustom ? "self-hosted" : "providers";
	storage.setItem("transcriptionMode", isOwnKey ? ownKeyMode : "local");
	if (isOwnKey && isCustom) {
		storage.setItem("remoteTranscriptionType", "openai-compatible");
		const address = storage.getItem("cloudTranscriptionBaseUrl");
		if (
			!storage.getItem("remoteTranscriptionUrl") &&
			address &&
			address !== API_ENDPOINTS.TRANSCRIPTION_BASE
		) {
			storage.setItem("remoteTranscriptionUrl", address);
		}
	}
	const cloudMode = storage.getItem("cloudReasoningMode");
	const provider = storage.getItem("reasoningProvider");
	storage.setItem("reasoningMode", inferenceMode(cloudMode, provider));
	if (cloudMode === "byok" && provider === "custom") {
		storage.setItem("remoteReasoningType", "openai-compatible");
	}
});

const migrateAgentInferenceMode = once("_agentModeMigrated", (storage) => {
	const mode = inferenceMode(storage.getItem("cloudAgentMode"), storage.getItem("agentProvider"));
	storage.setItem("agentInferenceMode", mode);
});

const migrateCustomPrompts = once("_promptsMigrated", (storage) => {
	const fill = (kind: string, prompt: string | null) => {
		if (prompt && !storage.getItem(`customPrompt.${kind}`)) storage.setItem(`customPrompt.${kind}`, prompt);
	};
	const unified = decodeText(storage.getItem("customUnifiedPrompt"));
	fill("cleanup", unified);
	fill("dictationAgent", unified);
	fill("chatAgent", storage.getItem("agentSystemPrompt"));
	storage.removeItem("customUnifiedPrompt");
	storage.removeItem("agentSystemPrompt");
});
function decodeText(json: string | null): string | null {
	try {
		const value: unknown = JSON.parse(json ?? "null");
		return typeof value === "string" ? value : null;
	} catch {
		return null; // a prompt that can't be read can't be kept
	}
}

/** The first role that holds a value gives it to the role that all others fall back to. */
const migrateUnifiedLlmScope = once("_unifiedLLMScopeMigrated", (storage) => {
	const suffixes = [
		"Provider",
		"Model",
		"Mode",
		"CloudMode",
		"CloudBaseUrl",
		"RemoteUrl",
		"CustomApiKey",
		"DisableThinking",
	];
	const roles = ["cleanup", "dictationAgent", "noteFormatting", "chatAgent"];
	// Nobody gets the key that was typed for another one's server.
	const server = ["textAgent", ...roles].find((role) =>
		["CloudBaseUrl", "RemoteUrl"].some((name) => hasOwnAddress(storage.getItem(role + name) ?? "")),
	);
	for (const prefix of roles) {
		for (const suffix of suffixes) {
			if (suffix === "CustomApiKey" && prefix !== server) continue;
			const value = storage.getItem(prefix + suffix);
			if (value !== null && storage.getItem(`textAgent${suffix}`) === null) {
				storage.setItem(`textAgent${suffix}`, value);
			}
		}
	}
});

const RENAMED = {
	reasoningModel: "cleanupModel",
	reasoningProvider: "cleanupProvider",
	reasoningMode: "cleanupMode",
	useReasoningModel: "useCleanupModel",
	cloudReasoningMode: "cleanupCloudMode",
	cloudReasoningBaseUrl: "cleanupCloudBaseUrl",
	customReasoningApiKey: "cleanupCustomApiKey",
	remoteReasoningUrl: "cleanupRemoteUrl",
	meetingReasoningMode: "noteFormattingMode",
	meetingReasoningProvider: "noteFormattingProvider",
	meetingReasoningModel: "noteFormattingModel",
	meetingCloudReasoningMode: "noteFormattingCloudMode",
	meetingCloudReasoningBaseUrl: "noteFormattingCloudBaseUrl",
	meetingRemoteReasoningUrl: "noteFormattingRemoteUrl",
	agentInferenceMode: "chatAgentMode",
	agentProvider: "chatAgentProvider",
	agentModel: "chatAgentModel",
	cloudAgentMode: "chatAgentCloudMode",
	remoteAgentUrl: "chatAgentRemoteUrl",
	agentKey: "chatAgentKey",
};
const migrateLlmScopeKeys = once("_llmScopeKeysMigrated", (storage) => {
	for (const [old, current] of Object.entries(RENAMED)) {
		const value = storage.getItem(old);
		if (value === null) continue;
		if (storage.getItem(current) === null) storage.setItem(current, value);
		storage.removeItem(old);
	}
});

/**
 * Conversations, clean-up, the voice agent, summaries and the chat had engines of their own, which no screen shows any
 * more: they would keep earlier versions with whoever was chosen last in them.
 */
const emptyHiddenRoles = once("_hiddenRolesEmptied", (storage) => {
	const rows =
		/^(?:(?:dictationAgent|noteFormatting|chatAgent)(?:Mode|Provider|Model|CloudMode|CloudBaseUrl|RemoteUrl)|meeting(?:UseLocalWhisper|WhisperModel|ParakeetModel|LocalTranscription.*|Transcription.*|CloudTranscription.*|RemoteTranscription.*)|allowOpenAIFallback)$/;
	for (const row of Object.keys(storage)) if (rows.test(row)) storage.removeItem(row);
	// Who had nothing but a model for clean-up goes on with that one.
	if (storage.getItem("textAgentProvider") === null && storage.getItem("cleanupModel")) {
		for (const field of TEXT_FIELDS) copy(storage, `cleanup${field}`, `textAgent${field}`);
		storage.setItem(TAKES_CLEANUP_KEY, "true");
	}
	followTextChoice(storage);
	// The same address under both names: by this one the server is asked without its key.
	const speechServer = storage.getItem("cloudTranscriptionBaseUrl");
	if (isCustomSpeech(storage) && storage.getItem("remoteTranscriptionUrl") === speechServer)
		storage.removeItem("remoteTranscriptionUrl");
});
/** Stands until the main process, which has the keys, has given the one for clean-up to the model for everything. */
export const TAKES_CLEANUP_KEY = "textAgentTakesCleanupKey";
const TEXT_FIELDS = ["Mode", "Provider", "Model", "CloudMode", "CloudBaseUrl", "RemoteUrl"];
function copy(storage: Storage, from: string, to: string): void {
	const value = storage.getItem(from);
	if (value === null) storage.removeItem(to);
	else storage.setItem(to, value);
}

/** Earlier versions let clean-up have a model of its own: there they find the one for everything. */
export function followTextChoice(storage: Storage): void {
	for (const field of TEXT_FIELDS) copy(storage, `textAgent${field}`, `cleanup${field}`);
}

/** Some providers are only ever reached with the user's own key. Also runs when the user signs in. */
export function normalizeOwnKeyModes(storage: Storage): void {
	for (const [provider, mode] of [
		["cloudTranscriptionProvider", "cloudTranscriptionMode"],
		["textAgentProvider", "textAgentCloudMode"],
	] as const) {
		if (isAlwaysOwnKey(storage.getItem(provider))) storage.setItem(mode, "byok");
	}
}

/** Doses and dates were learned as words. The store has lost them, too, but takes this list at each start. */
const forgetLearnedNumbers = once("_learnedNumbersForgotten", (storage) => {
	const words = list<string>({ keeps: (word) => /[^-0-9.,:;/ %+()]/.test(word) });
	const stored = storage.getItem("customDictionary");
	if (stored !== null) storage.setItem("customDictionary", words.write(words.read(stored)));
});

/** Brings the shared storage into today's layout, before anything is read from it. The order matters. */
export function migrateSettings(storage: Storage): void {
	migrateMeetingFollowsSettings(storage);
	migratePreferredLanguageCode(storage);
	migrateProviderSettings(storage);
	migrateAgentInferenceMode(storage);
	migrateCustomPrompts(storage);
	migrateUnifiedLlmScope(storage);
	migrateLlmScopeKeys(storage);
	normalizeOwnKeyModes(storage);
	emptyHiddenRoles(storage);
	forgetLearnedNumbers(storage);
}
