import { expect, test } from "vitest";
import { planNoteRepetitionRepair } from "./noteRepetitionRepair.ts";

const loop = Array(200).fill("so").join(" ");

test.each([
	[
		"nothing there",
		{ transcript: null, enhanced_content: null },
		[],
		{ repairable: false, removedChars: 0, transcript: null },
	],
	[
		"lines are measured by their words",
		{ transcript: `[{"text":"${loop}"},{"text":"yes"}]`, enhanced_content: null },
		[],
		{
			removedChars: 591,
			transcript: { before: 603, after: 12, segments: [{ text: "so so so" }, { text: "yes" }] },
		},
	],
	[
		"unreadable lines are text",
		{ transcript: `[${loop}`, enhanced_content: null },
		[],
		{ transcript: { segments: null, text: "[so so so" } },
	],
	[
		"only a brew is damaged",
		{ transcript: "fine", enhanced_content: "fine" },
		[
			{ id: 1, content: "fine" },
			{ id: 2, content: loop },
		],
		{ repairable: true, transcript: null, enhancedContent: null, brews: [{ id: 2, content: "so so so" }] },
	],
])("%s", (_case, note, brews, expected) => {
	expect(planNoteRepetitionRepair(note, brews)).toMatchObject(expected);
});
