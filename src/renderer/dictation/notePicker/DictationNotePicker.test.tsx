// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test("Enter takes the first note that fits what was typed, and none unasked", async () => {
	const notes = (...titles: string[]) => titles.map((title, index) => ({ id: index + 1, title }) as never);
	const searchNotes = vi.fn<(query: string) => Promise<never[]>>(async () => notes("Kitchen", "Kitten"));
	const getRecentNotesForPicker = async () => notes("Choir");
	Object.assign(window, { appBridge: standInBridge({ searchNotes, getRecentNotesForPicker }) });
	await import("#renderer/app/i18n.ts");
	const { DictationNotePicker } = await import("./DictationNotePicker.tsx");
	const onSelectNote = vi.fn<(noteId: number | null) => void>();
	const place = document.body.appendChild(document.createElement("div"));
	await act(async () =>
		createRoot(place).render(<DictationNotePicker onSelectNote={onSelectNote} exceptNoteId={1} />),
	);
	const field = place.querySelector("input") as HTMLInputElement;
	const press = () =>
		act(async () => field.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true })));
	await press();
	expect([place.textContent?.includes("Choir"), onSelectNote.mock.calls]).toEqual([false, []]);
	await act(async () => {
		Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")?.set?.call(field, " kit ");
		field.dispatchEvent(new Event("input", { bubbles: true }));
	});
	await press(); // before the pause is over
	expect([searchNotes.mock.calls, onSelectNote.mock.calls]).toEqual([[["kit", 15]], [[2]]]);
});
