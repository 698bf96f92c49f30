/*
 * Checks the path of a question to Azure, Vertex and Bedrock with the real client libraries but a
 * made-up fetch, so that no question goes over the network. The first test looks at the address,
 * login and body of each request, and at how answers and refusals come back. Two more cover the
 * reuse of a sign-in and a question called off midway. The last goes through enterpriseReason and
 * the window's handler, where a failure is a returned message and not a thrown error.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { enterpriseHandlers } from "#helpers/ipc/reasoning/enterpriseHandlers.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import type { EnterpriseConfig } from "#types/reasoning.ts";
import { askEnterprise } from "./enterpriseProviders.ts";
import { enterpriseReason } from "./enterpriseReason.ts";

/**
 * The spaces around the answer are for askEnterprise to trim: the test expects "Hi." from every
 * provider.
 */
const chat = {
	choices: [{ index: 0, finish_reason: "stop", message: { role: "assistant", content: " Hi. " } }],
};
const gemini = {
	candidates: [{ content: { role: "model", parts: [{ text: "Hi." }] }, finishReason: "STOP" }],
};
const converse = {
	output: { message: { role: "assistant", content: [{ text: "Hi." }] } },
	stopReason: "end_turn",
	usage: { inputTokens: 1, outputTokens: 1, totalTokens: 2 },
};
const usage = { prompt_tokens: 1, completion_tokens: 1, total_tokens: 2 };
/**
 * Part of the settings in all three cases: Bedrock signs with it, while Azure and Vertex must
 * leave it alone.
 */
const aws = { bedrockAccessKeyId: "AKIA", bedrockSecretAccessKey: "secret", bedrockRegion: "eu-west-1" };

test.each<[string, string, EnterpriseConfig, object, RegExp, RegExp]>([
	[
		"azure",
		"deployed",
		{ azureEndpoint: "https://firm.openai.azure.com/", ...aws },
		{ id: "1", created: 1, model: "m", object: "chat.completion", usage, ...chat },
		/^https:\/\/firm\.openai\.azure\.com\/openai\/deployments\/deployed\/chat\/completions\?api-version=2024-10-21$/,
		/"api-key":"the-key"/,
	],
	[
		"vertex",
		"gemini-2.5-flash",
		aws,
		gemini,
		/^https:\/\/aiplatform\.googleapis\.com\/.*\/gemini-2\.5-flash:generateContent/,
		/"x-goog-api-key":"the-key"/,
	],
	[
		"bedrock",
		"anthropic.claude",
		aws,
		converse,
		/^https:\/\/bedrock-runtime\.eu-west-1\.amazonaws\.com\/model\/anthropic\.claude\/converse$/,
		/"authorization":"AWS4-HMAC-SHA256 Credential=AKIA/,
	],
])("%s gets the question, and no other cloud's keys", async (provider, model, config, reply, url, login) => {
	const sent: { url: string; headers: string; body: string }[] = [];
	// Keeps what the client would send and answers at once. The Headers class lower-cases the
	// names, so the patterns can look for "authorization" whatever the client wrote.
	const fetch: typeof globalThis.fetch = async (address, init) => {
		const headers = JSON.stringify(Object.fromEntries(new Headers(init?.headers)));
		sent.push({ url: address as string, headers, body: init?.body as string });
		return Response.json(reply);
	};
	const question = { text: "um hi", system: "Tidy", maxTokens: 300, temperature: 0.3, timeoutMs: 5000 };
	const choice = { provider, model, config, apiKey: "the-key", fetch };
	expect(await askEnterprise({ ...choice, ...question })).toEqual({ text: "Hi.", isCut: false });
	// Exactly one entry: a second request, such as a retry, would fail here. The system text may
	// come before or after the question.
	expect(sent).toEqual([
		{
			url: expect.stringMatching(url),
			headers: expect.stringMatching(login),
			body: expect.stringMatching(/Tidy.*um hi|um hi.*Tidy/),
		},
	]);
	// The secret takes part in the signature but must not itself appear in an address, a header or
	// a body.
	expect(JSON.stringify(sent).includes("secret")).toBe(false);
	// Only the reason for stopping changes, such as "stop" to "broken"; the text stays whole. A
	// reason that doesn't stand for a proper end has to count as cut.
	const broken = JSON.parse(JSON.stringify(reply).replace(/"(?:stop|STOP|end_turn)"/, '"broken"')) as object;
	const breakOff = async () => Response.json(broken);
	expect(await askEnterprise({ ...choice, ...question, fetch: breakOff })).toMatchObject({ isCut: true });
	// The status has to survive askEnterprise, since mapEnterpriseError can choose its advice by
	// it.
	const refuse = async () => Response.json({ error: { message: "slow down" } }, { status: 429 });
	await expect(askEnterprise({ ...choice, ...question, fetch: refuse })).rejects.toMatchObject({
		statusCode: 429,
	});
});

test("a sign-in serves all questions until one fails", async () => {
	const folder = temporaryFolder();
	const [settings, runs] = ["config", "runs"].map((name) => join(folder, name)) as [string, string];
	const login = JSON.stringify({ Version: 1, AccessKeyId: "AKIA", SecretAccessKey: "secret" });
	const program = join(folder, "sign-in");
	// Every run adds a line to the runs file, and count() reads the number of sign-ins from it.
	writeFileSync(program, `#!/bin/sh\necho run >> ${runs}\necho '${login}'\n`, { mode: 0o755 });
	writeFileSync(settings, `[profile firm]\ncredential_process = ${program}\n`);
	vi.stubEnv("AWS_CONFIG_FILE", settings);
	let status = 200;
	const ask = () =>
		askEnterprise({
			provider: "bedrock",
			model: "m",
			config: { bedrockProfile: "firm" },
			text: "hi",
			maxTokens: 300,
			timeoutMs: 5000,
			// Reads status at the time of the request, so the assignments below change the next
			// answer.
			fetch: async () => Response.json(converse, { status }),
		});
	const count = () => readFileSync(runs, "utf8").trim().split("\n").length;
	await ask();
	await ask();
	// Profile and region are the same, so the second question finds the client that the first one
	// stored.
	expect(count()).toBe(1);
	status = 403;
	// This question still uses the stored client; its failure then empties the store.
	await expect(ask()).rejects.toMatchObject({ statusCode: 403 });
	status = 200;
	await ask();
	// One run for the first question, one for the question after the failure.
	expect(count()).toBe(2);
});

test("a question that is called off ends in the middle of its request", async () => {
	const question = new AbortController();
	const fetch: typeof globalThis.fetch = (_address, init) =>
		new Promise((_resolve, reject) => {
			// The listener has to come before the abort: a signal that is already aborted fires no
			// event, and the promise would stay open.
			init?.signal?.addEventListener("abort", () => reject(new Error("The request has ended")));
			question.abort();
		});
	const config = { azureEndpoint: "https://firm.openai.azure.com" };
	const asked = { provider: "azure", model: "m", apiKey: "k", text: "hi", maxTokens: 300, timeoutMs: 60_000 };
	await expect(askEnterprise({ ...asked, config, fetch, signal: question.signal })).rejects.toThrow(
		"The request has ended",
	);
});

test("a window hears why nothing was sent", async () => {
	const azure = { provider: "azure", azureEndpoint: "http://firm.test" };
	// No earlier Azure rule fits this text, so the last one puts its prefix before it. toEqual
	// passes over the undefined retryable in the result.
	expect(await enterpriseReason("hi", "m", azure)).toEqual({
		success: false,
		error: "Azure OpenAI error: Endpoint must use HTTPS.",
	});
	// A provider without rules gets the bare text, with no prefix.
	expect(await enterpriseReason("hi", "m", { provider: "groq" })).toMatchObject({
		error: "Unsupported enterprise provider: groq",
	});
	expect(
		await enterpriseHandlers({}).testEnterpriseConnection("azure", { azureEndpoint: "https://10.0.0.1" }),
	).toMatchObject({
		error: "Azure OpenAI error: Private/metadata endpoints are not allowed.",
	});
});
