import { expect, test } from "vitest";
import { answerIn, stripReasoning } from "./reasoningText.ts";

test.each([
	["a block before the answer", "<think>Hm.\nWell.</think>\nYes.", "Yes."],
	["a block that begins a line", "Line\n  <think>x</think>  more", "Line\nmore"],
	["a closing tag alone", "Okay, the user wants <b>.\n</think>\n\nYes.", "Yes."],
	["a closing tag before the first word", "Okay, a summary.</think>- Buy tables", "- Buy tables"],
	["a text about such a tag", "Thoughts end with </think> there.", "Thoughts end with </think> there."],
	["two in a row", "<think>a</think> <THINKING kind='b'>b</thinking>Yes.", "Yes."],
	["a tag within a line", "a <think>b</think> c", "a <think>b</think> c"],
	["another tag", "<thinker>a</thinker>", "<thinker>a</thinker>"],
	["another closer", "<thinking>a</think>b", ""],
	["thoughts without an end", "Yes.\n<think>But", "Yes."],
	[
		"channels",
		"<|channel|>analysis<|message|>Hm.<|end|><|start|>assistant<|channel|>final<|message|>Hi<|return|>",
		"Hi",
	],
	["an answer whose end was cut off", "<|start|>assistant<|channel|>final<|message|>Hi", "Hi"],
	["an answer before thoughts", "Yes.<|channel|>analysis But", "Yes."],
	["blanks", "  \n", ""],
])("%s", (_case, reply, text) => {
	expect(stripReasoning(reply)).toEqual({ text, removedReasoning: text !== reply.trim() });
});

test.each([
	["the end of a message", "Yes.<|im_end|>", "Yes."],
	["what is said as somebody else", "Yes.<|eot_id|><|start_header_id|>user<|end_header_id|>And?", "Yes."],
	["thoughts of another kind", "<reasoning>Hm</reasoning>\nYes.", "Yes."],
	["a tag around it", "<think>Hm</think><answer>\nYes.\n</answer></s>", "Yes."],
])("no answer has %s", (_case, reply, text) => {
	expect(answerIn(reply)).toBe(text);
});
test.each(["<s>butter</s>", "It ends with <|im_end|>, mostly.", "<b>Yes</b>"])("%s is one", (text) => {
	expect(answerIn(text)).toBe(text);
});
