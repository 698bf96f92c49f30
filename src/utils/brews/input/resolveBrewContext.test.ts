/*
 * Pins down how much history fits beside a note. One long case checks the whole result, the table
 * checks the fields that matter to each way of trimming, and the last table covers settings that
 * are missing, fractional, out of range or of the wrong type.
 */
import { expect, test } from "vitest";
import type { ChatContextMessage, NoteBrew } from "#types/store.ts";
import { normalizeBrewContextSettings, resolveBrewContext } from "./resolveBrewContext.ts";

/**
 * Index 0 counts as the newest, although all have the same time: the code goes by position and
 * never compares dates.
 */
const brews = (count: number, length: number) =>
	Array.from({ length: count }, (_, id) => {
		const content = "x".repeat(length);
		return { id, action_name: "Summary", created_at: "2026-01-31 10:00:00", content } as NoteBrew;
	});
const chat = (length: number) => [{ role: "user", content: "x".repeat(length) } as ChatContextMessage];
const on = { brewContextIncludePriorBrews: true };

// The ceiling is 15 % of 10,000, so 1500 tokens. The default count takes two of three summaries,
// and both are then cut to 2333 characters instead of one being dropped. The one dropped is the
// one over the count.
test("long summaries are shortened until they fit", () => {
	const priorBrews = brews(3, 6000);
	expect(resolveBrewContext({ settings: on, priorBrews, inputBudgetTokens: 10_000 })).toEqual({
		priorBrews: priorBrews.slice(0, 2),
		chatMessages: [],
		brewCharCap: 2333,
		brewFullCount: 2,
		ceilingTokens: 1500,
		attachedTokens: 1500,
		droppedBrewCount: 1,
		trimmed: ["count_cap", "brew_length"],
	});
});

const both = { ...on, brewContextIncludeLinkedChat: true };
const nothing = { priorBrews: [], chatMessages: [], droppedBrewCount: 0, trimmed: [] };
// With the default 15 %, budgets of 1400, 400 and 100 give ceilings of 210, 60 and 15 tokens, each
// forcing one step more. A budget of 6 gives 0.9, which is rounded down to no room at all.
test.each([
	["neither is wanted", { settings: {} }, nothing],
	["this note wants none", { settings: on, noteMode: 0 as const }, nothing],
	["only this note wants them", { noteMode: 1 as const }, { brewFullCount: 2, trimmed: ["count_cap"] }],
	[
		"none may be attached",
		{ settings: { ...both, brewContextPriorBrewCount: 0 } },
		{ priorBrews: [], chatMessages: chat(10), droppedBrewCount: 3, trimmed: ["count_cap"] },
	],
	[
		"there is no room",
		{ settings: both, inputBudgetTokens: 6 },
		{ ...nothing, droppedBrewCount: 3, trimmed: ["count_cap", "dropped_brews", "linked_chat"] },
	],
	[
		"the chat is too long",
		{ settings: both, chatMessages: chat(6000) },
		{ chatMessages: [], brewFullCount: 2, trimmed: ["count_cap", "linked_chat"] },
	],
	[
		"only the newest has room",
		{ settings: on, inputBudgetTokens: 1400, priorBrews: brews(2, 6000) },
		{ brewCharCap: 400, brewFullCount: 1, droppedBrewCount: 1, trimmed: ["brew_length", "dropped_brews"] },
	],
	[
		"only its title has room",
		{ settings: on, inputBudgetTokens: 400, priorBrews: brews(1, 6000) },
		{ brewFullCount: 0, droppedBrewCount: 0, trimmed: ["brew_length", "collapsed_to_titles"] },
	],
	[
		"not even that",
		{ settings: on, inputBudgetTokens: 100, priorBrews: brews(1, 6000) },
		{ priorBrews: [], trimmed: ["brew_length", "collapsed_to_titles", "dropped_brews"] },
	],
])("%s", (_case, change, expected) => {
	const note = { priorBrews: brews(3, 100), chatMessages: chat(10), inputBudgetTokens: 10_000 };
	const context = resolveBrewContext({ ...note, ...change });
	expect(context).toMatchObject(expected);
	// Holds in every row, whatever was trimmed.
	expect(context.attachedTokens).toBeLessThanOrEqual(context.ceilingTokens);
});

// 7.6 rounds to 8 and is then held at 5; 2.5 rounds up to 3. The text "3" is read as a number,
// while "x" falls back to the initial 15.
test.each([
	[{}, 2, 15],
	[{ brewContextPriorBrewCount: 7.6, brewContextBudgetPercent: 55 }, 5, 40],
	[{ brewContextPriorBrewCount: 2.5, brewContextBudgetPercent: -5 }, 3, 0],
	[{ brewContextPriorBrewCount: "3" as never, brewContextBudgetPercent: "x" as never }, 3, 15],
])("settings %j", (settings, priorBrewCount, budgetPercent) => {
	expect(normalizeBrewContextSettings(settings)).toMatchObject({ priorBrewCount, budgetPercent });
});
