import { expect, test } from "vitest";
import { isPromptTheBottleneck, validateVeskTaskInput } from "./veskTaskValidation.ts";

const valid = { name: "Plan", description: "", prompt: "Write a plan.", icon: "zap" };

test.each([
	[
		"blanks around the longest name",
		{ name: ` ${"n".repeat(80)} ` },
		{ ok: true, value: { name: "n".repeat(80) } },
	],
	["a longer name", { name: "n".repeat(81), prompt: "" }, { code: "nameTooLong", params: { max: 80 } }],
	["neither name nor prompt", { name: " ", prompt: "" }, { code: "nameRequired" }],
	[
		"a long description",
		{ description: "d".repeat(201) },
		{ code: "descriptionTooLong", params: { max: 200 } },
	],
	["no prompt", { prompt: null }, { code: "promptRequired" }],
	[
		"a long prompt",
		{ prompt: "p".repeat(4001) },
		{ code: "promptTooLong", params: { max: 4000, actual: 4001 } },
	],
	["an icon in capitals", { icon: "Zap" }, { code: "invalidIcon" }],
	["no icon", { icon: " " }, { ok: true, value: { icon: "list-checks" } }],
])("%s", (_case, change, expected) => {
	expect(validateVeskTaskInput({ ...valid, ...change })).toMatchObject(expected);
});

test.each([
	[820, 4096, true],
	[200, 2048, false],
	[200, 0, false],
])("a prompt of %i tokens in a window of %i", (prompt, context, expected) => {
	expect(isPromptTheBottleneck(prompt, context)).toBe(expected);
});
