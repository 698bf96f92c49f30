/*
 * Checks two separate decisions about live recognition: which service gets the audio, and whether
 * a dictation is streamed at all. For the first, a bridge whose send methods return their
 * service's name shows where the audio would go, apart from the name that results carry. For the
 * second, each row changes a few settings of a working setup with the user's own key and states
 * the expected answer.
 */
import { expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import type { SttConfig } from "#types/speech.ts";
import { getStreamingProvider, getStreamingProviderName, shouldUseStreaming } from "./streamingProviders.ts";

vi.mock("#config/productFeatures.ts", async (load) => ({
	...(await load<object>()),
	CORVALEN_CLOUD_ROUTE_ENABLED: true,
}));

/**
 * Each method answers with a different name, so the return value of `send` reveals which entry was
 * picked.
 */
const members = {
	deepgramStreamingSend: () => "deepgram",
	assemblyAiStreamingSend: () => "assemblyai",
	dictationRealtimeSend: () => "openai-realtime",
};
const bridge = standInBridge(members as unknown as Partial<AppBridge>);

// The last two columns are the reported name and the actual receiver, which may differ. "toString"
// exists on every plain object by inheritance, so that row fails if the lookup accepts inherited
// keys; the audio must go to the default for notes, "deepgram". In the last row the realtime
// service gets the audio although "deepgram" is configured and reported.
test.each([
	["dictation by default", "dictation", undefined, "cloud", "openai-realtime", "openai-realtime"],
	["notes by default", "notes", undefined, "cloud", "deepgram", "deepgram"],
	["as configured", "notes", "assemblyai", "cloud", "assemblyai", "assemblyai"],
	["an unknown name", "notes", "toString", "cloud", "toString", "deepgram"],
	["a realtime model", "notes", "deepgram", "openai", "deepgram", "openai-realtime"],
] as const)("%s", (_case, context, streamingProvider, service, name, receiver) => {
	const choice = { context, streamingProvider, hearer: { service } };
	expect(getStreamingProviderName(choice)).toBe(name);
	expect(getStreamingProvider(bridge, choice).send?.(new Uint8Array())).toBe(receiver);
});

/**
 * This setup streams as it stands, as the first row shows with no changes. A row that expects
 * `false` therefore owes it to its own changes or its configuration.
 */
const ownKey = {
	useLocalWhisper: false,
	localTranscriptionProvider: "whisper" as const,
	cloudTranscriptionBaseUrl: "",
	transcriptionMode: "providers" as const,
	remoteTranscriptionUrl: "",
	cloudTranscriptionProvider: "openai",
	cloudTranscriptionModel: "gpt-4o-transcribe",
	cloudTranscriptionMode: "byok" as const,
	openaiApiKey: "sk",
	isSignedIn: false,
};
/**
 * The key "sk" stays in place when this is merged in, so the row with nobody signed in shows that
 * a key alone doesn't bring streaming in the account's mode.
 */
const account = { cloudTranscriptionMode: "orvasi" as const, isSignedIn: true };
const streams = { dictation: { mode: "streaming" } } as const;
// The key of a single space counts as none, because it is trimmed before the check.
test.each<[string, Partial<Parameters<typeof shouldUseStreaming>[0]>, SttConfig | null, boolean]>([
	["the user's own key", {}, null, true],
	["no key", { openaiApiKey: " " }, null, false],
	["an engine on this computer", { useLocalWhisper: true }, null, false],
	["the same as earlier versions have written it", { transcriptionMode: "local" }, null, false],
	["another provider with a model left over", { cloudTranscriptionProvider: "groq" }, null, false],
	[
		"a server of one's own",
		{ transcriptionMode: "self-hosted", remoteTranscriptionUrl: "http://nas" },
		null,
		false,
	],
	["a model that hears recordings only", { cloudTranscriptionModel: "whisper-1" }, streams, false],
	["a cloud that wants recordings", account, { dictation: { mode: "batch" } }, false],
	["the account's cloud", { ...account, cloudTranscriptionModel: "" }, streams, true],
	["the same with a model left over", { ...account, cloudTranscriptionProvider: "orvasi" }, streams, false],
	[
		"a provider that hears recordings, with the account's mode left over",
		{ ...account, cloudTranscriptionProvider: "groq", cloudTranscriptionModel: "whisper-large-v3" },
		streams,
		false,
	],
	["nobody signed in", { ...account, isSignedIn: false }, streams, false],
])("%s", (_case, settings, config, isStreamed) => {
	// The row's settings are spread last, so they replace those of the base.
	expect(shouldUseStreaming({ ...ownKey, ...settings }, config)).toBe(isStreamed);
});
