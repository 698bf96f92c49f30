import { expect, test } from "vitest";
import type { Route } from "#utils/reasoning/routeOf.ts";
import { geminiRequests } from "./geminiWire.ts";

const route: Route = { provider: "gemini", label: "Gemini", base: "https://g.test", typed: "", key: "k" };
const question = { purpose: "answer" as const, route, model: "m", systemPrompt: "Tidy.", text: "uh hi" };

test("it is asked not to think in its own way", () => {
	const [plain] = geminiRequests(question);
	const [asked] = geminiRequests({ ...question, disableThinking: true });
	expect([plain?.body, asked?.body]).toMatchObject([
		{ contents: [{ parts: [{ text: "Tidy.\n\nuh hi" }] }], generationConfig: { maxOutputTokens: 2000 } },
		{ generationConfig: { thinkingConfig: { thinkingBudget: 0, includeThoughts: false } } },
	]);
	expect([plain?.plainBody, asked?.plainBody]).toEqual([undefined, plain?.body]);
});

test("its thoughts are no part of its answer, and a limit shows", () => {
	const parts = [{ text: "Hm", thought: true }, { text: " One " }, { text: " " }, { text: "Two" }];
	const reply = { candidates: [{ content: { parts }, finishReason: "MAX_TOKENS" }] };
	expect(geminiRequests(question)[0]?.read(reply)).toEqual({ text: "One\n\nTwo", isCut: true });
});
