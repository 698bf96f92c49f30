import { expect, test } from "vitest";
import { withoutCodeMarks, withoutFence } from "./withoutFence.ts";

const INNER = "## Plan\n\n```sh\nls\n```\n- `a`";
const PLAIN = "## Plan\n\n```\nls\n```\n- `a`";
test.each([
	["a block of Markdown", `\`\`\`markdown\n${INNER}\n\`\`\``, INNER],
	["one without an end", `\`\`\`md\n${INNER}`, INNER],
	["one with code whose language isn't named", `\`\`\`markdown\n${PLAIN}\n\`\`\``, PLAIN],
	["one between remarks", `In short:\n\`\`\`markdown\n${INNER}\n\`\`\`\nMore?`, `In short:\n${INNER}\nMore?`],
	["a block without a language", "\n```\n- a\n```\n", "- a"],
])("%s is taken out of its wrapping", (_case, answer, text) => {
	expect(withoutFence(answer)).toBe(text);
});

test.each(["```js\na\n```", "Run:\n```\na\n```", "```\na\n```\nor\n```\nb\n```", INNER, "a ``` b", ""])(
	"%j stays",
	(answer) => expect(withoutFence(answer)).toBe(answer),
);

test.each([
	["a block", "```bash\nls\n```", "ls"],
	["one whose first line is indented", "~~~python\n\n\treturn a\n~~~\n", "\treturn a"],
	["a single piece", "`ls -l`", "ls -l"],
	["two pieces", "`ls` or `ls -l`", "`ls` or `ls -l`"],
	["a block behind a word", "Run:\n```bash\nls\n```", "Run:\n```bash\nls\n```"],
	["text", "Dear Sir or Madam,", "Dear Sir or Madam,"],
])("other programs get code as code: %s", (_case, answer, text) => {
	expect(withoutCodeMarks(answer)).toBe(text);
});
