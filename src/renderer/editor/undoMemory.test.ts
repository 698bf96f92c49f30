// @vitest-environment happy-dom
import { Editor } from "@tiptap/core";
import { expect, test } from "vitest";
import { editorKit } from "./editorKit.ts";
import { addEdit, deliverEdits, EditorSession } from "./editorSession.ts";

/** What an editor of its own makes of a text. */
function edit(undoKey: string, markdown: string, work: (editor: Editor) => void): string {
	const editor = new Editor({ extensions: editorKit({ hasBrewChips: true }) });
	let stored = markdown;
	const session = new EditorSession(editor, markdown, (text) => void (stored = text), undoKey);
	work(editor);
	session.close();
	editor.destroy();
	return stored.trim();
}
const list = "Shopping\n\n- **eggs**\n- milk";

test("a text that was cleared is there again after a look at another one, and so is what stood there before", () => {
	const longer = edit("a", list, ({ commands }) => commands.insertContentAt(1, "My "));
	const cleared = edit("a", longer, ({ commands }) => commands.clearContent(true));
	expect([longer, cleared]).toEqual([`My ${list}`, ""]);
	expect(edit("b", "Other", ({ commands }) => commands.undo())).toBe("Other");
	expect(edit("a", cleared, ({ commands }) => commands.undo())).toBe(longer);
	expect(edit("a", longer, ({ commands }) => commands.undo())).toBe(list);
	expect(edit("a", list, ({ commands }) => commands.undo())).toBe(list);
});

test.each([
	["the first", 1, 4],
	["the last", 6, 9],
])("%s line that was cleared is there again after a look at another text", (_case, from, to) => {
	const text = "One\n\nTwo";
	const cleared = edit(text + from, text, ({ commands }) => {
		commands.deleteRange({ from, to });
	});
	expect(edit(text + from, cleared, ({ commands }) => commands.undo())).toBe(text);
});

test("what was undone can be redone after a look at another text", () => {
	const longer = edit("e", list, ({ commands }) => commands.insertContentAt(1, "My "));
	const undone = edit("e", longer, ({ commands }) => commands.undo());
	expect(undone).toBe(list);
	expect(edit("e", undone, ({ commands }) => commands.redo())).toBe(longer);
});

test("what others wrote meanwhile stays, and is no edit of the user's", () => {
	edit("c", "One\n\nTwo", ({ commands }) => commands.insertContentAt(4, " more"));
	expect(edit("c", "One more\n\nTwo\n\nThree", ({ commands }) => commands.undo())).toBe(
		"One\n\nTwo\n\nThree",
	);
});

test("a list that the last editor made can be taken back, where the caret was; others keep their spelling", () => {
	const text = "* __one__\n* two\n\nlast";
	const made = edit("d", text, (editor) => {
		editor.commands.focus("end");
		editor.commands.toggleTaskList();
	});
	expect(made).toBe("* __one__\n* two\n\n- [ ] last");
	const longer = edit("d", made, (editor) => {
		editor.commands.undo();
		editor.commands.insertContent(" words");
	});
	expect(longer).toBe(`${text} words`);
	const withItem = edit("d", longer, (editor) => {
		editor.commands.setTextSelection(13);
		editor.commands.splitListItem("listItem");
	});
	expect(withItem).toBe("* __one__\n* two\n* \n\nlast words");
});

test("a letter typed after a look at another text stays where it was typed, also below a line that ends with a blank", () => {
	const text = edit("f", "", ({ commands }) => commands.insertContent("one <br>two"));
	expect(edit("f", text, ({ commands }) => commands.insertContentAt(6, "("))).toBe("one \n(two");
});

test("words whose format couldn't be written can be taken back after a look at another text", () => {
	const text = edit("g", "", (editor) => {
		editor.commands.splitBlock();
		editor.commands.insertContent("milk");
		editor.commands.toggleTaskList();
		editor.commands.insertContent("<i>.</i>");
	});
	expect(edit("g", text, ({ commands }) => commands.undo())).toBe("- [ ] milk");
});

test("what was written for the user can be undone and redone, also in a text that had no editor yet", () => {
	const cut = "- bread";
	addEdit("h", list, cut);
	expect(edit("h", cut, ({ commands }) => commands.undo())).toBe(list);
	expect(edit("h", list, ({ commands }) => commands.redo())).toBe(cut);
	const typed = edit("h", cut, (editor) => {
		editor.commands.insertContentAt(3, "white ");
		deliverEdits();
		addEdit("h", "- white bread", "- white bread\n\nEnd");
		editor.commands.insertContentAt(3, "good ");
	});
	expect(typed).toBe("- good white bread\n\nEnd");
	const undo = (before: string) => edit("h", before, ({ commands }) => commands.undo());
	expect(undo(typed)).toBe("- white bread\n\nEnd");
	expect(undo("- white bread\n\nEnd")).toBe("- white bread");
	expect(undo("- white bread")).toBe(cut);
	expect(undo(cut)).toBe(list);
});
