/*
 * Each case lists the expected parts and joins them for the input, so the test also proves that no
 * character is lost. Blank lines belong to the part before them, and an unclosed fence keeps
 * everything after it together.
 */
import { expect, test } from "vitest";
import { splitMarkdown } from "./splitMarkdown.ts";

test.each([
	["nothing", [""]],
	["paragraphs", ["One\n\n", "Two\nlines\n\n", "# Three"]],
	["a list with blank lines", ["Before it\n\n", "- one\n\n  more\n\n- two\n\n", "After it"]],
	["a numbered list", ["1. one\n\n2. two\n\n", "After it"]],
	["code with blank lines", ["```js\na\n\nb\n```\n\n", "After it"]],
	["fences within a longer one", ["````\n```\n\na\n\n```\n````\n\n", "After it"]],
	["code that is still being written", ["See:\n\n", "```\na\n\nb"]],
	["links defined at the end", ["See [this][1].\n\nMore.\n\n[1]: https://example.org"]],
])("%s", (_case, parts) => {
	expect(splitMarkdown(parts.join(""))).toEqual(parts);
});
