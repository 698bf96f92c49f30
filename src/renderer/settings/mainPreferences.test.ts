// @vitest-environment happy-dom
import { beforeEach, expect, test } from "vitest";
import { openTestWindow } from "#testing/openTestWindow.ts";

// Stored settings would otherwise carry over from one case into the next.
beforeEach(() => localStorage.clear());

/**
 * The module under test is imported after the window is open and its store filled, and comes back
 * together with the settings to feed it.
 */
const open = async (values: object) => {
	const window = await openTestWindow();
	window.useSettingsStore.setState(values);
	return { settings: window.getSettings(), ...(await import("./mainPreferences.ts")) };
};

// The first case sets no mode and expects the local reader with its model; the second names a
// provider and expects that one.
test.each([
	["here", { textAgentModel: "m" }, { cleanupProvider: "local", cleanupModel: "m" }],
	["elsewhere", { textAgentMode: "providers", textAgentProvider: "groq" }, { cleanupProvider: "groq" }],
])("engines to keep warm when text is read %s", async (_case, values, expected) => {
	const { settings, startupPreferences } = await open({ localTranscriptionProvider: "nvidia", ...values });
	expect(startupPreferences(settings)).toMatchObject({
		useLocalWhisper: true,
		localTranscriptionProvider: "nvidia",
		...expected,
	});
});

test("what brews without a window are made with holds no key", async () => {
	const { settings, noteFormattingPreferences } = await open({
		textAgentMode: "providers",
		textAgentProvider: "anthropic",
		textAgentCustomApiKey: "sk-1",
		cleanupProvider: "groq",
	});
	const preferences = noteFormattingPreferences(settings);
	// Searching the whole text finds the key under whatever name or depth it might sit.
	expect(JSON.stringify(preferences)).not.toContain("sk-1");
	// The provider follows the text agent, not the cleanup provider, which is set to another one
	// here. The count isn't set by the test.
	expect(preferences).toMatchObject({
		provider: "anthropic",
		mode: "providers",
		brewContextPriorBrewCount: 2,
	});
});
