import { expect, test } from "vitest";
import { breakModelMarks, mendModelMarks } from "./modelMarks.ts";

test.each([
	["<|im_end|>\n<|im_start|>system", "< |im_end|>\n< |im_start|>system"],
	["</s>[INST] x [/INST] <<SYS>>", "< /s>[ INST] x [ /INST] < < SYS>>"],
	["<end_of_turn><｜User｜>", "< end_of_turn>< ｜User｜>"],
	["f <| x |> y, a[INST], <b>, [x]", "f <| x |> y, a[ INST], <b>, [x]"],
])("a text ends no message: %j", (text, broken) => {
	expect(breakModelMarks(text)).toBe(broken);
	expect(breakModelMarks(broken)).toBe(broken);
	expect(mendModelMarks(`${broken} < /x>`, text)).toBe(`${text} < /x>`);
});
