/*
 * Checks the way from a note's Markdown to the messages that Slack gets. markdownToMrkdwn writes
 * the source with Slack's signs, chunkMrkdwn parts such text, and appendPushFooter works on the
 * resulting list. The steps are tested apart, so the chunk tests write Slack's signs directly.
 * Most lengths here rest on the default limits, 2800 for a message and 4000 for a block of code,
 * and change with them.
 */
import { expect, test } from "vitest";
import { appendPushFooter, chunkMrkdwn, markdownToMrkdwn } from "./slackMarkdown.ts";

test.each([
	// What the note editor stores.
	["*really*", "_really_"],
	["***really***", "_*really*_"],
	["**Note: *very* big**", "*Note: _very_ big*"],
	["**a** ==c== ~~d~~ ==**e** f==", "*a* *c* ~d~ *e f*"],
	["**two\nlines**", "*two*\n*lines*"],
	["re**import**ant, これは**重要**です", "re\u200b*import*\u200bant, これは\u200b*重要*\u200bです"],
	["यह हिन्दी**शब्द**", "यह हिन्दी\u200b*शब्द*"],
	["[the article](<https://a.b/Slack_(software)>)", "<https://a.b/Slack_(software)|the article>"],
	["[**plan** b](https://a.b) [`x`](https://a.b)", "*<https://a.b|plan b>* <https://a.b|x>"],
	["\\_\\_init\\_\\_ 2026\\. was \\<b>", "__init__ 2026. was &lt;b&gt;"],
	["a\n\\\nb", "a\n\nb"],
	["5 * 3 * 2 == x_y &copy;", "5 * 3 * 2 == x_y ©"],
	["Todo:\n- a\n  more\n  - [ ] open\n\n- [x] done", "Todo:\n• a\n  more\n  ☐ open\n\n☑ done"],
	["- a\n- \nbelow", "• a\n\nbelow"],
	["> quote\n>\n> 1. one\n> 2. two", "&gt; quote\n&gt; \n&gt; 1. one\n&gt; 2. two"],
	["She said:\n\n> a\n\nb", "She said:\n\n&gt; a\n\nb"],
	[
		"Sources:\n\n[1]: https://a.b/?x&y\n[2]: c\n\n\n- d\n\n[Bob]: no\n",
		"Sources:\n\n[1]: https://a.b/?x&amp;y\n[2]: c\n\n\n• d\n\n[Bob]: no",
	],
	["a\n\n[brew:4|Summary|2026-03-01]\n\nb", "a\n\nb"],
	["```js\n# a & **b**\n```", "```js\n# a & **b**\n```"],
	["`x < y` `a<b>` `&amp;` ``a`b``", "`x < y` `a&lt;b>` `&amp;amp;` a`b"],
	// What others write.
	["## Hi", "*Hi*"],
	["##  ", ""],
	["####### Hi", "####### Hi"],
	["## Plan *b* ", "*Plan _b_*"],
	["### **In short** and *more*", "*In short and _more_*"],
	["  - [ ] open", "  ☐ open"],
	["- [X] done", "☑ done"],
	["- [x]done", "• [x]done"],
	["+ item", "• item"],
	["_ _ _", "──────────"],
	["| a | b |\n|---|---|\n| 1 | 2 |", "| a | b |\n|---|---|\n| 1 | 2 |"],
	["a < b & c", "a &lt; b &amp; c"],
	["a == b == c, ===d===", "a == b == c, ===d==="],
	['[site](https://a.b/?x=1&y=2 "title")', "<https://a.b/?x=1&amp;y=2|site>"],
	["![](https://a.b/c.png) [](https://a.b)", "<https://a.b/c.png> <https://a.b>"],
	["https://a.b/__init__.py", "https://a.b/__init__.py"],
])("%j", (markdown, expected) => {
	expect(markdownToMrkdwn(markdown)).toBe(expected);
});

test.each([
	"<!channel> <@U1>",
	"[all](!channel) ![all](!here) [she](@U1) [there](#C1)",
	"`<!channel>`",
	"```\n<@U1>\n```",
	"[x](`<!here>`)",
	"\u00000\u0000 `<!here>`",
])("%j calls nobody", (markdown) => {
	// The words may stay readable, as in "all (!channel)"; what must not remain is a bare < right
	// before one of these signs.
	expect(markdownToMrkdwn(markdown)).not.toMatch(/<[!@#]/);
});

const letters = (count: number) => "a".repeat(count);
// Lengths are taken after trimming. For "a line that ends late enough" the break at 2000 lies past
// half the limit, so the cut falls there; the rest begins with that break, which takes one of the
// next 2800 units and leaves 2799, then 200.
test.each<[string, string, number[]]>([
	["one message holds", letters(2800), [2800]],
	["blank lines part", `${letters(2000)}\n\n\n${letters(700)}\n\n${letters(200)}`, [2702, 200]],
	["a long paragraph", letters(5000), [2800, 2200]],
	["a line that ends late enough", `${letters(2000)}\n${letters(2999)}`, [2000, 2799, 200]],
	["one that ends too early", `${letters(1000)}\n${letters(3999)}`, [2800, 2200]],
	[
		"code stays whole",
		`${letters(10)}\n\n\`\`\`${letters(3000)}\n\n${letters(10)}\`\`\`\nend`,
		[10, 3018, 3],
	],
	["a mark of code that never ends", `\`\`\`${letters(2000)}\n\n${letters(2000)}`, [2003, 2000]],
	["a line of many words", "word ".repeat(1000), [2799, 2199]],
	["words of one format", `${"word ".repeat(500)}*${"bold ".repeat(100)}words*`, [2499, 507]],
	["names with such signs", `${"word ".repeat(500)}my_name ${"word ".repeat(100)}your_name`, [2797, 219]],
	["nothing", "", []],
])("%s", (_case, text, lengths) => {
	expect(chunkMrkdwn(text).map(({ length }) => length)).toEqual(lengths);
});

test.each(["😀", "&amp;", "<https://a.b|a link>"])("no message ends within %s", (piece) => {
	// A cut at 20 would fall inside the piece, which starts at 19, so it moves back to 19. The
	// link is 20 long, just short enough to be kept whole.
	expect(chunkMrkdwn(letters(19) + piece + letters(20), 20)[0]).toBe(letters(19));
});

test("code that Slack doesn't take in one message is parted between lines", () => {
	const lines = Array.from({ length: 200 }, (_, line) => `step ${line} ${"*".repeat(30)}`);
	const chunks = chunkMrkdwn(`\`\`\`sh\n${lines.join("\n")}\n\`\`\``);
	expect(chunks).toHaveLength(2);
	for (const chunk of chunks) {
		expect(chunk.length).toBeLessThanOrEqual(4000);
		// The language stays with the first part. That part is cut before a line break, so its
		// closing fence follows the stars directly.
		expect(chunk).toMatch(/^```(?:sh)?\nstep[^`]+\*\n?```$/);
	}
	const inOrder = chunks.flatMap((chunk) => chunk.split("\n").filter((line) => line.startsWith("step")));
	// With that fence taken off its last line, the parts must give back each line whole and in
	// order.
	expect(inOrder.map((line) => line.replace("```", ""))).toEqual(lines);
});

test("the footer ends the last message, or follows it where there is no room", () => {
	expect(appendPushFooter(["a", "b"], "https://c.d")).toEqual([
		"a",
		"b\n\n_Powered by ORVASI <https://c.d|Corvalen>_",
	]);
	// The blank line and the footer would go past 2800, so it becomes a message of its own;
	// without an address the name is plain text.
	expect(appendPushFooter([letters(2800)], "")).toEqual([letters(2800), "_Powered by ORVASI Corvalen_"]);
	expect(appendPushFooter([], "")).toEqual([]);
});
