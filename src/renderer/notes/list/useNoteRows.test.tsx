// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import type { NoteItem } from "#types/store.ts";
import { findsTyped } from "#utils/notes/typedWords.ts";

// React expects this flag where act is used, and warns without it.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
// The search pauses for 100 ms before it asks; with fake timers the test steps over that pause
// exactly.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const note = (id: number, title: string, folder_id = 1) =>
	({ id, title, content: "", folder_id, parent_note_id: null }) as NoteItem;

test("what is searched for follows its notes and the workspace", async () => {
	const inOlderSummary = new Map([["A planet", "Dabrowski"]]);
	const stored = [note(1, "Plan A"), note(2, "Plan B"), note(3, "Plan C", 2), note(4, "A planet", 2)];
	const inFolder = (folderId?: number | null) =>
		stored.filter(({ folder_id }) => !folderId || folder_id === folderId);
	// The store of notes listens as well
	const onNoteDeleted = vi.fn<AppBridge["onNoteDeleted"]>(() => () => {});
	// The mocks record each listener, and the tell functions below call all of them, as a real
	// event would. The returned stop does nothing, so listeners stay registered.
	const onNoteUpdated = vi.fn<AppBridge["onNoteUpdated"]>(() => () => {});
	const onNoteAdded = vi.fn<AppBridge["onNoteAdded"]>(() => () => {});
	const tellAdded = (added: NoteItem) => onNoteAdded.mock.calls.forEach(([hear]) => hear(added));
	const tellDeleted = (id: number) => onNoteDeleted.mock.calls.forEach(([hear]) => hear({ id }));
	const tellUpdated = (changed: NoteItem) => onNoteUpdated.mock.calls.forEach(([hear]) => hear(changed));
	const members = standInBridge({
		// The list gets only the first note of a folder. The others can appear only through
		// searchNotes, which shows the two sources apart.
		getNotes: async (_type, _limit, folderId) => inFolder(folderId).slice(0, 1),
		searchNotes: async (query, _limit, folderId) =>
			inFolder(folderId).filter(({ title }) =>
				findsTyped(query)(`${title} ${inOlderSummary.get(title) ?? ""}`),
			),
		onNoteAdded,
		onNoteDeleted,
		onNoteUpdated,
	});
	// Stands before the dynamic imports, so that the modules find the bridge when they load; a
	// static import would run earlier.
	Object.defineProperty(window, "appBridge", { value: members, configurable: true });
	const { openWorkspace, setActiveNoteId } = await import("#renderer/notes/notesStore.ts");
	const { useNoteRows } = await import("./useNoteRows.ts");
	let list!: ReturnType<typeof useNoteRows>;
	// A hook needs a component to run in; this one draws nothing and hands the latest result to
	// the test.
	const Probe = () => {
		list = useNoteRows();
		return null;
	};
	const shown = () => list.rows.map((row) => row.note.title);
	await act(() => openWorkspace(null));
	await act(async () => createRoot(document.createElement("div")).render(<Probe />));
	expect(shown()).toEqual(["Plan A"]);

	await act(async () => {
		list.search("plan ");
		await vi.advanceTimersByTimeAsync(100);
	});
	// Plan A is in the list already; the other three come from the search, across both folders.
	expect(shown()).toEqual(["Plan A", "Plan B", "Plan C", "A planet"]);
	// Only the listeners hear of the deletions. The array stored keeps both notes, so a repeated
	// search finds Plan A and Plan B again, as expected further down.
	act(() => tellDeleted(1));
	act(() => tellDeleted(2));
	await act(async () => {
		stored[2] = note(3, "Budget", 2);
		// The update makes the hook search again. Note 3 no longer contains "plan", so it must
		// leave the results.
		tellUpdated(stored[2]);
		await vi.advanceTimersByTimeAsync(100);
	});
	expect(shown()).not.toContain("Budget");
	await act(async () => {
		list.search("dabrowski");
		await vi.advanceTimersByTimeAsync(100);
	});
	expect(shown()).toEqual(["A planet"]);
	await act(async () => list.search("plan"));
	await act(async () => {
		// This note is in no stored result and doesn't match either; its arrival only triggers the
		// repeated search.
		tellAdded(note(5, "Another"));
		await vi.advanceTimersByTimeAsync(100);
	});
	expect(shown()).toEqual(["Plan A", "Plan B", "A planet"]);
	await act(async () => {
		await openWorkspace(1);
		await vi.advanceTimersByTimeAsync(100);
	});
	// A planet belongs to folder 2 and drops out when workspace 1 opens.
	expect(shown()).toEqual(["Plan A", "Plan B"]);
	// No timer is advanced from here on: the rows must follow the new query at once, from notes
	// already at hand, with the words in any order.
	act(() => list.search("b plan"));
	expect(shown()).toEqual(["Plan B"]);
	act(() => tellUpdated(note(2, "Café Müller’s plan")));
	// Quotes, a comma, a straight apostrophe and missing accents must not prevent the match.
	act(() => list.search(`"cafe muller's" plan,`));
	expect(shown()).toEqual(["Café Müller’s plan"]);

	// Put first because getNotes gives out one note only. The new note doesn't match the standing
	// query, and as it is active and to be written into, the hook ends the search and the list
	// shows it.
	stored.unshift(note(6, "New note"));
	act(() => {
		tellAdded(note(6, "New note"));
		setActiveNoteId(6, { isToBeWritten: true });
	});
	expect(shown()).toContain("New note");
});
