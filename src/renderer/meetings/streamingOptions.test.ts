// @vitest-environment happy-dom
import { expect, test } from "vitest";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import { resolveMeetingStreamingOptions, shouldUseBatchMode } from "./streamingOptions.ts";

/**
 * The base for both tables. A case spreads it first and its own fields after, so a later field
 * replaces the one here.
 */
const openAi = {
	useLocalWhisper: false,
	transcriptionMode: "providers",
	cloudTranscriptionProvider: "openai",
	openaiApiKey: "sk",
} as const;

// Regional tags are cut to the language: de-AT comes back as de. A local answer carries no mode,
// because the function returns before it looks for a live model.
test.each<[string, Partial<SettingsValues>, object]>([
	[
		"the engine here",
		{ preferredLanguage: "de-AT" },
		{ provider: "local", localProvider: "whisper", localModel: "base", language: "de" },
	],
	[
		"the provider of dictations",
		{ ...openAi, preferredLanguage: "pl" },
		{ provider: "openai-realtime", model: "gpt-4o-mini-transcribe", mode: "byok", language: "pl" },
	],
])("a running recording is heard by %s", (_case, changes, expected) => {
	expect(resolveMeetingStreamingOptions({ ...getSettings(), ...changes })).toEqual(expected);
});

test.each<[string, Partial<SettingsValues>, boolean]>([
	["an engine here", {}, false],
	["a provider that hears live", openAi, false],
	["the same without its key", { ...openAi, openaiApiKey: "" }, true],
	[
		"another provider, beside an old key for the first",
		{ ...openAi, cloudTranscriptionProvider: "groq" },
		true,
	],
	[
		"a server of one's own",
		{ ...openAi, cloudTranscriptionProvider: "custom", cloudTranscriptionBaseUrl: "http://nas.local" },
		true,
	],
])("words come at the end with %s: %s", (_case, changes, isBatch) => {
	// With the meeting switch off, true for a meeting can only come from the first check, a key of
	// one's own with nobody to hear it live.
	const settings = { ...getSettings(), meetingBatchTranscriptionEnabled: false, ...changes };
	expect(shouldUseBatchMode(settings, "meeting")).toBe(isBatch);
	// In the rows where the meeting is false, only the note's own switch can make this true.
	expect(shouldUseBatchMode(settings, "note")).toBe(true); // as its own setting wants it
});
