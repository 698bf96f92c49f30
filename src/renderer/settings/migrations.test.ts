// @vitest-environment happy-dom
import { beforeEach, expect, test } from "vitest";
import { storedTexts } from "#testing/openTestWindow.ts";
import { migrateSettings } from "./migrations.ts";

// Each case needs an empty storage: a marker left by the case before would make `once` skip its
// step, and the case would test nothing.
beforeEach(() => localStorage.clear());

/**
 * Fills the storage, migrates it twice and returns what the first run left. The values go in as
 * raw text, so a case that stands for stored JSON has to spell out its quotes, as in '"Be brief"'.
 */
const migrated = (stored: Record<string, string>) => {
	for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value);
	migrateSettings(localStorage);
	const first = storedTexts();
	// Most steps stop at their marker the second time. The language code and
	// `normalizeOwnKeyModes` have none and run again, so their result must not match their own
	// condition in a harmful way: "zh" becomes "zh-CN", which is left alone, and "byok" is written
	// over "byok".
	migrateSettings(localStorage);
	expect(storedTexts()).toEqual(first); // every window runs them
	return first;
};
/**
 * The pair for which `migrateProviderSettings` chooses "self-hosted"; the cases add only the
 * address.
 */
const ownCloud = { cloudTranscriptionMode: "byok", cloudTranscriptionProvider: "custom" };

test("a fresh installation gets its markers", () => {
	// The whole storage is compared, so a step that leaves one key more fails here. Two modes are
	// written on the way and are gone at the end: `reasoningMode` and `agentInferenceMode` become
	// "providers", are renamed to `cleanupMode` and `chatAgentMode`, and `emptyHiddenRoles`
	// removes both, as there is no `textAgentMode` to follow.
	expect(migrated({})).toEqual({
		meetingFollowsTranscription: "false",
		meetingFollowsReasoning: "false",
		_providerSettingsMigrated: "1",
		_agentModeMigrated: "1",
		_promptsMigrated: "1",
		_unifiedLLMScopeMigrated: "1",
		_llmScopeKeysMigrated: "1",
		_hiddenRolesEmptied: "1",
		_learnedNumbersForgotten: "1",
		transcriptionMode: "local",
	});
});

// Each row has a name, what is stored, and what must be there afterwards; `undefined` means that
// the key must be gone. Most rows pass through several steps: "mistral" with "byok" gives
// `reasoningMode` "local", which is renamed to `cleanupMode` and then copied to `textAgentMode`,
// because no provider was set for everything.
test.each<[string, Record<string, string>, Record<string, string | undefined>]>([
	["the old code of Chinese", { preferredLanguage: "zh" }, { preferredLanguage: "zh-CN" }],
	[
		"doses and dates that were learned as words",
		{ customDictionary: '["Corvalen","1.5","B12","12.03.1965","斎藤"]' },
		{ customDictionary: '["Corvalen","B12","斎藤"]' },
	],
	[
		"an own server for dictation",
		{ ...ownCloud, cloudTranscriptionBaseUrl: "http://nas/v1" },
		{
			transcriptionMode: "self-hosted",
			remoteTranscriptionType: "openai-compatible",
			remoteTranscriptionUrl: undefined, // there it would be asked without its key
			meetingCloudTranscriptionBaseUrl: undefined,
		},
	],
	[
		"an own server at the usual address",
		{ ...ownCloud, cloudTranscriptionBaseUrl: "https://api.openai.com/v1" },
		{ transcriptionMode: "self-hosted", remoteTranscriptionUrl: undefined },
	],
	[
		"a local model named by its family",
		{ cloudReasoningMode: "byok", reasoningProvider: "mistral", reasoningModel: "m" },
		{ textAgentMode: "local", textAgentProvider: "mistral", textAgentModel: "m", reasoningModel: undefined },
	],
	[
		"one prompt for two tasks, one of which has its own by now",
		{ customUnifiedPrompt: '"Be brief"', "customPrompt.cleanup": "Mine", agentSystemPrompt: "Chat" },
		{
			"customPrompt.cleanup": "Mine",
			"customPrompt.dictationAgent": "Be brief",
			"customPrompt.chatAgent": "Chat",
			customUnifiedPrompt: undefined,
		},
	],
	[
		"the server of one task, without the key of another one's",
		{
			cleanupCloudBaseUrl: "http://a/v1",
			chatAgentCloudBaseUrl: "http://b/v1",
			chatAgentCustomApiKey: "b's",
		},
		{ textAgentCloudBaseUrl: "http://a/v1", textAgentCustomApiKey: undefined },
	],
	[
		"a server with its key",
		{ chatAgentRemoteUrl: "http://b/v1", chatAgentCustomApiKey: "b's" },
		{ textAgentRemoteUrl: "http://b/v1", textAgentCustomApiKey: "b's" },
	],
	["a prompt that can't be read", { customUnifiedPrompt: "{" }, { customUnifiedPrompt: undefined }],
	[
		"both names of one setting",
		{ reasoningModel: "old", cleanupModel: "new" },
		{ cleanupModel: "new", reasoningModel: undefined },
	],
	[
		"a provider that always takes the user's key",
		{
			textAgentProvider: "groq",
			textAgentCloudMode: "orvasi",
			textAgentModel: "m",
			cleanupProvider: "openai",
		},
		{ textAgentCloudMode: "byok", cleanupModel: "m", cleanupProvider: "groq" },
	],
	[
		"engines of their own, which no screen shows",
		{
			textAgentProvider: "local",
			cleanupProvider: "openai",
			noteFormattingProvider: "openai",
			meetingUseLocalWhisper: "false",
		},
		{ cleanupProvider: "local", noteFormattingProvider: undefined, meetingUseLocalWhisper: undefined },
	],
])("%s", (_case, stored, expected) => {
	const after = migrated(stored);
	// Only the keys that a row names are compared, so markers and side results need no mention.
	// The key stands beside its value to show in a failure which one was wrong.
	for (const [key, value] of Object.entries(expected)) expect([key, after[key]]).toEqual([key, value]);
});
