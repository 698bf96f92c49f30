import { expect, test } from "vitest";
import { fileTitle } from "./fileTitle.ts";
import { plainNoteText } from "./plainNoteText.ts";

test("text without marks and addresses", () => {
	const markdown =
		"## Plan\n\n> **Ship** it, see [the list](https://x.y/a_b) and ![a chart](c.png)![](d.png) in snake_case";
	expect(plainNoteText(markdown)).toBe("Plan\n\nShip it, see the list and a chart in snakecase");
	expect(plainNoteText("**5** \\* 3, x\\=\\=1 <https://x.y/a>")).toBe("5 * 3, x==1 https://x.y/a");
	expect(plainNoteText(null)).toBe("");
});

test.each([
	["a/b: c", "a-b- c"],
	["", "Untitled"],
])("the file of a note titled %j", (title, expected) => {
	expect(fileTitle(title)).toBe(expected);
});
