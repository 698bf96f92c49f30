/*
 * Feeds Markdown and HTML pictures to picturesAsLinks and compares the exact text that comes back,
 * including code, which must stay untouched.
 */
import { expect, test } from "vitest";
import { picturesAsLinks } from "./picturesAsLinks.ts";

// "Look![1]" has no definition below it, so its sign is escaped rather than removed. In the table
// row the cell border ends what looks like code, so that picture does become a link.
test.each([
	["with words", "See ![the plan](http://a.test/p.png).", "See [the plan](http://a.test/p.png)."],
	["without words", "![ ](http://a.test/p?d=x)", "[http://a.test/p?d=x](http://a.test/p?d=x)"],
	["named below", "![x][1] ![][1]\n\n[1]: http://a.test", "[x][1] [1][1]\n\n[1]: http://a.test"],
	["that may be a source", "Look![1]", "Look\\![1]"],
	["of a page", '<IMG alt="x" src="http://a.test/p">', "[x](<http://a.test/p>)"],
	["of a page, without words", "!<img src=//a.test/p>", "[//a.test/p](<//a.test/p>)"],
	["that would be one without its sign", "!![x](http://a.test)", "[x](http://a.test)"],
	["without an address", "The <img> tag", "The &lt;img> tag"],
	["in code", "`![x](y)`\n\n```\n<img src=y>\n```", "`![x](y)`\n\n```\n<img src=y>\n```"],
	["behind code that has ended", "- ```\n![x](y)", "- ```\n[x](y)"],
	["in a cell", "|a|b|\n|-|-|\n|`|![x](y)`|", "|a|b|\n|-|-|\n|`|[x](y)`|"],
	["behind an escaped sign", "\\![x](y)", "\\![x](y)"],
])("a picture %s", (_case, markdown, expected) => {
	expect(picturesAsLinks(markdown)).toBe(expected);
});
