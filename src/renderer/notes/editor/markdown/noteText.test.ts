// @vitest-environment happy-dom
import { getSchema } from "@tiptap/core";
import { EditorState } from "@tiptap/pm/state";
import { expect, test } from "vitest";
import { editorKit } from "#renderer/notes/editor/editorKit.ts";
import { NoteText } from "./noteText.ts";

const schema = getSchema(editorKit({ hasBrewChips: true }));

/** Bodies as stores hold them. A letter is typed behind "here". */
test.each([
	["a table", "Text\n\n| Name | Role |\n|------|------|\n| Ann  | here |\n\nEnd\n"],
	["a picture", 'Look: ![a chart](https://example.org/c.png "Chart") here\n\n![x](y.png)\n'],
	["an odd list", "*   a\n*   here\n\n    second paragraph\n*   c\n\n\n1) x\n1) y\n"],
	["equal numbers", "1. a\n1. here\n1. c\n"],
	["Windows line ends", "One\r\nhere\r\n\r\n- a\r\n- b\r\n\r\n\r\n\r\nEnd\r\n"],
	["deep headings", "Title\n=====\n\n#### here\n##### Five\ntext right below\n"],
	["a list right below its text", "Agenda:\n- one\n- here\n## Next\n1. x\n"],
	["mixed tasks", "- [ ] task\n- here\n- [X] done\n  - [ ] sub\n\n[brew:7|Plan|2026-01-31]\n"],
	["signs without a meaning", "get_note_by_id, array[0], a * b, 2 == 2, #tag here\n\n\\*not bold\\*\n"],
	["links by name", 'See [the docs][d] here.\n\n[d]: https://example.org "Docs"\n\n\n\n\nEnd'],
	["markup", "Text <b>here</b> &copy; __bold__ _x_\n\n<div>\nblock\n</div>\n"],
	["code", "~~~js\nconst a = `x`;\n~~~\n\n    indented\n\n> quoted\nhere\n\n***\n"],
])("%s keeps its spelling, letter by letter", (_case, markdown) => {
	const text = new NoteText(schema);
	const doc = text.read(markdown);
	expect(text.write(doc)).toBe(markdown);
	let end = 0;
	doc.descendants((node, pos) => {
		if (node.text?.includes("here")) end = pos + node.text.indexOf("here") + 4;
	});
	const state = EditorState.create({ doc });
	const typed = state.apply(state.tr.insertText("!", end)).doc;
	expect(text.write(typed)).toBe(markdown.replace("here", "here!"));
	// Undoing makes equal blocks, not the same ones.
	expect(text.write(schema.nodeFromJSON(doc.toJSON()))).toBe(markdown);
});
