/*
 * Checks the rules that turn a model id into a provider and request settings, the filling of
 * prompt templates, and the lists that pickers show.
 */
import { expect, test } from "vitest";
import { listCatalogModels, listCatalogProviders } from "./catalogOptions.ts";
import { getOpenAiApiConfig } from "./cloudModels.ts";
import { formatPrompt } from "./formatPrompt.ts";
import { providerOfModel } from "./providerOfModel.ts";

// A chosen provider wins over what the id suggests. Without one the prefix alone doesn't decide:
// "openai/gpt-4o" and "openai/gpt-oss-20b" go to different providers.
test.each([
	["claude-3-haiku", "", "anthropic"],
	["gemini-9", "", "gemini"],
	["openai/gpt-4o", "", "openai"],
	["openai/gpt-oss-20b", "", "groq"],
	["openrouter/x", "", "openrouter"],
	["qwen/qwen3-14b", "", "groq"],
	["qwen2-7b", "", "local"],
	["gemma-2-9b", "local", "local"], // retired, and still run here
	["gemma-2-9b", "openai", "openai"],
	["", "", "openai"],
	["claude-3-haiku", "custom", "custom"],
	["claude-3-haiku", "bedrock", "bedrock"],
])('"%s" with the provider "%s" is served by %s', (modelId, chosen, provider) => {
	expect(providerOfModel(modelId, chosen)).toBe(provider);
});

// The two settings vary separately: "gpt-4.1-mini" takes the newer token parameter and still a
// temperature.
test.each([
	["gpt-5.5", "max_completion_tokens", false],
	["gpt-4.1-mini", "max_completion_tokens", true],
	["gpt-4.1-2030", "max_completion_tokens", true],
	["gpt-4", "max_tokens", true],
	["gpt-4o-mini", "max_tokens", true],
	["claude-sonnet-4-6", "max_completion_tokens", false],
])("requests for %s", (modelId, tokenParam, supportsTemperature) => {
	expect(getOpenAiApiConfig(modelId)).toEqual({ tokenParam, supportsTemperature });
});

test("a prompt is filled once, whatever the words in it", () => {
	// The second argument fills {user}, the third {system}. Placeholders inside either text must
	// stay as typed, and so must "$&", which a replacement string would expand to the match. The
	// template's second {user} stays too.
	expect(formatPrompt("<{system}|{user}|{user}>", "$& {system}", "Mind {user}")).toBe(
		"<Mind {user}|$& {system}|{user}>",
	);
});

test("what pickers offer", () => {
	const providers = [
		{ id: "openrouter", name: " ", models: [{ id: "b", name: " B " }, { id: "a" }] },
		{ id: "retired", name: "Retired", models: [] },
	];
	// A blank name gives way to one made from the id, and a provider without models is left out.
	expect(listCatalogProviders(providers)).toEqual([{ id: "openrouter", name: "Openrouter" }]);
	// Names are trimmed, and a missing one is replaced by the id.
	expect(listCatalogModels(providers, "openrouter")).toEqual([
		{ id: "b", name: "B", description: "" },
		{ id: "a", name: "a", description: "" },
	]);
	expect(listCatalogModels(providers, "unknown")).toEqual([]);
});
