// @vitest-environment happy-dom
import { beforeEach, expect, test } from "vitest";
import { openTestWindow, storedTexts } from "#testing/openTestWindow.ts";
import type { SettingsValues } from "./settingsState.ts";

// Written settings end up in `localStorage`, which outlives a test; without this, one test's rows
// could be read by the next.
beforeEach(() => localStorage.clear());

/**
 * The values go straight into the store with `setState`, so no setter runs for them and no row is
 * written. The modules under test are imported only once the window is open.
 */
const open = async (values: Partial<SettingsValues> = {}) => {
	const window = await openTestWindow();
	window.useSettingsStore.setState(values);
	return { ...window, ...(await import("./roles.ts")), ...(await import("./selectors.ts")) };
};

test("a role takes what it leaves empty from the shared model, but not its mode and key", async () => {
	const { getSettings, selectResolvedLLMConfig } = await open({
		textAgentProvider: "groq",
		textAgentModel: "root",
		textAgentCloudMode: "byok",
		textAgentCustomApiKey: "secret",
		cleanupCloudMode: "",
	});
	const { cleanupCloudBaseUrl } = getSettings();
	// The cleanup role has a provider of its own, "openai", so "groq" isn't taken. Its model and
	// its cloud mode are empty and come from the shared role as "root" and "byok". The shared key
	// "secret" must not come along: `customApiKey` stays undefined.
	expect(selectResolvedLLMConfig(getSettings(), "dictationCleanup")).toEqual({
		scope: "dictationCleanup",
		mode: "providers",
		provider: "openai",
		model: "root",
		cloudMode: "byok",
		cloudBaseUrl: cleanupCloudBaseUrl,
		remoteUrl: undefined,
		customApiKey: undefined,
		disableThinking: true,
	});
});

test("a role is written in one change, its key only in memory", async () => {
	const { setResolvedLLMConfig, getSettings } = await open();
	// Mode and flag are written to storage and then set together; the key takes the way of its own
	// setter, which is why the storage is checked for it separately below.
	setResolvedLLMConfig("chatIntelligence", { mode: "local", disableThinking: false, customApiKey: "sk-1" });
	expect(getSettings()).toMatchObject({
		chatAgentMode: "local",
		chatAgentDisableThinking: false,
		chatAgentCustomApiKey: "sk-1",
	});
	// Rows are texts, so the flag false is stored as "false".
	expect(storedTexts()).toMatchObject({ chatAgentMode: "local", chatAgentDisableThinking: "false" });
	expect(localStorage.getItem("chatAgentCustomApiKey")).toBeNull();
});

/**
 * Meets each condition for cleanup in the cloud; every row below except the first breaks just one
 * of them. The spaces around the model show that it is trimmed: " own " becomes "own", while in
 * the cloud the effective model is empty.
 */
const served = {
	isSignedIn: true,
	cleanupProvider: "openai",
	cleanupCloudMode: "orvasi",
	cleanupModel: " own ",
};
test.each<[string, Partial<SettingsValues>, boolean, string]>([
	["signed in", {}, true, ""],
	["signed out", { isSignedIn: false }, false, "own"],
	["own key", { cleanupCloudMode: "byok" }, false, "own"],
	["a provider that takes only own keys", { cleanupProvider: "groq" }, false, "own"],
	["another mode", { cleanupMode: "self-hosted" }, false, "own"],
])("cleanup in the maker's cloud: %s", async (_case, change, expected, model) => {
	const { isCloudCleanupMode, getEffectiveCleanupModel } = await open({ ...served, ...change });
	expect([isCloudCleanupMode(), getEffectiveCleanupModel()]).toEqual([expected, model]);
});

// In the first row the shared "local" and "m" win over cleanup's own "openai". In the second no
// model is expected for either role, as `toEqual` treats a missing field and an undefined one
// alike.
test.each<[string, Partial<SettingsValues>, object]>([
	[
		"the shared model wins",
		{ textAgentProvider: "local", textAgentModel: "m", cleanupProvider: "openai" },
		{
			cleanupProvider: "local",
			cleanupModel: "m",
			dictationAgentProvider: "local",
			dictationAgentModel: "m",
		},
	],
	[
		"a cloud needs no model here",
		{ textAgentProvider: "" },
		{ cleanupProvider: "openai", dictationAgentProvider: "" },
	],
])("engines to keep warm: %s", async (_case, values, expected) => {
	const { getSettings } = await open({ localTranscriptionProvider: "nvidia", parakeetModel: "", ...values });
	const { startupPreferences } = await import("./mainPreferences.ts");
	const own = { useLocalWhisper: true, localTranscriptionProvider: "nvidia" };
	expect(startupPreferences(getSettings())).toEqual({ ...own, ...expected });
});

test("what brews without a window are made with holds no key, but says whose it is", async () => {
	const { getSettings } = await open({ cleanupCustomApiKey: "sk-1", textAgentProvider: "anthropic" });
	const { noteFormattingPreferences } = await import("./mainPreferences.ts");
	const preferences = noteFormattingPreferences(getSettings());
	// The same settings with an address of the role's own. `serverScope` names the role whose
	// server is used, so it moves from the shared "textAgent" to "noteFormatting".
	const own = { ...getSettings(), noteFormattingCloudBaseUrl: "https://a.test" };
	const scopes = [preferences, noteFormattingPreferences(own)].map(({ serverScope }) => serverScope);
	expect(scopes).toEqual(["textAgent", "noteFormatting"]);
	// Searches the whole serialised record, so a key would be found under whatever name it was
	// passed on.
	expect(JSON.stringify(preferences)).not.toContain("sk-1");
	expect(preferences).toMatchObject({
		provider: "anthropic",
		mode: "providers",
		bedrockRegion: "us-east-1",
		brewContextPriorBrewCount: 2,
	});
});
