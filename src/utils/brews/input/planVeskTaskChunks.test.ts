/*
 * Follows long material through the planner: accepted whole, refused, or split into parts that
 * repeat what they share. The last tests check the two helpers below it, atomize for cutting text
 * into units and packUnits for grouping these under a budget.
 */
import { expect, test } from "vitest";
import type { ChatContextMessage, NoteBrew } from "#types/store.ts";
import { estimateTokens } from "#utils/reasoning/contextBudget.ts";
import { atomize, packUnits } from "./packUnits.ts";
import { planVeskTaskChunks } from "./planVeskTaskChunks.ts";

/**
 * Equal lengths keep the grouping regular, and the number in front tells which line ended up
 * where.
 */
const line = (number: number) => `${number} `.padEnd(96, "x");
const lines = (count: number) => Array.from({ length: count }, (_, at) => line(at + 1)).join("\n");
/**
 * Below the default cap of 4000 characters, so its text stays whole until the planner takes it
 * away.
 */
const brew = { action_name: "A", created_at: "now", content: "b".repeat(2000) } as NoteBrew;
const long = { rawContent: "n".repeat(960), transcriptBlock: lines(200) };

test("a note that fits goes as it is, however small the model", () => {
	// The whole text is measured before the minimum of 256 tokens is, so budgets of 60 and even 0
	// pass if the text fits.
	const plan = planVeskTaskChunks({ rawContent: "x".repeat(100), inputBudgetTokens: 60 });
	const chunks = [`## Note Text (pre-context — build on this)\n${"x".repeat(100)}`];
	expect(plan).toEqual({ ok: true, chunks, degraded: [] });
	expect(planVeskTaskChunks({ inputBudgetTokens: 0 })).toEqual({ ok: true, chunks: [], degraded: [] });
});

// At 1000 tokens the groups are packed first and then counted, which is how the refusal knows that
// 11 are needed.
test.each([
	[1000, { reason: "too_large", requiredChunks: 11, maxChunks: 8 }],
	[255, { reason: "context_too_small", inputBudgetTokens: 255, minimumTokens: 256 }],
])("a long note and %i tokens of room", (inputBudgetTokens, refusal) => {
	expect(planVeskTaskChunks({ ...long, inputBudgetTokens })).toEqual({ ok: false, ...refusal });
});

test("parts repeat the body and overlap by two lines", () => {
	const plan = planVeskTaskChunks({ ...long, inputBudgetTokens: 4000 });
	const [first = "", second = ""] = plan.ok ? plan.chunks : [];
	expect(plan).toMatchObject({ ok: true, degraded: [], chunks: [first, second] });
	const end = (part: number) =>
		`\n\n(Part ${part} of 2 — partial source material; the other parts cover the rest.)`;
	expect(first.endsWith(`\n${line(120)}${end(1)}`)).toBe(true);
	expect(second).toContain(`${long.rawContent}\n\n## Conversation / Transcript\n${line(119)}\n`);
	expect(second.endsWith(`\n${line(200)}${end(2)}`)).toBe(true);
});

// Shared material may take 400 of the 1000 tokens. One summary fits once it is a mere title; 120
// titles still don't and are dropped. A body of 60 lines is too much even alone, so both steps are
// used up before it is cut.
test.each([
	["lose their text first", { rawContent: "n", transcriptBlock: lines(40) }, 1, ["prior_brews_collapsed"]],
	["then go", { rawContent: "n", transcriptBlock: lines(40) }, 120, ["prior_brews_collapsed", "prior_brews"]],
	[
		"and a long body is cut",
		{ rawContent: lines(60) },
		1,
		["prior_brews_collapsed", "prior_brews", "note_split"],
	],
])("earlier summaries %s", (_case, material, count, degraded) => {
	const priorBrews = Array.from({ length: count }, () => brew);
	const plan = planVeskTaskChunks({ ...material, priorBrews, inputBudgetTokens: 1000, brewFullCount: count });
	expect(plan).toMatchObject({ ok: true, degraded });
	// Measures the finished chunk, so the margin has to cover the headings and the part line too.
	for (const chunk of plan.ok ? plan.chunks : []) expect(estimateTokens(chunk)).toBeLessThanOrEqual(1000);
});

test("a long message comes as several of the same person", () => {
	const message = { role: "user", content: lines(20) } as ChatContextMessage;
	const plan = planVeskTaskChunks({ chatMessages: [message], inputBudgetTokens: 400 });
	const [first] = plan.ok ? plan.chunks : [];
	// Each line became a unit of its own that keeps the message's role, so the label is repeated.
	expect(first).toContain(`User: ${line(1)}\nUser: ${line(2)}\n`);
});

test("lines are cut at sentences, and these only within words", () => {
	// Empty lines stay as units, whereas the spaces between sentences vanish with the cut.
	expect(atomize("One.\r\n\nTwo two. Three!  Four 😀😀😀😀", 3)).toEqual([
		"One.\r",
		"",
		"Two two.",
		"Three!",
		"Four 😀😀",
		"😀😀",
	]);
	expect(atomize("新しい机を買う", 3)).toEqual(["新しい", "机を買", "う"]);
	// A slice that would end inside 😀 stops before it, and the next starts there, so no character
	// is lost.
	expect(atomize("abcdefgh😀x", 3)).toEqual(["abcdefgh", "😀x"]);
	expect(atomize(null, 3)).toEqual([]);
});

test("a group may be full to the last token and carry half of that", () => {
	// 4+2+2 fills the budget of 8. Its last two make 4, just half, so both are carried. Of the
	// next group's 2 and 4 only the 2 fits that half, which gives 2 and 5.
	const units = [4, 2, 2, 4, 5, 5].map((tokens) => ({ tokens }));
	const sizes = packUnits(units, 8).map((group) => group.map(({ tokens }) => tokens));
	expect(sizes).toEqual([
		[4, 2, 2],
		[2, 2, 4],
		[2, 5],
		[2, 5],
	]);
});
