import { expect, onTestFinished, test, vi } from "vitest";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { assembleChunkedTranscript, type ChunkOutcome } from "./chunkedTranscript.ts";
import { resolveMaxOutputTokens } from "./openRouterSttBody.ts";
import { buildMultipartBody } from "./speechForm.ts";
import { liveModel, speechModel } from "./speechModel.ts";
import { readTranscription } from "./speechReply.ts";
import { speechTarget } from "./speechTarget.ts";
import { parseSttJsonResponse, recoverTruncatedSttJson } from "./sttJsonStatus.ts";
import { byService, type HearerSettings, whoHears } from "./whoHears.ts";

test.each([
	["groq", "gpt-4o-transcribe", "whisper-large-v3-turbo"],
	["openai", "whisper-1", "whisper-1"],
	["openai", "whisper-large-v3", "gpt-4o-mini-transcribe"],
	["openai", "gpt-transcribe", "gpt-transcribe"],
	["openai", "gpt-live-transcribe", "gpt-4o-mini-transcribe"],
	["custom", "", "whisper-1"],
	["custom", " my model ", "my model"],
	["openrouter", "gpt-4o-transcribe", "google/gemini-3.8-flash"],
	["mistral", "whisper-1", "voxtral-mini-latest"],
	["another", "gpt-4o-transcribe", "gpt-4o-mini-transcribe"],
])("%s with %j recognises by %s", (provider, chosen, model) => {
	expect(speechModel(provider, chosen, new Date("2027-02-25"))).toBe(model);
});
test("a model that its provider has switched off gives way to the next one", () => {
	const later = new Date("2027-02-26");
	for (const ended of ["gpt-4o-mini-transcribe", "whisper-1", ""])
		expect(speechModel("openai", ended, later)).toBe("gpt-transcribe");
	expect(speechModel("custom", "whisper-1", later)).toBe("whisper-1");
	expect(liveModel("gpt-transcribe")).toBe("gpt-live-transcribe");
	vi.setSystemTime(later);
	onTestFinished(() => void vi.useRealTimers());
	expect(whoHears({ cloudTranscriptionModel: "whisper-1" })).toEqual(byService("openai", "gpt-transcribe"));
	expect(byService("openai", "")).toMatchObject({ model: "" });
});

const own = (cloudTranscriptionBaseUrl: string): HearerSettings => ({
	cloudTranscriptionProvider: "custom",
	cloudTranscriptionBaseUrl,
});
const server = (remoteTranscriptionUrl: string, cloudTranscriptionProvider = "custom") => ({
	transcriptionMode: "self-hosted" as const,
	cloudTranscriptionProvider,
	remoteTranscriptionUrl,
});
const outcomeOf = <T>(work: () => T): T | string => {
	try {
		return work();
	} catch (error) {
		return errorMessage(error);
	}
};
const INSECURE = "The address of the transcription server must use HTTPS unless it is on the local network.";
const NO_ADDRESS = "No transcription endpoint configured.";
test.each<[string, HearerSettings, string]>([
	["OpenAI unless said otherwise", {}, "https://api.openai.com/v1/audio/transcriptions openai"],
	[
		"a whole address stays",
		own("https://stt.test/v1/audio/translations/"),
		"https://stt.test/v1/audio/translations custom",
	],
	[
		"a base in the own network",
		own("http://192.168.1.5/v1"),
		"http://192.168.1.5/v1/audio/transcriptions custom",
	],
	[
		"a provider's address with the key typed for it",
		own("https://api.groq.com/openai/v1"),
		"https://api.groq.com/openai/v1/audio/transcriptions custom",
	],
	["nothing in the clear to strangers", own("http://stt.test/v1"), INSECURE],
	["no address", own(" "), NO_ADDRESS],
	["an address that nobody has chosen", own("https://api.openai.com/v1"), NO_ADDRESS],
	[
		"a server of an earlier version, whatever provider is left",
		server("http://nas.local/v1", "openrouter"),
		"http://nas.local/v1/audio/transcriptions custom",
	],
	["nor does a missing one send it elsewhere", server("", "groq"), NO_ADDRESS],
	["no key", { cloudTranscriptionProvider: "groq" }, "groq API key not configured"],
	[
		"a provider whose models were only looked at",
		{ cloudTranscriptionProvider: "openai", cloudTranscriptionModel: "" },
		"No model is selected for openai",
	],
])("%s", (_case, settings, expected) => {
	const keys = (provider: string) => (provider === "groq" ? "your_groq_api_key_here" : provider);
	const find = () => {
		const { url, headers } = speechTarget(whoHears(settings), keys);
		return [url, headers.Authorization?.replace("Bearer ", "")].filter(Boolean).join(" ");
	};
	expect(outcomeOf(find)).toBe(expected);
});

test("a file's name can't add anything to the form", () => {
	const file = { bytes: new Uint8Array([1]), name: 'a"\r\nX: y.mp3', mime: "audio/mpeg" };
	const { body, boundary } = buildMultipartBody(file, [
		["language", undefined],
		["sendLogs", "false"],
	]);
	expect(boundary).toMatch(/^----Corvalen\d+$/);
	expect(new TextDecoder().decode(body).split("\r\n")).toEqual([
		`--${boundary}`,
		'Content-Disposition: form-data; name="file"; filename="a%22%0D%0AX: y.mp3"',
		"Content-Type: audio/mpeg",
		"",
		"\u0001",
		`--${boundary}`,
		'Content-Disposition: form-data; name="sendLogs"',
		"",
		"false",
		`--${boundary}--`,
		"",
	]);
});

const ok = (text: string): ChunkOutcome => ({ status: "ok", text });
const failed = { status: "failed" } as const;
const empty = { status: "empty" } as const;
test.each<[(ChunkOutcome | undefined)[], string, number]>([
	[[ok(" A\n"), failed, empty, failed, ok("B")], "A [gap] B", 1],
	[[undefined, ok("A"), empty, ok("B"), failed], "[gap] A B [gap]", 2],
	[[], "", 0],
])("pieces %j make %j", (outcomes, text, gaps) => {
	expect(assembleChunkedTranscript(outcomes, "[gap]")).toMatchObject({ text, gaps, complete: gaps === 0 });
});

test.each([
	['```json\n{"has_speech": true, "transcription": "Hi"}\n```', "Hi"],
	['Here: {"has_speech":false,"transcription":"Hi"}', "Hi (silence)"],
	['{"has_speech":true,"transcription":"He said \\"go', 'He said "go (cut)'],
	['```json {"transcription":"line\none\\u00', "line\none (cut)"],
	['{"has_speech":true,"transcription":"caf\\', "caf (cut)"],
	['{"transcription":"\\ud83d', " (silence) (cut)"],
	['{"has_speech":tr', undefined],
	["Hi", undefined],
])("a model's answer %j reads as %j", (answer, text) => {
	const read = parseSttJsonResponse(answer) ?? recoverTruncatedSttJson(answer);
	const notes = [read?.has_speech === false && " (silence)", read?.truncated && " (cut)"].filter(Boolean);
	expect(read ? read.transcription + notes.join("") : undefined).toBe(text);
});

test.each([
	[1, 2560],
	[10, 2604],
	[null, 5904],
	[600, 18_048],
])("%s seconds of speech may cost %i tokens", (seconds, tokens) => {
	expect(resolveMaxOutputTokens(seconds)).toBe(tokens);
});

const service = { label: "OpenAI", model: "gpt-4o-transcribe" };
test("a service that ends its lines within sentences is read as one text", () => {
	const text = " we need to buy new chairs\n for the office\n";
	const reply = { status: 200, text: JSON.stringify({ text }) };
	expect(readTranscription(reply, service)).toEqual({
		text: "we need to buy new chairs for the office",
	});
});

const event = (fields: object) => `data: ${JSON.stringify(fields)}\n\n`;
const delta = (text: string) => event({ type: "transcript.text.delta", delta: text });
const done = event({ type: "transcript.text.done", text: "Hello." });
const cutOff = event({ type: "transcript.text.done", text: "Hello", usage: { output_tokens: 2000 } });
test.each([
	["pieces", `${delta("Hel")}${delta("lo")}data: [DONE]`, { text: "Hello" }],
	["a final text", `event: x\n${delta("Hel")}${done.trim()}`, { text: "Hello." }],
	["all that the model may say", cutOff, { text: "Hello", incomplete: true }],
	["noise and no end", `: hi\ndata: {"type"\ndata: 1\n${delta("Hel")}`, { text: "Hel", incomplete: true }],
	["a reason", `${event({ type: "error", error: { message: "Overloaded" } })}data: [DONE]`, "Overloaded"],
	["nothing, which isn't silence", ": hi\n", "The response stream ended early"],
])("an answer that is written down as it comes has %s", (_case, text, expected) => {
	const read = () =>
		readTranscription({ status: 200, text, type: "text/event-stream; charset=utf-8" }, service);
	expect(outcomeOf(read)).toEqual(expected);
});
