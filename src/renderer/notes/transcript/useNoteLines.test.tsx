// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { beforeEach, expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import { parseTranscriptSegments } from "#utils/transcript/storedTranscript.ts";
import type { NoteLines } from "./useNoteLines.ts";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

/** What the store has, and what this window has heard of it. */
let stored: string;
let note: NoteLines;
let hear: (transcript: string) => Promise<void>;
const updateNote =
	vi.fn<(id: number, changes: { transcript: string }) => Promise<{ success: boolean; error?: string }>>();

beforeEach(async () => {
	vi.resetModules();
	stored = "One\n\nTwo\n\nThree";
	updateNote.mockImplementation(async (_id, { transcript }) => {
		stored = transcript;
		return { success: true };
	});
	const members = {
		getNote: async () => ({ transcript: stored }),
		getTranscriptionsForNote: async () => [{ id: 7, text: "One Two", timestamp: "" }],
		updateNote,
	} as unknown as Partial<AppBridge>;
	Object.defineProperty(window, "appBridge", { value: standInBridge(members), configurable: true });
	const { useNoteLines } = await import("./useNoteLines.ts");
	const Probe = ({ transcript }: { transcript: string }) => {
		note = useNoteLines({ id: 1, transcript });
		return null;
	};
	const root = createRoot(document.createElement("div"));
	hear = (transcript) => act(async () => root.render(<Probe transcript={transcript} />));
	await hear(stored);
});
const shown = () => note.lines.map(({ text }) => text).join();
const without = (text: string) => note.lines.filter((line) => line.text !== text);

test("an edit shows at once, and what was dictated meanwhile stays", async () => {
	stored += "\n\nFour";
	let saved = Promise.resolve();
	act(() => {
		saved = note.save(without("Two"), note.lines);
	});
	expect(shown()).toBe("One,Three");
	await act(() => saved);
	await hear(stored);
	expect(shown()).toBe("One,Three,Four");
	// The words alone wouldn't tell any more.
	expect(parseTranscriptSegments(stored).map(({ transcriptionId }) => transcriptionId)).toEqual([
		7,
		undefined,
		undefined,
	]);
	await hear("Another transcript");
	expect(shown()).toBe("Another transcript");
});

test("two edits in a row are both kept", async () => {
	const first = note.lines;
	const second = without("One");
	await act(async () => {
		await Promise.all([note.save(second, first), note.save([second[1]!], second)]);
	});
	await hear(stored);
	expect(shown()).toBe("Three");
});

test("an edit that can't be stored is taken back", async () => {
	updateNote.mockResolvedValueOnce({ success: false, error: "disk full" });
	await act(() => expect(note.save(without("Two"), note.lines)).rejects.toThrow("disk full"));
	expect(shown()).toBe("One,Two,Three");
});
