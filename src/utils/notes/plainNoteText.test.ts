import { expect, test } from "vitest";
import { fileTitle } from "./fileTitle.ts";
import { plainNoteText } from "./plainNoteText.ts";

test.each([
	["## Plan\n\n> **Ship** it, see [the list](https://x.y/a_b)", "Plan\n\nShip it, see the list"],
	["![a chart](c.png)![](d.png) in snake_case", "a chart in snake_case"],
	["5 * 3 * 2, rm *.log, C# is `a == b`", "5 * 3 * 2, rm *.log, C# is a == b"],
	["**5** \\* 3, x\\=\\=1 <https://x.y/a>", "5 * 3, x==1 https://x.y/a"],
	["- [ ] *milk*\n  1. eggs\n\n> - two\n> words", "- [ ] milk\n  1. eggs\n\n- two\nwords"],
	["```js\nlet a = 1;\n```\nEnd", "let a = 1;\nEnd"],
	[null, ""],
])("%j reads %j", (markdown, text) => {
	expect(plainNoteText(markdown)).toBe(text);
});

test.each([
	["a/b: c", "a-b- c"],
	["", "Untitled"],
])("the file of a note titled %j", (title, expected) => {
	expect(fileTitle(title)).toBe(expected);
});
