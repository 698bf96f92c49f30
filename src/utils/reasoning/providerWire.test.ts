import { expect, test } from "vitest";
import { geminiBody, readErrorText, readGeminiAnswer, readOpenAiAnswer } from "./providerWire.ts";

const message = (...texts: string[]) => ({
	type: "message",
	content: texts.map((text) => ({ type: "output_text", text })),
});
test.each<[string, object, unknown]>([
	["responses", { output: [{ type: "reasoning" }, message(" ", "Hi ")] }, "Hi"],
	["responses in short", { output_text: "Hi" }, "Hi"],
	["chat", { choices: [{ message: { content: null } }, { message: { content: " Hi" } }] }, "Hi"],
	["chat in parts", { choices: [{ delta: { content: [{ text: " " }, { text: "Hi" }] } }] }, "Hi"],
	["plain completions", { choices: [{ text: "Hi" }] }, "Hi"],
	["nothing said", { choices: [] }, ""],
	["no answer", { error: { message: "Rate limit" } }, undefined],
])("%s", (_case, reply, text) => {
	expect(readOpenAiAnswer(reply)?.text).toBe(text);
});

test("an answer that lacks its end", () => {
	const cut = [
		readOpenAiAnswer({ output: [message("Hi")], status: "incomplete" }),
		readOpenAiAnswer({ choices: [{ message: { content: "Hi" }, finish_reason: "length" }] }),
		readGeminiAnswer({ candidates: [{ content: { parts: [{ text: "Hi" }] }, finishReason: "MAX_TOKENS" }] }),
	];
	expect(cut).toEqual(Array(3).fill({ text: "Hi", isCut: true }));
	expect(readOpenAiAnswer({ output: [message("Hi")], status: "completed" })?.isCut).toBe(false);
});

test("Gemini", () => {
	const request = { systemPrompt: "Tidy.", text: "uh hi", temperature: 0.3, maxTokens: 2000 };
	expect([geminiBody(request), geminiBody({ ...request, disableThinking: true })]).toMatchObject([
		{ contents: [{ parts: [{ text: "Tidy.\n\nuh hi" }] }], generationConfig: { maxOutputTokens: 2000 } },
		{ generationConfig: { thinkingConfig: { thinkingBudget: 0, includeThoughts: false } } },
	]);
	const parts = [{ text: "Hm", thought: true }, { text: " One " }, { text: " " }, { text: "Two" }];
	expect(readGeminiAnswer({ candidates: [{ content: { parts } }] }).text).toBe("One\n\nTwo");
});

test.each([
	[{ error: { message: "Bad key", code: 401 } }, "Bad key"],
	[{ error: "Busy" }, "Busy"],
	[{ message: "Gone" }, "Gone"],
	[{ error: { code: "overloaded" } }, "overloaded"],
	[null, ""],
])("the reason in %j", (reply, reason) => {
	expect(readErrorText(reply)).toBe(reason);
});
