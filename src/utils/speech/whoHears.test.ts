/*
 * Checks both directions between stored settings and the hearer they name: whoHears reads one out
 * of the settings, and settingsOf writes settings that must lead back to the same one. Each case
 * lays its changes over a complete local setup.
 */
import { expect, test } from "vitest";
import {
	byService,
	type HearerSettings,
	onThisComputer,
	type SpeechHearer,
	settingsOf,
	whoHears,
} from "./whoHears.ts";

const local: HearerSettings = {
	useLocalWhisper: true,
	localTranscriptionProvider: "whisper",
	whisperModel: "base",
	parakeetModel: "tdt",
	cloudTranscriptionProvider: "openai",
	cloudTranscriptionModel: "m",
	cloudTranscriptionMode: "orvasi",
};
const away = { useLocalWhisper: false };
const nas = { transcriptionMode: "self-hosted", remoteTranscriptionUrl: " http://nas.local " } as const;
// The third row still has the account's mode stored, yet expects the named provider, so it depends
// on the cloud route's flag. In the last row an explicit undefined overwrites "m".
test.each<[string, HearerSettings, SpeechHearer]>([
	["on this machine", {}, onThisComputer("whisper", "base")],
	["by the other engine", { localTranscriptionProvider: "nvidia" }, onThisComputer("nvidia", "tdt")],
	["by no cloud that can't be chosen", away, byService("openai", "m")],
	[
		"here, as the mode alone says",
		{ ...away, transcriptionMode: "local" },
		onThisComputer("whisper", "base"),
	],
	["with the own key", { ...away, cloudTranscriptionMode: "byok" }, byService("openai", "m")],
	["by a key-only provider", { ...away, cloudTranscriptionProvider: "groq" }, byService("groq", "m")],
	["by a server of one's own", { ...away, ...nas }, byService("custom", "m", "http://nas.local")],
	[
		"by its usual model where none was stored",
		{ ...away, cloudTranscriptionProvider: "groq", cloudTranscriptionModel: undefined },
		byService("groq", "whisper-large-v3-turbo"),
	],
])("recognised %s", (_case, change, hearer) => {
	expect(whoHears({ ...local, ...change })).toEqual(hearer);
});

test.each([
	onThisComputer("whisper", "small"),
	onThisComputer("nvidia", "tdt"),
	byService("groq", "whisper-large-v3"),
	byService("custom", "", "http://nas.local"),
])("whoever the settings are made to name is who hears: %j", (hearer) => {
	// Leftovers of a self-hosted server lie beneath the new settings; unless settingsOf cleared
	// the old address, that server would still win over groq.
	const before = { ...away, ...nas }; // of an earlier version
	expect(whoHears({ ...local, ...before, ...settingsOf(hearer) })).toEqual(hearer);
});
