import { expect, test } from "vitest";
import { appendPushFooter, chunkMrkdwn, markdownToMrkdwn } from "./slackMarkdown.ts";

test.each([
	["## Hi", "*Hi*"],
	["##", "##"],
	["##  ", ""],
	["####### Hi", "####### Hi"],
	["### **In short** and more", "*In short and more*"],
	["  - [ ] open", "  ☐ open"],
	["- [X] done", "☑ done"],
	["- [x]done", "• [x]done"],
	["+ item", "• item"],
	["1. item", "1. item"],
	["---", "──────────"],
	["_ _ _", "──────────"],
	["- - -", "• - -"],
	["> quote", "&gt; quote"],
	["a < b `x < y` & c", "a &lt; b `x < y` &amp; c"],
	["```js\n# a & **b**\n```", "```js\n# a & **b**\n```"],
	["**a** __b__ ==c== ~~d~~ _e_", "*a* *b* *c* ~d~ _e_"],
	["a == b == c, ===d===", "a == b == c, ===d==="],
	['[site](https://a.b/?x=1&y=2 "title")', "<https://a.b/?x=1&amp;y=2|site>"],
	["![](https://a.b/c.png) [](https://a.b)", "<https://a.b/c.png> <https://a.b>"],
	["[guide](https://a.b/__init__.py)", "<https://a.b/__init__.py|guide>"],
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
	expect(markdownToMrkdwn(markdown)).not.toMatch(/<[!@#]/);
});

const letters = (count: number) => "a".repeat(count);
test.each<[string, string, number[]]>([
	["one message holds", letters(2800), [2800]],
	["blank lines part", `${letters(2000)}\n\n\n${letters(700)}\n\n${letters(200)}`, [2702, 200]],
	["a long paragraph", letters(5000), [2800, 2200]],
	["a line that ends late enough", `${letters(2000)}\n${letters(2999)}`, [2000, 2799, 200]],
	["one that ends too early", `${letters(1000)}\n${letters(3999)}`, [2800, 2200]],
	[
		"code stays whole",
		`${letters(10)}\n\n\`\`\`${letters(5000)}\n\n${letters(10)}\`\`\`\nend`,
		[10, 5018, 3],
	],
	["a mark of code that never ends", `\`\`\`${letters(2000)}\n\n${letters(2000)}`, [2003, 2000]],
	["nothing", "", []],
])("%s", (_case, text, lengths) => {
	expect(chunkMrkdwn(text).map(({ length }) => length)).toEqual(lengths);
});

test.each(["😀", "&amp;", "<https://a.b|link>"])("no message ends within %s", (piece) => {
	expect(chunkMrkdwn(letters(19) + piece + letters(20), 20)[0]).toBe(letters(19));
});

test("the footer ends the last message, or follows it where there is no room", () => {
	expect(appendPushFooter(["a", "b"], "https://c.d")).toEqual([
		"a",
		"b\n\n_Powered by ORVASI <https://c.d|Corvalen>_",
	]);
	expect(appendPushFooter([letters(2800)], "")).toEqual([letters(2800), "_Powered by ORVASI Corvalen_"]);
	expect(appendPushFooter([], "")).toEqual([]);
});
