import { expect, test } from "vitest";
import { readOpenAiAnswer } from "./openAiWire.ts";

const message = (...texts: string[]) => ({
	type: "message",
	content: texts.map((text) => ({ type: "output_text", text })),
});
test.each<[string, object, unknown]>([
	["responses", { output: [{ type: "reasoning" }, message(" ", "Hi ")] }, "Hi"],
	["responses in parts", { output: [message("Hi"), message("Ada")] }, "Hi\nAda"],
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
		readOpenAiAnswer({ output: [message("Hi")], status: "incomplete", usage: { input_tokens: 9 } }),
		readOpenAiAnswer({
			choices: [{ message: { content: "Hi" }, finish_reason: "error" }],
			usage: { prompt_tokens: 9 },
		}),
	];
	expect(cut).toEqual(Array(2).fill({ text: "Hi", isCut: true, readTokens: 9 }));
	expect(readOpenAiAnswer({ output: [message("Hi")], status: "completed" })?.isCut).toBe(false);
});
