/*
 * Checks what fetchRealtimeToken hands out for each service and mode, and which requests it makes
 * on the way. The global fetch is replaced, so a row can compare both the tokens and the addresses
 * asked, each noted together with its authorization. Failures are compared by the fields of the
 * error, such as its code, and not by its message alone.
 */
import { afterEach, expect, test, vi } from "vitest";
import { fetchRealtimeToken, type StreamingProvider } from "./streamingCredentials.ts";

afterEach(() => vi.unstubAllGlobals());

const needs = (url = "https://cloud.test", key = "own key") => ({
	cloudSpeech: { getUrl: () => url, getAuthHeader: () => ({ Authorization: "Bearer session" }) },
	environmentManager: { getOpenAIKey: () => key, getAssemblyAIKey: () => key, getDeepgramKey: () => key },
});
/** Answers every request alike, and notes where it went. */
function answer(status: number, body: object) {
	const asked: string[] = [];
	// The headers are read with `get`, so this relies on fetch being called with a Headers object,
	// not with the plain record that the code under test builds.
	vi.stubGlobal("fetch", async (url: string, { headers }: { headers: Headers }) => {
		asked.push(`${url} ${headers.get("authorization")}`);
		// A new response for each request: a body can be read once, and two AssemblyAI streams ask
		// twice.
		return Response.json(body, { status });
	});
	return asked;
}
const [openai, assemblyai, deepgram]: StreamingProvider[] = [
	"openai-realtime",
	"assemblyai-realtime",
	"deepgram-realtime",
];
const cloud = (path: string) => `https://cloud.test/api/${path} Bearer session`;

// A user's own OpenAI or Deepgram key costs no request, while AssemblyAI's is exchanged for a
// token. Two OpenAI streams share one request to the cloud.
test.each([
	[openai, "byok", 2, {}, ["own key", "own key"], []],
	[deepgram, "byok", 1, {}, ["own key"], []],
	[
		assemblyai,
		"byok",
		1,
		{ token: "t" },
		["t"],
		["https://streaming.assemblyai.com/v3/token?expires_in_seconds=60 own key"],
	],
	[assemblyai, "orvasi", 2, { token: "t" }, ["t", "t"], [cloud("streaming-token"), cloud("streaming-token")]],
	[deepgram, "orvasi", 1, { token: "t" }, ["t"], [cloud("deepgram-streaming-token")]],
	[openai, "orvasi", 1, { clientSecret: "c" }, ["c"], [cloud("openai-realtime-token")]],
	[openai, "orvasi", 2, { clientSecrets: ["a", "b"] }, ["a", "b"], [cloud("openai-realtime-token")]],
] as const)("%s, %s, %i at once", async (provider, mode, streams, body, tokens, requests) => {
	const asked = answer(200, body);
	expect(await fetchRealtimeToken(provider!, { mode }, needs(), streams)).toEqual(tokens);
	expect(asked).toEqual(requests);
});

test.each([
	[
		"no key",
		needs("", " "),
		"byok",
		200,
		{},
		{ message: "No OpenAI API key configured. Add your key in Settings." },
	],
	["no cloud", needs(""), "orvasi", 200, {}, { code: "NO_API" }],
	["an expired session", needs(), "orvasi", 401, {}, { message: "Session expired", code: "AUTH_EXPIRED" }],
	["a refusal", needs(), "orvasi", 402, { error: "Not in your plan" }, { message: "Not in your plan" }],
	["a refusal without words", needs(), "orvasi", 500, {}, { message: "Token request failed: 500" }],
	["nothing in it", needs(), "orvasi", 200, {}, { message: "No client secret received" }],
] as const)("%s", async (_case, hub, mode, status, body, failure) => {
	// Where the key or the cloud is missing, the refusal comes before this answer is asked for.
	answer(status, body);
	await expect(fetchRealtimeToken(openai!, { mode }, hub)).rejects.toMatchObject(failure);
});

test("an unreachable cloud says why", async () => {
	// Node's fetch hides the reason of a network failure in `cause`, which is where the code has
	// to be found.
	vi.stubGlobal("fetch", async () => {
		throw new TypeError("fetch failed", {
			cause: Object.assign(new Error("no such name"), { code: "ENOTFOUND" }),
		});
	});
	await expect(fetchRealtimeToken(openai!, {}, needs())).rejects.toMatchObject({
		code: "NETWORK_ERROR",
		networkCode: "ENOTFOUND",
		messageKey: "streaming.errors.cloudUnreachable.dnsBlocked",
	});
});
