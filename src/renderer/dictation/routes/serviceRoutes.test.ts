// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import { AudioManager } from "#renderer/dictation/capture/audioManager.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import { getSettings, useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { DictationFailure } from "./dictationResult.ts";
import { readTranscriptionStream } from "./transcriptionStream.ts";

vi.mock("#config/productFeatures.ts", async (load) => ({
	...(await load<object>()),
	CORVALEN_CLOUD_ROUTE_ENABLED: true,
}));

const initial = useSettingsStore.getState();
afterEach(() => {
	useSettingsStore.setState(initial, true);
	vi.unstubAllGlobals();
});

const recording = new Blob(["speech"], { type: "audio/webm" });
function listen(settings: Partial<SettingsValues>, replies: Partial<AppBridge> = {}) {
	useSettingsStore.setState({ useLocalWhisper: false, useCleanupModel: false, ...settings });
	const asked = vi.fn<(url: string, init: { headers: object; body: Uint8Array }) => void>();
	let reply = new Response('{"text":"Hello there."}');
	vi.stubGlobal("fetch", async (url: string, init: { headers: object; body: Uint8Array }) => {
		asked(url, init);
		return reply;
	});
	return {
		asked,
		answer: (...given: ConstructorParameters<typeof Response>) => void (reply = new Response(...given)),
		audio: new AudioManager(standInBridge(replies), getSettings),
	};
}
const failure = async (work: Promise<unknown>) => {
	const error = (await work.catch((error: unknown) => error)) as DictationFailure;
	expect(error).toBeInstanceOf(DictationFailure);
	return { message: error.message, ...error.details };
};
const groq: Partial<SettingsValues> = { cloudTranscriptionProvider: "groq", groqApiKey: "g" };

test("the page sends a recording with the provider's key, and its words come back", async () => {
	const { audio, asked } = listen({
		...groq,
		preferredLanguage: "en-GB",
		customDictionary: ["Acme Corp", "Zed"],
	});
	expect(await audio.processWithOpenAIAPI(recording)).toMatchObject({
		text: "Hello there.",
		source: "openai",
		model: "whisper-large-v3-turbo",
	});
	const [url, { headers, body }] = asked.mock.calls[0]!;
	expect(url).toBe("https://api.groq.com/openai/v1/audio/transcriptions");
	expect(headers).toMatchObject({ Authorization: "Bearer g" });
	const names = new TextDecoder().decode(body).matchAll(/ name="(\w+)"/g);
	expect([...names].map(([, name]) => name)).toEqual(["file", "model", "language", "prompt"]);
});

test.each<[string, Partial<SettingsValues>, object]>([
	["no key", { ...groq, groqApiKey: "" }, { code: "API_KEY_MISSING" }],
	[
		"no address",
		{ cloudTranscriptionProvider: "custom" },
		{ advice: "No server address is set for this model." },
	],
	[
		"an address in the clear",
		{ cloudTranscriptionProvider: "custom", cloudTranscriptionBaseUrl: "http://stt.test" },
		{ advice: "HTTPS required (HTTP allowed on the local network only)." },
	],
])("with %s nothing leaves", async (_case, settings, details) => {
	const { audio, asked } = listen(settings);
	expect(await failure(audio.processWithOpenAIAPI(recording))).toMatchObject(details);
	expect(asked).not.toHaveBeenCalled();
});

const WEBM = new Uint8Array([0x1a, 0x45, 0xdf, 0xa3]);
test.each([
	["long", new Blob([new Uint8Array(30 * 1024 * 1024)])],
	["of two microphones", new Blob([WEBM, WEBM])],
])("the main process sends what is %s, and says whether all of it was heard", async (_case, audible) => {
	const transcribeAudioFileByok = vi.fn<AppBridge["transcribeAudioFileByok"]>(async () => ({
		success: true,
		text: "one [audio not transcribed] three",
		incomplete: true,
	}));
	const { audio, asked } = listen({ ...groq, customDictionary: ["Zed"] }, { transcribeAudioFileByok });
	expect(await audio.processWithOpenAIAPI(audible)).toMatchObject({
		text: "one [audio not transcribed] three",
		lossReason: "Parts of the recording could not be recognised.",
	});
	const [sent, settings, prompt] = transcribeAudioFileByok.mock.calls[0]!;
	expect([sent.length, settings.cloudTranscriptionProvider, prompt]).toEqual([audible.size, "groq", "Zed"]);
	expect(asked).not.toHaveBeenCalled();
});

test.each([
	[401, "INVALID_KEY"],
	[429, "RATE_LIMITED"],
	[502, "SERVER_ERROR"],
	[404, undefined],
])("a provider's %i is told as %s", async (status, code) => {
	const { audio, answer } = listen(groq);
	answer("no", { status });
	const told = await failure(audio.processWithOpenAIAPI(recording));
	expect(told).toMatchObject({ message: `API Error: ${status} no`, code, status });
});

const BOTH_FAILED = "OpenAI API failed: API Error: 500 no. Local fallback also failed: No model.";
test.each([
	[
		{ success: true, text: "Heard here." },
		{ text: "Heard here.", source: "local-fallback" },
	],
	[
		{ success: true, text: "Half.", incomplete: true as const },
		{ lossReason: "Parts of the recording could not be recognised." },
	],
	[{ success: false, message: "No model." }, { message: BOTH_FAILED }],
])("where it may, the engine on this computer steps in and answers %j", async (reply, expected) => {
	const transcribeLocalWhisper = async () => reply;
	const { audio, answer } = listen({ ...groq, allowLocalFallback: true }, { transcribeLocalWhisper });
	answer("no", { status: 500 });
	const outcome = await audio.processWithOpenAIAPI(recording).catch((error: unknown) => error);
	expect(outcome).toMatchObject(expected);
});

const event = (fields: object) => `data: ${JSON.stringify(fields)}\n\n`;
const delta = (text: string) => event({ type: "transcript.text.delta", delta: text });
test.each([
	["pieces", delta("Hé") + delta("llo") + "data: [DONE]", { text: "Héllo" }],
	[
		"a final text",
		`event: x\n${delta("He")}${event({ type: "transcript.text.done", text: "Héllo." }).trim()}`,
		{ text: "Héllo." },
	],
	["noise and no end", `: hi\ndata: {"type"\ndata: 1\n${delta("é")}`, { text: "é", incomplete: true }],
])("a streamed answer with %s is whole wherever the line was cut", async (_case, stream, text) => {
	const bytes = new TextEncoder().encode(stream);
	for (let cut = 0; cut < bytes.length; cut++) {
		const body = new ReadableStream<Uint8Array<ArrayBuffer>>({
			start(controller) {
				for (const piece of [bytes.subarray(0, cut), bytes.subarray(cut)]) controller.enqueue(piece);
				controller.close();
			},
		});
		expect(await readTranscriptionStream({ body })).toEqual(text);
	}
});

test.each([
	["says why", `${event({ type: "error", error: { message: "Overloaded" } })}data: [DONE]`, "Overloaded"],
	["just ends", ": hi\n", "ended early"],
])("a stream that %s before its first word isn't taken for silence", async (_case, stream, reason) => {
	const { body } = new Response(stream);
	await expect(readTranscriptionStream({ body })).rejects.toThrow(reason);
});

const account: Partial<SettingsValues> = { cloudTranscriptionMode: "orvasi", isSignedIn: true };
const heard = { success: true, text: "hello there", clientTranscriptionId: "c", sttModel: "m" } as const;
test.each<[string, Awaited<ReturnType<AppBridge["cloudReason"]>>, string]>([
	["tidies up", { success: true, text: "Hello there." }, "Hello there."],
	["has no answer", { success: false, error: "x", code: "EMPTY_RESPONSE" }, "hello there"],
	["has forgotten the account", { success: false, error: "x", code: "AUTH_EXPIRED" }, "hello there"],
])("words are safe when the cloud that heard them %s", async (_case, tidied, text) => {
	const cloudTranscribe = vi.fn<AppBridge["cloudTranscribe"]>(async () => heard);
	const cloudReason = vi.fn<AppBridge["cloudReason"]>(async () => tidied);
	const cleanup = { useCleanupModel: true, textAgentMode: "providers", textAgentProvider: "orvasi" } as const;
	const { audio } = listen(
		{ ...account, ...cleanup, preferredLanguage: "en-GB" },
		{ cloudTranscribe, cloudReason },
	);
	expect(await audio.processWithCorvalenCloud(recording)).toMatchObject({
		text,
		rawText: "hello there",
		source: "orvasi",
		clientTranscriptionId: "c",
	});
	expect(cloudTranscribe.mock.calls[0]?.[1]).toEqual({ language: "en", sendLogs: "false" });
	expect(cloudReason.mock.calls[0]?.[1]).toMatchObject({
		language: "en-GB",
		sttModel: "m",
		audioSizeBytes: 6,
	});
});

test("an ended session says where to sign in again", async () => {
	const cloudTranscribe = async () =>
		({ success: false, error: "Session expired", code: "AUTH_EXPIRED" }) as const;
	const { audio } = listen(account, { cloudTranscribe });
	expect(await failure(audio.processWithCorvalenCloud(recording))).toMatchObject({
		code: "AUTH_EXPIRED",
		messageKey: "hooks.audioRecording.errorDescriptions.sessionExpired",
	});
});
