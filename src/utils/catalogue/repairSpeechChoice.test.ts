import { expect, test } from "vitest";
import { builtInCatalogue } from "#models/builtInCatalogue.ts";
import { repairSpeechChoice } from "./repairSpeechChoice.ts";

const providers = builtInCatalogue.transcriptionProviders;
const first = { provider: "openai", model: "gpt-4o-mini-transcribe" };
const groq = "https://api.groq.com/openai/v1";

test.each([
	["a complete choice stays", { provider: "groq", model: "whisper-large-v3" }, undefined, {}],
	[
		"a provider without a model begins with its first",
		{ provider: "openai" },
		undefined,
		{ model: first.model },
	],
	["a server of one's own may name no model", { provider: "custom" }, undefined, {}],
	["nothing chosen", {}, undefined, first],
	["nothing but the address of somebody known", { address: groq }, undefined, first],
	[
		"an unknown provider with an address",
		{ provider: "x", model: "m", address: "https://a.b/v1" },
		undefined,
		{ provider: "custom" },
	],
	["a provider that isn't admitted", first, ["custom"], { provider: "custom", model: "whisper-1" }],
	["nobody is admitted", first, [], {}],
])("%s", (_case, chosen, allowed, repaired) => {
	expect(repairSpeechChoice({ provider: "", model: "", address: "", ...chosen }, providers, allowed)).toEqual(
		repaired,
	);
});
