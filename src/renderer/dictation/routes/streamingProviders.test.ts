import { expect, test } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import { getStreamingProvider, getStreamingProviderName } from "./streamingProviders.ts";

const members = {
	deepgramStreamingSend: () => "deepgram",
	assemblyAiStreamingSend: () => "assemblyai",
	dictationRealtimeSend: () => "openai-realtime",
};
const bridge = standInBridge(members as unknown as Partial<AppBridge>);

test.each([
	["dictation by default", "dictation", undefined, "", "openai-realtime", "openai-realtime"],
	["notes by default", "notes", undefined, "", "deepgram", "deepgram"],
	["as configured", "notes", "assemblyai", "", "assemblyai", "assemblyai"],
	["an unknown name", "notes", "toString", "", "toString", "deepgram"],
	["a realtime model", "notes", "deepgram", "gpt-4o-transcribe", "deepgram", "openai-realtime"],
] as const)("%s", (_case, context, streamingProvider, cloudTranscriptionModel, name, receiver) => {
	const choice = { context, streamingProvider, cloudTranscriptionModel };
	expect(getStreamingProviderName(choice)).toBe(name);
	expect(getStreamingProvider(bridge, choice).send?.(new Uint8Array())).toBe(receiver);
});
