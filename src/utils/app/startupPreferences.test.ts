/*
 * Checks the plan made from the startup preferences: which variables to set, which to clear, and
 * which engines to stop and why. Each case lays its changes over one local setup and compares the
 * whole plan.
 */
import { expect, test } from "vitest";
import type { StartupPreferences } from "#types/settings.ts";
import { planStartup } from "./startupPreferences.ts";

/**
 * With `cleanupProvider` empty, a plan leaves the cleanup variables alone, as the first case
 * shows.
 */
const local: StartupPreferences = {
	useLocalWhisper: true,
	localTranscriptionProvider: "whisper",
	model: "base",
	cleanupProvider: "",
	dictationAgentProvider: "",
};
/**
 * The order matters here and in the next list, because `toEqual` compares arrays place by place.
 */
const speechNames = ["LOCAL_TRANSCRIPTION_PROVIDER", "PARAKEET_MODEL", "LOCAL_WHISPER_MODEL"];
const cleanupNames = [
	"CLEANUP_PROVIDER",
	"LOCAL_CLEANUP_MODEL",
	"REASONING_PROVIDER",
	"LOCAL_REASONING_MODEL",
];

// An engine is stopped only when nothing chosen needs it: `llama` stays while the dictation agent
// is local, though cleanup has gone to the cloud. An empty speech model clears the speech names
// but stops no speech engine.
test.each<[string, Partial<StartupPreferences>, object]>([
	[
		"local whisper",
		{},
		{
			set: { LOCAL_TRANSCRIPTION_PROVIDER: "whisper", LOCAL_WHISPER_MODEL: "base" },
			clear: ["PARAKEET_MODEL"],
			stop: [["parakeet", "provider switch"]],
		},
	],
	[
		"Parakeet",
		{ localTranscriptionProvider: "nvidia", model: "tdt" },
		{
			set: { LOCAL_TRANSCRIPTION_PROVIDER: "nvidia", PARAKEET_MODEL: "tdt" },
			clear: ["LOCAL_WHISPER_MODEL"],
			stop: [["whisper", "provider switch"]],
		},
	],
	[
		"no speech model, no cleanup model",
		{ model: "", cleanupProvider: "local" },
		{ set: {}, clear: speechNames, stop: [] },
	],
	[
		"the cloud, but a local agent",
		{
			useLocalWhisper: false,
			cleanupProvider: "openai",
			dictationAgentProvider: "local",
			dictationAgentModel: "m",
		},
		{
			set: { DICTATION_AGENT_PROVIDER: "local", LOCAL_DICTATION_AGENT_MODEL: "m" },
			clear: [...speechNames, ...cleanupNames],
			stop: [
				["whisper", "cloud switch"],
				["parakeet", "cloud switch"],
			],
		},
	],
	[
		"the cloud for language models",
		{ model: "", cleanupProvider: "openai", dictationAgentProvider: "openai" },
		{
			set: {},
			clear: [...speechNames, ...cleanupNames, "DICTATION_AGENT_PROVIDER", "LOCAL_DICTATION_AGENT_MODEL"],
			stop: [["llama", "provider switch"]],
		},
	],
	[
		"local cleanup",
		{ model: "", cleanupProvider: "local", cleanupModel: "m" },
		{
			set: { CLEANUP_PROVIDER: "local", LOCAL_CLEANUP_MODEL: "m" },
			clear: [...speechNames, "REASONING_PROVIDER", "LOCAL_REASONING_MODEL"],
			stop: [],
		},
	],
])("%s", (_case, change, expected) => {
	// Later fields win, so `model: ""` replaces `base`.
	expect(planStartup({ ...local, ...change })).toEqual(expected);
});
