// @vitest-environment happy-dom
import { Editor } from "@tiptap/core";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { editorKit } from "#renderer/editor/editorKit.ts";
import { deliverEdits, EditorSession } from "#renderer/editor/editorSession.ts";
import { noteSaveStatusStore } from "#renderer/editor/noteSaveStatusStore.ts";
import { openTestStore } from "#testing/openTestStore.ts";
import type { NoteItem, NoteUpdates } from "#types/store.ts";
import { appendBrewChipMarkdown } from "#utils/brews/brewChipMarkdown.ts";
import { createOpenNote } from "./openNote.ts";

// The fake clock covers Date.now() as well as setTimeout, so a minute of typing passes without
// waiting and delays run in a repeatable order.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** The same numbers for the same seed. */
function dice(seed: number) {
	let state = seed;
	return (sides: number) => {
		// Math.imul multiplies in 32 bits without the rounding a plain product of this size would
		// suffer, and the mask keeps the state from being negative.
		state = (Math.imul(state, 1_103_515_245) + 12_345) & 0x7fffffff;
		// The lowest bits of such a generator repeat after a few steps, so they are dropped. With
		// seed 1 the state becomes 1103527590, the shift leaves 4310654, and a roll of 6 gives 2.
		return (state >>> 8) % sides;
	};
}

const nothingUnsaved = {
	keepUnsavedNote: () => {},
	getUnsavedNote: async () => null,
	getUnsavedNoteIds: async () => [],
};
const body = "First words.\n\n| a | b |\n|---|---|\n\n* one\n* two\n\nLast words.\n";

/** A note in a store that answers late and now and then refuses, its events on the same ordered stream, and an editor. */
async function openDesk(roll: (sides: number) => number) {
	const { store } = openTestStore();
	const { id } = store.saveNote("Plan", body).note;
	const heard: ((note: NoteItem) => void)[] = [];
	let streamEnd = 0;
	const arrive = (run: () => void) => {
		// Nothing arrives before what was sent earlier. If one message is due at 50 and another is
		// sent at 10 with a delay of 20, the second also waits until 50, and timers due together
		// run in the order they were set.
		streamEnd = Math.max(streamEnd, Date.now() + roll(60));
		setTimeout(run, streamEnd - Date.now());
	};
	const write = (updates: NoteUpdates, answer?: (result: { success: boolean; error?: string }) => void) => {
		// Only a write with an answer, which is a save of the open note, can be refused, about
		// once in six. The writes of others pass none and get through.
		if (answer && roll(6) === 0) return arrive(() => answer({ success: false, error: "database is locked" }));
		// The store changes at once, while the answer and then the event travel on the stream. In
		// the meantime the note's code works with an older state than the store has.
		const result = store.updateNote(id, updates);
		if (answer) arrive(() => answer(result));
		arrive(() => heard.forEach((hear) => hear(result.note as NoteItem)));
	};
	const note = createOpenNote(
		{
			getNote: async () => store.getNote(id),
			saveNote: async (...words) => store.saveNote(...words),
			// A save reaches the store up to 39 ms after it was sent, so a write of somebody else
			// can get in before it.
			updateNote: (_id, updates) =>
				new Promise((answer) => setTimeout(() => write(updates, answer), roll(40))),
			onNoteUpdated: (hear) => {
				heard.push(hear);
				return () => {};
			},
			onNoteDeleted: () => () => {},
			...nothingUnsaved,
		},
		deliverEdits,
	);
	await note.openNote(id);
	const editor = new Editor({ extensions: editorKit({ hasBrewChips: false }) });
	const session = new EditorSession(editor, body, note.onContentChange);
	// Closes the circle: typing goes from the session to the note, and what the note then shows,
	// changes by others included, goes back into the editor.
	note.store.subscribe(({ note: shown }) => session.take(shown?.content ?? ""));
	return { editor, write, note, id, stored: () => store.getNote(id) as NoteItem };
}

test.each([1, 2, 3])("a minute of typing while others write to the note, %i", async (seed) => {
	const roll = dice(seed);
	const { editor, write, stored } = await openDesk(roll);
	// The expected text of the three blocks that are typed into. It is changed along with the
	// editor and compared with the store at the end.
	const places = ["First words.", "two", "Last words."];
	const typeAt = (place: number) => {
		const words = places[place] as string;
		let end = 0;
		editor.state.doc.descendants((node, pos) => {
			// The block is looked up by its text because chips added by others may move it. A text
			// block's content begins one position after the block, so "two" at position p ends at
			// p + 4.
			if (node.isTextblock && node.textContent === words) end = pos + 1 + node.content.size;
		});
		const isMistake = roll(12) === 0;
		const letter = String.fromCharCode(97 + roll(26));
		places[place] = isMistake ? words.slice(0, -1) : words + letter;
		editor.view.dispatch(
			isMistake ? editor.state.tr.delete(end - 1, end) : editor.state.tr.insertText(letter, end),
		);
	};
	let place = 0;
	let chips = 0;
	let title = "Plan";
	// The end is fixed once, a minute ahead on the fake clock, and the loop moves that clock
	// itself by the pause after each letter.
	for (const end = Date.now() + 60_000; Date.now() < end; ) {
		if (roll(30) === 0) place = roll(3);
		typeAt(place);
		if (roll(25) === 0) {
			const chip = { brewId: ++chips, title: "Summary", createdAt: "2026-01-31 10:00:00" };
			write({ content: appendBrewChipMarkdown(stored().content, chip) });
		}
		if (roll(40) === 0) write({ transcript: `dictated ${roll(1000)}` });
		if (roll(60) === 0) write({ title: (title = `Plan ${roll(1000)}`) });
		// Mostly 60 to 259 ms between letters, and about once in ten a pause of up to 3 seconds,
		// so saves fall both into the typing and into the gaps.
		await vi.advanceTimersByTimeAsync(roll(10) === 0 ? roll(3000) : 60 + roll(200));
	}
	// Time without typing, in which refused saves can be repeated and the last events arrive.
	await vi.advanceTimersByTimeAsync(120_000);

	const { content, title: storedTitle } = stored();
	const [first, second, last] = places;
	// Chips may have landed at different places, so the words are compared without them.
	const words = content.replace(/\n\n\[brew:.*\]/g, "");
	expect(words).toBe(`${first}\n\n| a | b |\n|---|---|\n\n* one\n* ${second}\n\n${last}\n`);
	const found = Array.from(content.matchAll(/\[brew:(\d+)/g), ([, id]) => Number(id));
	// Each chip must be there exactly once: a lost one leaves a gap in 1 to chips, a doubled one
	// makes the list longer.
	expect(found.sort((one, other) => one - other)).toEqual(
		Array.from({ length: chips }, (_, index) => index + 1),
	);
	expect(storedTitle).toBe(title);
});

test("a letter every 50 ms, without a pause: it is stored within seconds, and other words don't stick to it", async () => {
	// The roll is 1 each time and never 0, so no save is refused and the delays are constant.
	const { editor, note, id, stored } = await openDesk(() => 1);
	const type = async (letters: string) => {
		for (const letter of letters) {
			// The end of the document's content lies behind its last paragraph; one position less
			// is inside it, after its last letter.
			editor.view.dispatch(editor.state.tr.insertText(letter, editor.state.doc.content.size - 1));
			await vi.advanceTimersByTimeAsync(50);
		}
	};
	// 150 letters at 50 ms each, so 7.5 seconds without a longer pause. A save that waited for one
	// wouldn't have stored anything by the next line.
	await type(" more".repeat(30));
	expect(stored().content).toContain("Last words. more more more more more");
	const isCalledSaved = () => noteSaveStatusStore.getState().savedAt !== null;
	// The store may or may not have the last letters by now; what matters is that the status says
	// the same as the store.
	expect(isCalledSaved()).toBe(stored().content.endsWith(" more".repeat(30)));
	await type(" end");
	// Not awaited, and sent right after the last letter, so the added paragraph meets words that
	// were only just typed.
	void note.changeNote(id, ({ content }) => ({ content: `${content.trimEnd()}\n\nSpoken` }));
	await vi.advanceTimersByTimeAsync(5000);
	expect(stored().content).toMatch(/more end\n\nSpoken$/);
	expect(isCalledSaved()).toBe(true);
});

test.each([
	["one two ", "three four", "New one two three 4", "and ", "New one two and three 4"],
	["来週", "椅子を買う。", "再来週椅子を探す。", "新しい", "再来週新しい椅子を探す。"],
])("the caret stays behind %s when others change the words around it", (before, behind, told, typed, now) => {
	const editor = new Editor({ extensions: editorKit({ hasBrewChips: false }) });
	const session = new EditorSession(editor, before + behind, () => {});
	// Position 1 is before the first letter of the paragraph: "one two " has 8 letters, so 9 is
	// right before "three".
	editor.commands.setTextSelection(before.length + 1);
	session.take(told);
	// Typed at the caret without setting it again, so the words land in the expected place only if
	// take has moved the caret along with the text around it.
	editor.view.dispatch(editor.state.tr.insertText(typed));
	expect(editor.getText()).toBe(now);
	session.close();
});

test("words of a note that another program deletes wait for room on the disk", async () => {
	const { store } = openTestStore();
	const { id } = store.saveNote("Plan", "Half").note;
	let isFull = true;
	// Replaced by the listener that the note registers, so the test can report the deletion
	// itself.
	let tellDeleted = (_deleted: { id: number }) => {};
	const note = createOpenNote(
		{
			getNote: async () => store.getNote(id),
			saveNote: async (...words) => {
				if (isFull) throw new Error("database or disk is full");
				return store.saveNote(...words);
			},
			// Claims success but stores nothing, so the words found at the end must have come
			// through saveNote.
			updateNote: async () => ({ success: true }),
			onNoteUpdated: () => () => {},
			onNoteDeleted: (hear) => {
				tellDeleted = hear;
				return () => {};
			},
			...nothingUnsaved,
		},
		() => {},
	);
	await note.openNote(id);
	note.onContentChange("Half a sentence");
	store.deleteNote(id);
	tellDeleted({ id });
	// Any attempt to save in these 20 seconds fails; the words must be kept until one after them
	// succeeds.
	await vi.advanceTimersByTimeAsync(20_000);
	isFull = false;
	await vi.advanceTimersByTimeAsync(20_000);
	// One note and no more: repeated attempts mustn't leave copies, and the deleted note stays
	// deleted.
	expect(store.getNotes().map(({ content }) => content)).toEqual(["Half a sentence"]);
});
