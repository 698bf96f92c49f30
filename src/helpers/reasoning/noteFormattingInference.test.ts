import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { proxyFetch } from "#shell/messages/proxyFetch.ts";
import { type ModelSays, startModels } from "#testing/standInModels.ts";
import type { NoteFormattingPreferences } from "#types/settings.ts";
import { type InferenceNeeds, processNoteFormatting } from "./noteFormattingInference.ts";

let says: (path: string, count: number) => ModelSays;
let models: Awaited<ReturnType<typeof startModels>>;
beforeAll(async () => {
	// Reads `says` anew at each request, so a test can replace it after the server has started.
	// The request is already recorded by then: the first question has count 1.
	models = await startModels(({ path }) => says(path, models.asked.length));
	vi.stubEnv("CORVALEN_API_URL", "https://cloud.test");
});
afterAll(() => {
	models.end();
	vi.unstubAllEnvs();
});
beforeEach(() => {
	// Empties the array in place, because the server goes on writing to this same one.
	models.asked.length = 0;
	says = () => "Notes";
});

/** Each key says whose it is. */
const environmentManager = new Proxy({} as InferenceNeeds["environmentManager"], {
	// A getter set on the target wins; the key test below relies on that. Otherwise one is made up
	// from the name: `getGroqKey` returns "sk-GroqKey". Enterprise settings and names that end in
	// "Server" return an empty string, as if nothing had been configured.
	get: (own, name) =>
		Reflect.get(own, name) ??
		(() => (/^get(Bedrock|Azure|Vertex|.*Server$)/.test(String(name)) ? "" : `sk-${String(name).slice(3)}`)),
});
/**
 * The local model echoes its name, except "mute", which returns nothing and so brings about the
 * error for an empty response.
 */
const ask = (preferences: NoteFormattingPreferences, text = "Words") =>
	processNoteFormatting(text, "Sum up", preferences, {
		environmentManager,
		localReasoning: { processText: async (_text, model) => (model === "mute" ? "" : `${model} says`) },
		tokenStore: { get: () => "token" },
		app: { version: "1" },
		fetch: (address, init) => proxyFetch(models.redirect(address), init),
	});

/**
 * PORT is a placeholder: the tables are built while the file loads, before `beforeAll` has started
 * the server and its port is known.
 */
const own = { provider: "custom", model: "m", cloudBaseUrl: "http://127.0.0.1:PORT/v2" };
const inNetwork = { mode: "self-hosted", provider: "openai", remoteUrl: "http://127.0.0.1:PORT" } as const;
test.each<[string, NoteFormattingPreferences, string, string, object]>([
	[
		"OpenAI",
		{ provider: "openai", model: "gpt-4o" },
		"api.openai.com",
		"Bearer sk-OpenAIKey",
		{ store: false },
	],
	["Groq", { provider: "groq", model: "m" }, "api.groq.com", "Bearer sk-GroqKey", { max_tokens: 4096 }],
	[
		"OpenRouter",
		{ provider: "openrouter", model: "openrouter/a/b" },
		"openrouter.ai",
		"Bearer sk-OpenRouterKey",
		{ model: "a/b" },
	],
	[
		"Gemini",
		{ provider: "gemini", model: "m" },
		"generativelanguage.googleapis.com",
		"sk-GeminiKey",
		{ generationConfig: { maxOutputTokens: 16_384 } },
	],
	[
		"Anthropic",
		{ provider: "anthropic", model: "m" },
		"api.anthropic.com",
		"sk-AnthropicKey",
		{ max_tokens: 4096, system: "Sum up" },
	],
	["a server of one's own", own, "", "Bearer sk-TextAgentCustomKey", { reasoning_effort: "none" }],
	[
		"a server in the network",
		inNetwork,
		"",
		"Bearer sk-TextAgentCustomKey",
		{ reasoning_effort: "none", chat_template_kwargs: { enable_thinking: false } },
	],
])("%s alone is asked, with its own key", async (_case, preferences, host, key, body) => {
	// Going through JSON fills in the port wherever the address stands, and leaves the shared
	// table entry unchanged.
	const here = JSON.parse(JSON.stringify(preferences).replace("127.0.0.1:PORT", new URL(models.url).host));
	expect(await ask(here)).toBe("Notes");
	const [{ headers, ...question }, ...others] = models.asked as [(typeof models.asked)[0]];
	expect(question).toMatchObject({ host, body, text: expect.stringContaining("Words") });
	// Providers take their key in different headers, so it may be in any of these three.
	expect([headers.authorization, headers["x-api-key"], headers["x-goog-api-key"]]).toContain(key);
	expect(others).toEqual([]);
});

// Each case must fail before a request is made. The messages are matched as substrings, so a part
// of one is enough.
test.each<[string, NoteFormattingPreferences, string]>([
	["no model", { provider: "groq" }, "No AI model selected. Configure one in Settings."],
	["an unknown provider", { provider: "mistral", model: "m" }, "Unsupported reasoning provider: mistral"],
	["no address", { provider: "lan" }, "No AI model selected"],
	[
		"a provider's address",
		{ provider: "custom", model: "m", cloudBaseUrl: "https://api.groq.com/openai/v1" },
		"belongs to a provider",
	],
	[
		"an unsafe address",
		{ provider: "bedrock", model: "m", azureEndpoint: "http://azure.test" },
		"Endpoint must use HTTPS.",
	],
	["a mute local model", { mode: "local", model: "mute" }, "mute returned empty response"],
])("with %s nothing leaves", async (_case, preferences, message) => {
	await expect(ask(preferences)).rejects.toThrow(message);
	expect(models.asked).toEqual([]);
});

const openAi = { provider: "openai", model: "gpt-4o" };
const router = { provider: "openrouter", model: "m" };
const refusal = (status: number, message: string) => ({ status, body: { error: { message } } });
// The fourth column is looked for in the answer or in the error message, and the last is the exact
// number of requests. A refusal that another form of the question may cure is followed by a new
// one; a wrong key is not. Of two replies with status 429, "Try again in 1s" is worth waiting for,
// while 15000 tokens never fit a limit of 10000, so that question is sent once.
test.each<[string, NoteFormattingPreferences, typeof says, string, number]>([
	[
		"the newer way fails",
		openAi,
		(path) => (path.endsWith("/responses") ? refusal(404, "no") : "Notes"),
		"Notes",
		2,
	],
	["a key is wrong, whichever way", openAi, (_, count) => refusal(401, `no ${count}`), "no 1", 1],
	[
		"it refuses not to think",
		router,
		(_, count) => (count === 1 ? refusal(400, "think") : "Notes"),
		"Notes",
		2,
	],
	[
		"its model can't do without thinking",
		{ provider: "gemini", model: "gemini-3.8-flash" },
		(_, count) => (count === 1 ? refusal(400, "Budget 0 is invalid") : "Notes"),
		"Notes",
		2,
	],
	["it refuses for another reason", router, (_, count) => refusal(400, `no ${count}`), "no 3", 3],
	[
		"a gateway refuses politely",
		router,
		() => ({ status: 200, body: { error: "Busy" } }),
		"OpenRouter: Busy",
		1,
	],
	[
		"a gateway shows its own page",
		router,
		() => ({ status: 403, body: "<html>" }),
		"OpenRouter API error: 403",
		1,
	],
	[
		"a question takes more than a minute may",
		openAi,
		() => refusal(429, "Request too large on tokens per min (TPM): Limit 10000, Requested 15000"),
		"Limit 10000",
		1,
	],
	[
		"a small window has no room for the longest answer",
		{ ...own, cloudBaseUrl: "https://nas.example" },
		(_, count) => (count === 1 ? refusal(400, "The maximum context length is 4096 tokens") : "Notes"),
		"Notes",
		2,
	],
	[
		"a proxy has given up waiting",
		{ ...own, cloudBaseUrl: "https://nas.example" },
		() => ({ status: 504, body: "<html>" }),
		"504",
		1,
	],
	[
		"a server is busy for a moment",
		router,
		(_, count) => (count === 1 ? refusal(429, "Try again in 1s") : "Notes"),
		"Notes",
		2,
	],
	[
		"it refuses fields that it doesn't know",
		router,
		(_, count) => (count === 1 ? refusal(422, "extra_forbidden") : "Notes"),
		"Notes",
		2,
	],
	[
		"it answers in parts",
		{ provider: "gemini", model: "m" },
		() => ({
			status: 200,
			body: { candidates: [{ content: { parts: [{ text: "- One\n- T" }, { text: "wo" }] } }] },
		}),
		"- One\n- Two",
		1,
	],
	["it thinks aloud", router, () => "<think>Hm</think>\nNotes", "Notes", 1],
	[
		"its limit comes right after its thoughts",
		router,
		() => ({
			status: 200,
			body: { choices: [{ message: { content: "Hm</think>" }, finish_reason: "length" }] },
		}),
		"OpenRouter spent the whole reply on reasoning",
		1,
	],
	["it only thinks", router, () => "<think>Hm</think>", "OpenRouter spent the whole reply on reasoning", 1],
])("when %s", async (_case, preferences, answer, expected, questions) => {
	says = answer;
	// A failure becomes its message, so one column serves for answers and errors alike.
	expect(await ask(preferences).catch((error: Error) => error.message)).toContain(expected);
	expect(models.asked).toHaveLength(questions);
});

// Only what is missing is added to a typed address: "/api" gets a version and an endpoint,
// "/api/v4" just the endpoint. One that already names its endpoint is kept, without the slash at
// its end.
test.each([
	["/api", "/api/v1/chat/completions"],
	["/api/v4", "/api/v4/chat/completions"],
	["/api/chat/completions/", "/api/chat/completions"],
	["/api/responses", "/api/responses"],
])("a server at %s is asked at %s", async (typed, path) => {
	await ask({ provider: "custom", model: "m", cloudBaseUrl: models.url + typed });
	expect(models.asked.map((one) => one.path)).toEqual([path]);
});

test("a key goes to the server that it was typed for, and to no other one", async () => {
	// The stored key belongs to another server than the one asked below. In the first table this
	// getter returns an empty string, and there the key is sent.
	const typedFor = { getTextAgentCustomKeyServer: () => "https://before.test/v1" };
	// The proxy has no trap for writing, so this lands on its target, where the `get` trap looks
	// first.
	Object.assign(environmentManager, typedFor);
	await ask({ ...inNetwork, remoteUrl: models.url });
	// The manager is shared, so the getter has to go. Removed before the check, it doesn't outlast
	// a failed one.
	Reflect.deleteProperty(environmentManager, "getTextAgentCustomKeyServer");
	expect(models.asked[0]?.headers.authorization).toBeUndefined();
});
