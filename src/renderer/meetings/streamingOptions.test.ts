// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { useNoteRecordingProvidersStore } from "#renderer/settings/noteRecordingProviders.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import type { NoteRecordingProvider } from "#types/speech.ts";
import {
	getStreamedTranscriptionOptions,
	resolveMeetingStreamingOptions,
	shouldUseBatchMode,
} from "./streamingOptions.ts";

const local = { meetingUseLocalWhisper: true, preferredLanguage: "de-AT" } as const;
const openAi = { provider: "openai-realtime", model: "gpt-4o-mini-transcribe" };
const deepgram: NoteRecordingProvider = {
	id: "deepgram",
	name: "Deepgram",
	models: [
		{ id: "old", name: "Old" },
		{ id: "new", name: "New", default: true },
	],
};

test.each<[string, Partial<SettingsValues>, NoteRecordingProvider[] | null, object]>([
	[
		"an engine here",
		local,
		null,
		{ provider: "local", localProvider: "whisper", localModel: "base", language: "de" },
	],
	[
		"another engine here",
		{ ...local, meetingLocalTranscriptionProvider: "nvidia", parakeetModel: "" },
		null,
		{ provider: "local", localProvider: "nvidia", localModel: "parakeet-tdt-0.6b-v3", language: "de" },
	],
	[
		"an own key, also when it is missing",
		{ isSignedIn: true, openaiApiKey: "" },
		null,
		{ ...openAi, mode: "byok" },
	],
	["the account", { meetingCloudTranscriptionMode: "orvasi" }, null, { ...openAi, mode: "orvasi" }],
	[
		"the cloud's first service",
		{},
		[deepgram],
		{ provider: "deepgram-realtime", model: "new", mode: "byok" },
	],
	[
		"a chosen model",
		{ meetingCloudTranscriptionModel: "old" },
		[deepgram],
		{ provider: "deepgram-realtime", model: "old", mode: "byok" },
	],
])("a running recording is heard by %s", (_case, changes, providers, expected) => {
	useNoteRecordingProvidersStore.setState({ providers });
	const settings = { ...getSettings(), useLocalWhisper: false, whisperModel: "", ...changes };
	expect(resolveMeetingStreamingOptions(settings)).toEqual(expected);
});

test("words come at the end where the settings say so, and from servers that hear nothing while one speaks", () => {
	const settings = { ...getSettings(), meetingBatchTranscriptionEnabled: false };
	expect((["note", "meeting"] as const).map((kind) => shouldUseBatchMode(settings, kind))).toEqual([
		true,
		false,
	]);
	const server = { transcriptionMode: "self-hosted", remoteTranscriptionUrl: "http://192.168.1.2" } as const;
	expect(shouldUseBatchMode({ ...settings, ...server }, "meeting")).toBe(true);
});

test("what an engine here has missed doesn't go to a cloud", () => {
	const settings = { ...getSettings(), ...local, useLocalWhisper: false };
	const options = getStreamedTranscriptionOptions(settings, resolveMeetingStreamingOptions(settings));
	expect(options).toMatchObject({ provider: "local", localProvider: "whisper" });
	expect(options.mode).toBeUndefined();
});
