// @vitest-environment happy-dom
import { afterAll, beforeEach, expect, test } from "vitest";
import { PROVIDERS, type ProviderId } from "#config/providers.ts";
import { builtInCatalogue } from "#models/builtInCatalogue.ts";
import { openTestWindow } from "#testing/openTestWindow.ts";
import { languageRefusal } from "#testing/services/languageRules.ts";
import { silentLog } from "#testing/silentLog.ts";
import { startStreamingModels } from "#testing/streamingModels.ts";
import { lastingModel } from "#utils/catalogue/cloudModels.ts";
import { routeOf } from "#utils/reasoning/routeOf.ts";
import { askModel } from "#utils/reasoning/wires/askModel.ts";

const key = async () => "key";
await openTestWindow({
	getOpenAIKey: key,
	getAnthropicKey: key,
	getGeminiKey: key,
	getGroqKey: key,
	getOpenRouterKey: key,
});
const { modelRegistry } = await import("#renderer/catalogue/modelRegistry.ts");
const { createLanguageModelStep } = await import("./languageModelStep.ts");
const models = await startStreamingModels(() => ({ text: ["Yes."] }));
models.takeRequestsOf(window);
afterAll(() => models.close());
beforeEach(() => {
	models.asked.length = 0;
});

const listModels = (providers: typeof builtInCatalogue.cloudProviders) =>
	providers.flatMap(({ id, models }) => models.map((model) => [id as ProviderId, model.id] as const));
const offered = listModels(modelRegistry.getCloudProviders());

test("whoever has ended has a successor that is there", () => {
	const successors = listModels(builtInCatalogue.cloudProviders).map(([provider, model]) => [
		provider,
		lastingModel(provider, model),
	]);
	expect(offered).toEqual(expect.arrayContaining(successors));
});

test.each(offered)("%s's %s takes each question as it is asked first", async (provider, model) => {
	const route = routeOf({ provider, keyOf: () => "sk-or-key" });
	if (typeof route === "string") throw new Error(route);
	const refusals: unknown[] = [];
	const fetch = async (address: string, { body }: { body: string }) => {
		refusals.push(languageRefusal(address, JSON.parse(body)));
		return Response.json({ choices: [{ message: { content: "Yes." } }] });
	};
	const asked = { route, model, systemPrompt: "Tidy.", text: "uh hi" };
	for (const purpose of ["cleanup", "answer", "summary"] as const)
		for (const disableThinking of [true, false])
			await askModel({ ...asked, purpose, disableThinking }, { fetch, log: silentLog }).catch(() => {});
	expect(refusals).toEqual(Array(6).fill(null));

	const step = createLanguageModelStep({ route: "provider", provider, model, disableThinking: true });
	const tools = [{ name: "get_note", description: "", parameters: { type: "object", properties: {} } }];
	const question = { system: "Answer.", messages: [{ role: "user" as const, content: "Hi" }], tools };
	const said = [];
	const { signal } = new AbortController();
	for await (const event of step({ ...question, signal, maxOutputTokens: 4096 })) said.push(event);
	expect(said).toContainEqual({ type: "text", text: "Yes." });
	expect(models.asked.map(({ host }) => host)).toEqual([new URL(PROVIDERS[provider as "openai"].base).host]);
});
