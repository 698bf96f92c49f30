// @vitest-environment happy-dom
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { ReasoningConfig } from "#types/reasoning.ts";

const members = vi.hoisted(() => {
	const answer = vi.fn<(...call: unknown[]) => Promise<object>>(async () => ({
		success: true,
		text: "Tidy.",
	}));
	return {
		answer,
		getBuildSettings: () => ({ authUrl: "", authKey: "" }),
		getOpenAIKey: async () => "sk-openai",
		getOpenRouterKey: async () => "sk-router",
		getGroqKey: async () => "sk-groq",
		getGeminiKey: async () => "g-key",
		// Only addresses with "with-key" in them have a stored key, so a test chooses by its host
		// name whether one is sent.
		getServerKey: async (_role: string, address: string) => (address.includes("with-key") ? "typed" : ""),
		processAnthropicReasoning: answer,
		processLocalReasoning: answer,
		processEnterpriseReasoning: answer,
		cloudReason: answer,
		getLogLevel: async () => "error",
	};
});
// Set before the dynamic imports below, so that the modules find the bridge in place when they
// load. Static imports would run first.
window.appBridge = members as never;
const { reasoningService } = await import("./reasoningService.ts");
const { clearApiKeyCache } = await import("./apiKeys.ts");
const { useSettingsStore } = await import("#renderer/settings/settingsStore.ts");
/**
 * Kept so that beforeEach can put the whole store back.
 */
const initial = useSettingsStore.getState();

interface Asked {
	to: string;
	key: string | undefined;
	body: Record<string, unknown>;
	/** Whoever asked has hung up. */
	isLeft?: boolean;
}
type Reply = [status: number, body: object];
let asked: Asked[] = [];
/**
 * Each test may replace this to decide what the server says; a promise that never settles stands
 * for a server still at work.
 */
let answer: (request: Asked) => Reply | Promise<Reply>;
/**
 * Gemini's key comes in a header of its own, the others' in Authorization.
 */
const keyOf = ({ headers }: IncomingMessage) =>
	headers.authorization ?? (headers["x-goog-api-key"] as string | undefined);

/** Stands for all hosts: the first part of its paths is the host that was meant. */
const server = createServer((request, response) => void receive(request, response));
async function receive(request: IncomingMessage, response: ServerResponse): Promise<void> {
	const text = Buffer.concat(await request.toArray()).toString();
	const one = {
		to: (request.url ?? "").slice(1),
		key: keyOf(request),
		body: text ? JSON.parse(text) : {},
	} as Asked;
	// Recorded before the answer is worked out, so asked.length already counts the current request
	// inside answer.
	asked.push(one);
	// Close also follows a finished answer, so isLeft is true only if the connection ended before
	// the reply was written. It stays undefined while the request is open.
	response.on("close", () => {
		one.isLeft = !response.writableFinished;
	});
	const [status, body] = await answer(one);
	response.writeHead(status, { "Content-Type": "application/json" }).end(JSON.stringify(body));
}
beforeAll(async () => {
	// Port 0 lets the system pick a free one, which is read back below.
	await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
	const { port } = server.address() as AddressInfo;
	const { happyDOM } = window as unknown as {
		happyDOM: { settings: { fetch: { disableSameOriginPolicy: boolean } } };
	};
	// The page and the server have different origins, and happy-dom would otherwise apply the
	// browser's rules to these requests.
	happyDOM.settings.fetch.disableSameOriginPolicy = true;
	const ask = window.fetch.bind(window);
	window.fetch = (url, init) =>
		ask((url as string).replace(/^https?:\/\//, `http://127.0.0.1:${port}/`), init);
});
afterAll(() => server.close());

const chat = (content: string, finish_reason = "stop"): Reply => [
	200,
	{ choices: [{ message: { content }, finish_reason }] },
];
/**
 * Gives each kind of path a fitting reply, all of which come to "Tidy.". The chat reply carries a
 * thought as well, so each test that uses it also checks the stripping. Model lists get a 404, as
 * from a server that has none.
 */
const anyAnswer = ({ to }: Asked): Reply => {
	if (to.endsWith("/models")) return [404, {}];
	if (to.includes("generateContent"))
		return [200, { candidates: [{ content: { parts: [{ text: "Tidy." }] } }] }];
	if (!to.endsWith("/responses")) return chat("<think>Hm</think>Tidy.");
	return [200, { output: [{ type: "message", content: [{ type: "output_text", text: "Tidy." }] }] }];
};
beforeEach(() => {
	asked = [];
	answer = anyAnswer;
	// Forgets which form each server speaks. The set of probed servers lives in its module and
	// survives this, so a test that counts probes needs a host no earlier test has used.
	localStorage.clear();
	// With true the state is replaced and not merged, so settings added by one test don't reach
	// the next.
	useSettingsStore.setState(initial, true);
	// Clears the recorded calls but keeps the implementation that answers "Tidy.".
	members.answer.mockClear();
});
const ask = (model: string, config?: ReasoningConfig) =>
	reasoningService.processText("uh tidy", model, "Nova", config);

const own = "http://192.168.1.5:9000";
// Each row gives the provider, model, config, the expected address and the expected key. An own
// server without a key gets a bare "Bearer" in one path and no header in the other.
test.each<[string, string, ReasoningConfig, string, string | undefined]>([
	["openai", "gpt-5-mini", {}, "api.openai.com/v1/responses", "Bearer sk-openai"],
	["openrouter", "openrouter/a/b", {}, "openrouter.ai/api/v1/chat/completions", "Bearer sk-router"],
	["groq", "m", {}, "api.groq.com/openai/v1/chat/completions", "Bearer sk-groq"],
	["gemini", "m", {}, "generativelanguage.googleapis.com/v1beta/models/m:generateContent", "g-key"],
	["custom", "m", { baseUrl: "http://with-key.local" }, "with-key.local/v1/responses", "Bearer typed"],
	[
		"custom",
		"m",
		{ baseUrl: `${own}/api/chat/completions` },
		"192.168.1.5:9000/api/chat/completions",
		"Bearer",
	],
	["lan", "", { lanUrl: own }, "192.168.1.5:9000/v1/chat/completions", undefined],
])("%s hears the words, and only its own key: %s %j", async (provider, model, config, to, key) => {
	await expect(ask(model, { provider, ...config })).resolves.toBe("Tidy.");
	// Questions are told from probes by their body: each form has one of these fields, while a
	// request for the model list has no body.
	const heard = asked.filter(({ body }) => "messages" in body || "input" in body || "contents" in body);
	expect(heard.map((one) => [one.to, one.key])).toEqual([[to, key]]);
	const probes = asked.filter((one) => !heard.includes(one));
	// A probe may reach a server before anything is known about it, so it must not carry a key.
	expect(probes.every((probe) => probe.key === undefined)).toBe(true);
});

test.each([
	["anthropic", {}],
	["local", {}],
	["azure", { azureEndpoint: "https://a.example", apiKey: "azure-key" }],
	["bedrock", { bedrockSecretAccessKey: "aws", apiKey: "" }],
	["orvasi", { customPrompt: undefined }],
])("%s is asked by the main process, without the secrets of others", async (provider, access) => {
	const azure = { azureEndpoint: "https://a.example", azureApiKey: "azure-key" };
	// The secrets of several providers are stored at once; only then can the check below show that
	// one provider's call leaves out the others'.
	useSettingsStore.setState({ ...azure, bedrockSecretAccessKey: "aws", cleanupCustomApiKey: "cleanup-key" });
	await expect(ask("m", { provider })).resolves.toBe("Tidy.");
	const call = members.answer.mock.calls[0] ?? [];
	// The config or options object is the last argument of each of these bridge members.
	expect(call.at(-1)).toMatchObject(access);
	const secrets = ["azure-key", "aws", "cleanup-key"].filter((secret) =>
		JSON.stringify(call).includes(secret),
	);
	// The whole call is searched as text, so a secret in an unexpected field is found too.
	// Providers not named here must receive none of the three.
	expect(secrets).toEqual({ azure: ["azure-key"], bedrock: ["aws"] }[provider] ?? []);
	// The renderer itself sent no request.
	expect(asked).toEqual([]);
});

test.each([
	["a public server in the clear", { provider: "custom", baseUrl: "http://example.org" }, "HTTPS required"],
	["a provider's address", { provider: "custom", baseUrl: "https://api.groq.com/openai/v1" }, "of its own"],
	["no address", { provider: "lan" }, "No server address"],
	["nobody", { provider: "mistral" }, "Unsupported reasoning provider: mistral"],
])("%s: nothing leaves", async (_case, config, message) => {
	await expect(ask("m", config)).rejects.toThrow(message);
	// The refusal has to come before the first request, probes included, or the words or a key
	// could already have gone out.
	expect(asked).toEqual([]);
});

test("a server that knows only the older form is asked only that from then on", async () => {
	const config = { provider: "custom", baseUrl: "http://old.local" };
	answer = (request) => (request.to.endsWith("/responses") ? [404, {}] : anyAnswer(request));
	await ask("m", config);
	await ask("m", config);
	const paths = asked.map(({ to }) => to.replace("old.local/v1/", ""));
	// The first call probes the model list, gets a 404 for the newer form and falls back. The
	// second finds "chat" remembered and sends one request, without another probe.
	expect(paths).toEqual(["models", "responses", "chat/completions", "chat/completions"]);
});

test("a full storage costs no answer", async () => {
	// Remembering the form happens after the answer has arrived, so an error thrown here would
	// turn a good answer into a failure.
	const setItem = vi.spyOn(localStorage, "setItem").mockImplementation(() => {
		throw new DOMException("full", "QuotaExceededError");
	});
	onTestFinished(() => setItem.mockRestore());
	await expect(ask("m", { provider: "openai" })).resolves.toBe("Tidy.");
	// A single request: the failed write neither triggers a retry nor the other form.
	expect(asked).toHaveLength(1);
});

test("llama.cpp is recognised before its first answer", async () => {
	// The owner named in the model list is what gives the server away, so the newer form isn't
	// tried even once.
	answer = (request) =>
		request.to.endsWith("/models") ? [200, { data: [{ owned_by: "llamacpp" }] }] : anyAnswer(request);
	await ask("m", { provider: "custom", baseUrl: "http://llama.local/v1" });
	expect(asked.map(({ to }) => to)).toEqual(["llama.local/v1/models", "llama.local/v1/chat/completions"]);
});

test.each([
	["openrouter", "a/b", {}, "reasoning"],
	["lan", "m", { lanUrl: own }, "reasoning_effort"],
	["gemini", "gemini-3.8-flash", {}, "thinkingLevel"],
])(
	"%s's %s is asked without the wish not to think when it refuses that",
	async (provider, model, config, field) => {
		// Looks for the field's name in quotes anywhere in the body, since the providers nest it
		// differently.
		const isWished = ({ body }: Asked) => JSON.stringify(body).includes(`"${field}"`);
		answer = (request) => (isWished(request) ? [400, {}] : anyAnswer(request));
		await expect(ask(model, { provider, ...config, disableThinking: true })).resolves.toBe("Tidy.");
		// First with the wish, which gets a 400, then the plain body without it.
		expect(asked.map(isWished)).toEqual([true, false]);
	},
);

const cleanup = { provider: "openrouter" };
/**
 * With a system prompt and a purpose of its own the call no longer counts as a cleanup, which
 * changes what happens to a cut-off answer.
 */
const summary = { ...cleanup, systemPrompt: "Summarise.", purpose: "summary" } as const;
// A cleanup that is empty or broken off gives back the input "uh tidy", since half a dictation is
// worse than an untidied one. A summary cut by its length is kept and marked with "…".
test.each<[string, Reply, ReasoningConfig, string]>([
	["an empty answer", chat(" "), cleanup, "uh tidy"],
	["a cleanup without its end", chat("Uh", "error"), cleanup, "uh tidy"],
	["an end that only a server at home has", chat("Tidy.", "eos"), { provider: "lan", lanUrl: own }, "Tidy."],
	["a summary without its end", chat("It was", "length"), summary, "It was …"],
])("%s", async (_case, reply, config, text) => {
	answer = () => reply;
	await expect(ask("openrouter/a/b", config)).resolves.toBe(text);
});

test.each<[string, Reply, ReasoningConfig, string]>([
	["a gateway's error", [200, { error: { message: "Busy" } }], cleanup, "openrouter/a/b: Busy"],
	["a gateway's silence", [200, {}], cleanup, "openrouter/a/b returned no completion"],
	["a summary of thoughts alone", chat("<think>Hm"), summary, "a/b spent the whole reply on reasoning"],
	["a wrong key", [401, { error: { message: "Bad key" } }], cleanup, "Bad key"],
])("%s is reported at once", async (_case, reply, config, message) => {
	answer = () => reply;
	await expect(ask("openrouter/a/b", config)).rejects.toThrow(message);
	// The reply never changes, so a retry would show up here as a second request.
	expect(asked).toHaveLength(1);
	expect(asked[0]?.body.model).toBe("a/b");
});

test.each<[string, Reply]>([
	["a server", [503, {}]],
	["a model behind a gateway", [200, { choices: [{ error: { code: 502, message: "Overloaded" } }] }]],
])("%s in trouble is asked again", async (_case, reply) => {
	// The current request is already counted: the first sees a length of 1 and gets the trouble,
	// the second sees 2 and gets a proper answer.
	answer = (request) => (asked.length < 2 ? reply : anyAnswer(request));
	await expect(ask("m", { provider: "groq" })).resolves.toBe("Tidy.");
	expect(asked).toHaveLength(2);
});

test("who dictates without a network doesn't wait for one", async () => {
	// Replaces the redirecting fetch as well, so nothing reaches the local server.
	const fetch = vi.spyOn(globalThis, "fetch").mockRejectedValue(new TypeError("fetch failed"));
	onTestFinished(() => fetch.mockRestore());
	await expect(ask("m", { provider: "groq" })).rejects.toThrow("fetch failed");
	// Two tries in all, then the error is passed on.
	expect(fetch).toHaveBeenCalledTimes(2);
});

test("a server of one's own may go on loading its model when nobody waits for the words any more", async () => {
	const config = { provider: "lan", lanUrl: "http://loading.local" };
	// Never settles, like a server that is still loading its model.
	answer = () => new Promise(() => {});
	for (const count of [1, 2]) {
		// Each dictation has its own controller, so aborting one says nothing about the other.
		const hand = new AbortController();
		const words = reasoningService.processText("uh", "m", null, config, hand.signal);
		// The abort must come after the request has arrived, otherwise there would be no open
		// connection to watch.
		await vi.waitFor(() => expect(asked).toHaveLength(count));
		hand.abort(new Error("The next dictation begins"));
		await expect(words).rejects.toThrow("The next dictation");
	}
	// The first request is still open although its caller has been rejected; the second, made
	// while the first was pending, has been hung up.
	await vi.waitFor(() => expect(asked.map(({ isLeft }) => isLeft)).toEqual([undefined, true]));
	// Once the settings change to another provider, the request that was kept open is dropped too.
	useSettingsStore.setState({ textAgentMode: "providers", textAgentProvider: "groq", textAgentModel: "m" });
	await vi.waitFor(() => expect(asked[0]?.isLeft).toBe(true));
});

test("a server that sleeps is waited for once, and reads the next words as soon as it is awake", async () => {
	const fetch = vi.spyOn(globalThis, "fetch").mockRejectedValue(new Error("Connect Timeout Error"));
	onTestFinished(() => fetch.mockRestore());
	const config = { provider: "lan", lanUrl: "http://asleep.local" };
	for (let dictation = 0; dictation < 2; dictation++)
		await expect(ask("m", config)).rejects.toThrow("Connect Timeout");
	const paths = fetch.mock.calls.map(([address]) =>
		(address as string).replace("http://asleep.local/v1/", ""),
	);
	// Two dictations lead to one question and one look at the model list, not to a question each.
	// Both still fail with the connection error.
	expect(paths).toEqual(["chat/completions", "models"]);
	// The server is awake from here on, and the next call has to get through despite the failures
	// remembered before.
	fetch.mockRestore();
	await expect(ask("m", config)).resolves.toBe("Tidy.");
});

test("a key that is replaced while it is looked up isn't kept", async () => {
	// Earlier tests have already cached this key, and a cached key would keep the lookup below
	// from running.
	clearApiKeyCache("groq");
	// Clears the cache in the middle of the lookup, as when the user saves a new key at that
	// moment.
	const getGroqKey = vi.spyOn(members, "getGroqKey").mockImplementationOnce(async () => {
		clearApiKeyCache("groq");
		return "old";
	});
	for (let call = 0; call < 3; call++) await ask("m", { provider: "groq" });
	// The call that was under way still uses the old key, but the one after it looks the key up
	// afresh.
	expect(asked.map(({ key }) => key)).toEqual(["Bearer old", "Bearer sk-groq", "Bearer sk-groq"]);
	// Three calls and two lookups: the second result was kept and served the third call.
	expect(getGroqKey).toHaveBeenCalledTimes(2);
});
