// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import { createNotePicker } from "./notePicker.ts";

test("a deleted note can't be chosen any more", async () => {
	let remove: Parameters<AppBridge["onNoteDeleted"]>[0] = () => {};
	const { picker } = createNotePicker(
		standInBridge({
			getRecentNotesForPicker: async () => [1, 2].map((id) => ({ id, title: "" })) as never,
			onNoteDeleted: (listener) => {
				remove = listener;
				return () => {};
			},
		}),
	);
	await picker.getState().loadRecent();
	picker.getState().follow();
	remove({ id: 1 });
	expect(picker.getState().recent).toMatchObject([{ id: 2 }]);
});

test("a new note without a title gets one, and a refused one keeps what was typed", async () => {
	const saveNote = vi.fn<(title: string) => Promise<never>>(
		async (title) => ({ success: title === "New note", note: { id: 3, title } }) as never,
	);
	const { picker } = createNotePicker(standInBridge({ saveNote }));
	expect(await picker.getState().create()).toMatchObject({ id: 3 });
	picker.getState().setNewTitle("Choir");
	const [first, second] = await Promise.all([picker.getState().create(), picker.getState().create()]);
	expect([first, second, saveNote.mock.calls.length]).toEqual([null, null, 2]);
	expect(picker.getState()).toMatchObject({ newTitle: "Choir", isCreating: false });
});
