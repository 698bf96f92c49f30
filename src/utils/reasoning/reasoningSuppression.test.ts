import { expect, test } from "vitest";
import { isAskedNotToThink, suppressReasoning, withoutReasoningSuppression } from "./reasoningSuppression.ts";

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

test.each([
	["groq", "openai/gpt-oss-20b", true, true],
	["groq", "openai/gpt-oss-20b", false, false],
	["groq", "qwen/qwen3-32b", false, true], // else it always thinks
	["groq", "llama-3.3-70b-versatile", true, false],
	["groq", "a model of tomorrow", true, false],
	["openrouter", "openrouter/openai/gpt-4.1", true, false],
	["openrouter", "a model of tomorrow", true, true],
])(
	"%s's %s is asked not to think, if that is wanted (%j): %j",
	(provider, model, disableThinking, isAsked) => {
		expect(isAskedNotToThink(provider, { model, disableThinking })).toBe(isAsked);
	},
);
