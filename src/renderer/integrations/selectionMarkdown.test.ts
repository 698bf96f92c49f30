// @vitest-environment happy-dom
import { Editor } from "@tiptap/core";
import { TextSelection } from "@tiptap/pm/state";
import { beforeAll, expect, test } from "vitest";
import { editorKit } from "#renderer/editor/editorKit.ts";
import { EditorSession } from "#renderer/editor/editorSession.ts";
import { refuseSelectionPush } from "#utils/integrations/selectionPush.ts";
import { getSelectionMarkdown } from "./selectionMarkdown.ts";

const BODY = `# The big plan

Buy **fresh bread** at the _corner_ &amp; [call](https://a.b/x_y "now") Ana

1) first thing
2) second thing

* milk \\*cold\\*
* eggs

- [ ] ask Ben
  - [x] about tiles
  - [ ] about lamps
- [ ] order

> quoted words

[brew:7|Summary|2026-01-31 10:00:00]

\`\`\`js
let a_b = 1;
let c = 2;
\`\`\`

Read [the article](<https://a.b/Slack_(software)>) &copy; 2026

Last line`;

let editor: Editor;
beforeAll(() => {
	editor = new Editor({ extensions: editorKit({ hasBrewChips: true }) });
	new EditorSession(editor, BODY, () => {});
});
/** From the first letters to the last ones, as somebody marks them. */
function mark(first: string, last: string): string {
	const { doc, tr } = editor.state;
	let [from, to] = [-1, -1];
	doc.descendants((node, pos) => {
		const text = node.text ?? "";
		if (from < 0 && text.includes(first)) from = pos + text.indexOf(first);
		if (to < 0 && text.includes(last)) to = pos + text.indexOf(last) + last.length;
	});
	editor.view.dispatch(tr.setSelection(TextSelection.create(doc, from, to)));
	return getSelectionMarkdown(editor);
}

test.each([
	["half a heading", "big", "plan"],
	["half of bold words", "bread", "at the"],
	["an entity and half a link", "corner", "ca"],
	["the second item of a numbered list", "second", "second thing"],
	["escaped signs in half an item", "ilk", "cold*"],
	["two lists and a quote", "eggs", "quoted"],
	["a task within another", "tiles", "tiles"],
	["tasks within another, and the next one", "about lamps", "order"],
	["half the lines of code", "let c", "= 2"],
	["what lies around a summary's mark", "words", "Last"],
	["half a link to an address with brackets, and a sign by its name", "article", "© 2026"],
	["all of it", "The big", "Last line"],
])("%s is found in its note", (_case, first, last) => {
	const passage = mark(first, last);
	expect(passage).not.toBe("");
	expect(passage).not.toContain("[brew:");
	expect(refuseSelectionPush(passage, BODY)).toBeNull();
});

test("a caret marks nothing", () => {
	editor.commands.setTextSelection(3);
	expect(getSelectionMarkdown(editor)).toBe("");
	expect(getSelectionMarkdown(null)).toBe("");
});

test.each([
	["other words", "fresh cake"],
	["other letters", "Fresh bread"],
	["an address that isn't there", "[call](https://evil.example)"],
	["words beside the mark of code", "```hello there\nlet c = 2;\n```"],
])("%s are refused", (_case, passage) => {
	expect(refuseSelectionPush(passage, BODY)).toBe("SELECTION_NOT_FOUND");
});

test.each([
	["nothing", undefined, BODY, "EMPTY_SELECTION"],
	["blanks only", " ".repeat(12_001), BODY, "EMPTY_SELECTION"],
	["marks only", "**", "a", "SELECTION_NOT_FOUND"],
	["the longest passage", "a".repeat(12_000), "a".repeat(12_001), null],
	["one letter more", "a".repeat(12_001), "a".repeat(12_001), "SELECTION_TOO_LONG"],
	["a note of marks of summaries", "a", "[brew:7|a|b]\n", "NOTE_EMPTY"],
])("%s", (_case, passage, body, refusal) => {
	expect(refuseSelectionPush(passage, body)).toBe(refusal);
});
