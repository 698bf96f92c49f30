import { expect, test } from "vitest";
import type { Route } from "#utils/reasoning/routeOf.ts";
import { geminiRequests } from "./geminiWire.ts";

const route: Route = { provider: "gemini", label: "Gemini", base: "https://g.test", typed: "", key: "k" };
const question = { purpose: "answer" as const, route, model: "m", systemPrompt: "Tidy.", text: "uh hi" };

test.each([
	["gemini-2.5-flash-lite", true, { thinkingBudget: 0 }],
	["gemini-3.1-pro-preview", true, { thinkingLevel: "low" }],
	["gemini-3.1-pro-preview", false, undefined],
	["a model of tomorrow", true, undefined],
])("%s is asked not to think (%j) in its own way", (model, disableThinking, thinkingConfig) => {
	const [request] = geminiRequests({ ...question, model, disableThinking });
	expect(request?.body).toEqual({
		contents: [{ parts: [{ text: "Tidy.\n\nuh hi" }] }],
		generationConfig: { maxOutputTokens: 16_384, ...(thinkingConfig && { thinkingConfig }) },
	});
});

test("its thoughts are no part of its answer, and a missing end shows", () => {
	const parts = [{ text: "Hm", thought: true }, { text: " One " }, { text: " " }, { text: "Two" }];
	const reply = { candidates: [{ content: { parts }, finishReason: "SAFETY" }] };
	expect(geminiRequests(question)[0]?.read(reply)).toEqual({ text: "One\n\nTwo", isCut: true });
});
