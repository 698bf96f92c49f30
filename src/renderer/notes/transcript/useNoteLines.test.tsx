// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { beforeEach, expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import { openTestStore } from "#testing/openTestStore.ts";
import { editNoteTranscript } from "#utils/transcript/applyTranscriptEdit.ts";
import type { NoteLines } from "./useNoteLines.ts";

// React looks for this flag when act is used and warns without it.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

let store: ReturnType<typeof openTestStore>["store"];
let noteId: number;
let recordingId: number | undefined;
/**
 * What the hook returned last; the probe component replaces it with each render, so a test must
 * read it again after an update.
 */
let note: NoteLines;
/** This window hears what the store has. */
let hear: () => Promise<void>;
let breakDisk: () => void;

beforeEach(async () => {
	// Makes the import further down load the hook and its bridge module anew for each test, after
	// window.appBridge has been replaced.
	vi.resetModules();
	const opened = openTestStore();
	store = opened.store;
	// From here on the database refuses updates of notes, while reading them still works.
	breakDisk = () =>
		opened.query("CREATE TRIGGER full BEFORE UPDATE ON notes BEGIN SELECT RAISE(ABORT, 'disk full'); END");
	noteId = store.saveNote("Plan", "").note.id;
	store.updateNote(noteId, { transcript: "One\n\nTwo\n\nThree" });
	recordingId = store.saveTranscription("One Two", null, { noteId }).id;
	const members: Partial<AppBridge> = {
		// The edit is applied to what the store has at this moment and not to the base, which is
		// how lines added in between can survive.
		editNoteTranscript: async (id, base, edited) => {
			const { transcript = null } = store.getNote(id) ?? {};
			const recordings = store.getTranscriptionsForNote(id);
			return store.updateNote(id, {
				transcript: editNoteTranscript(transcript, recordings, { base, edited }).transcript,
			});
		},
	};
	Object.defineProperty(window, "appBridge", { value: standInBridge(members), configurable: true });
	const { useNoteLines } = await import("./useNoteLines.ts");
	const Probe = ({ transcript }: { transcript: string | null }) => {
		// No recordings are passed, so after a save the ids on the lines come from the stored
		// transcript itself.
		note = useNoteLines({ id: noteId, transcript });
		return null;
	};
	const root = createRoot(document.createElement("div"));
	hear = () => act(async () => root.render(<Probe transcript={store.getNote(noteId)?.transcript ?? null} />));
	await hear();
});
const shown = () => note.lines.map(({ text }) => text).join();
const without = (text: string) => note.lines.filter((line) => line.text !== text);

test("an edit shows at once, and what was dictated meanwhile stays", async () => {
	// The hook isn't told of this yet: the base of the edit below has no "Four", and the store
	// does.
	store.appendDictationToNote(noteId, "Four");
	let saved = Promise.resolve();
	act(() => {
		saved = note.save(without("Two"), note.lines);
	});
	// Checked before the save is awaited, so these are the edited lines and not an answer of the
	// store.
	expect(shown()).toBe("One,Three");
	await act(() => saved);
	await hear();
	expect(shown()).toBe("One,Three,Four");
	// The words alone wouldn't tell any more.
	expect(note.lines.map(({ transcriptionId }) => transcriptionId)).toEqual([
		recordingId,
		undefined,
		undefined,
	]);
	// An edit is shown only as long as the transcript is the one it was made on, so this change
	// brings the store's lines back.
	store.updateNote(noteId, { transcript: "Another transcript" });
	await hear();
	expect(shown()).toBe("Another transcript");
});

test("two edits in a row are both kept", async () => {
	const first = note.lines;
	// The second edit builds on the first: second is Two and Three, and second[1] is Three. Both
	// saves start without a render in between, and the later one has the lines of the earlier as
	// its base.
	const second = without("One");
	await act(async () => {
		await Promise.all([note.save(second, first), note.save([second[1]!], second)]);
	});
	await hear();
	expect(shown()).toBe("Three");
});

test("an edit that can't be stored is taken back", async () => {
	breakDisk();
	// The failed save must do two things: reject with the store's message, and remove the edit, so
	// that "Two" is there again.
	await act(() => expect(note.save(without("Two"), note.lines)).rejects.toThrow("disk full"));
	expect(shown()).toBe("One,Two,Three");
});
