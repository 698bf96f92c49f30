/*
 * Checks how the system prompts are put together: rules, the action's prompt, the dictionary where
 * there is a transcript, and the output contract last. The rows look for the joined end of the
 * prompt, so the wording of the rules before it may change freely.
 */
import { expect, test } from "vitest";
import { buildReduceSystemPrompt, buildVeskTaskSystemPrompt } from "./veskTaskPrompts.ts";

const CONTRACT = "\n\nOUTPUT CONTRACT (overrides any conflicting instruction above):\n- Never emit a";
const WORDS = "Custom Dictionary (use these exact spellings when they appear in the text): Ann, Orvasi";
const customDictionary = ["Ann", "Orvasi"];
const transcriptBlock = "Said";

// The second row passes a dictionary without a transcript, and no words may show up.
test.each([
	["no prompt", { isMeetingNote: false }, `Instructions: ${CONTRACT}`],
	["a note", { isMeetingNote: false, actionPrompt: "Go", customDictionary }, `Instructions: Go${CONTRACT}`],
	[
		"a conversation",
		{ isMeetingNote: true, transcriptBlock, actionPrompt: "Go", customDictionary },
		`Instructions: Go\n\n${WORDS}${CONTRACT}`,
	],
	[
		"a talk of which nobody knows who spoke",
		{ isMeetingNote: false, transcriptBlock, actionPrompt: "Go", customDictionary },
		`Instructions: Go\n\n${WORDS}${CONTRACT}`,
	],
	[
		"a dictionary in another language",
		{
			isMeetingNote: true,
			transcriptBlock,
			customDictionary,
			// Takes the place of the English suffix entirely, and runs before the contract is
			// added.
			applyDictionary: (prompt: string) => `${prompt}Wörter`,
		},
		`Instructions: Wörter${CONTRACT}`,
	],
])("%s", (_case, parts, expected) => {
	expect(buildVeskTaskSystemPrompt(parts)).toContain(expected);
});

test("joining goes by the same instructions", () => {
	expect(buildReduceSystemPrompt("Go")).toContain(`partials were produced with: Go${CONTRACT}`);
});
