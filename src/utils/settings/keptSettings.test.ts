/*
 * Checks which source decides who hears the user when settings are read back: the stored ones, the
 * configuration or the initial values.
 */
import { expect, test } from "vitest";
import { onThisComputer, whoHears } from "#utils/speech/whoHears.ts";
import { KEPT_SETTINGS, readKeptSettings } from "./keptSettings.ts";

const env = { LOCAL_TRANSCRIPTION_PROVIDER: "nvidia", PARAKEET_MODEL: "tdt" };
// Stored values win name by name: `noteFilesEnabled` alone says nothing of the engine, so that
// still comes from `env`.
test.each([
	["nobody", null, {}, onThisComputer("whisper", "base")],
	[
		"blank values",
		null,
		{ LOCAL_TRANSCRIPTION_PROVIDER: "", LOCAL_WHISPER_MODEL: "" },
		onThisComputer("whisper", "base"),
	],
	["an early version, in the configuration", null, env, onThisComputer("nvidia", "tdt")],
	["one that kept other settings only", { noteFilesEnabled: true }, env, onThisComputer("nvidia", "tdt")],
	["a window", KEPT_SETTINGS, env, onThisComputer("whisper", "base")],
])("who hears as long as no window is open was said by %s", (_case, stored, configuration, hearer) => {
	expect(whoHears(readKeptSettings(stored, configuration))).toEqual(hearer);
});
