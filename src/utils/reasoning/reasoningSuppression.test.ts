import { expect, test } from "vitest";
import { suppressReasoning, withoutReasoningSuppression } from "./reasoningSuppression.ts";

const template = { chat_template_kwargs: { enable_thinking: false } };
test.each([
	["OpenRouter", undefined, { reasoning: { effort: "none", exclude: true } }],
	["local", undefined, { think: false, ...template }],
	["lan", "OpenAI-compatible", { think: false, ...template }],
	["lan", "openai-compatible", { reasoning_effort: "none", ...template }],
	["groq", undefined, { reasoning_effort: "none", ...template }],
	[undefined, undefined, { reasoning_effort: "none", ...template }],
])("%s (%s) is asked in its own way", (provider, remoteReasoningType, fields) => {
	const body = { model: "m" };
	expect(suppressReasoning(body, provider, { remoteReasoningType })).toEqual(Object.keys(fields));
	expect(body).toEqual({ model: "m", ...fields });
	expect(withoutReasoningSuppression(body)).toEqual({ model: "m" });
});
