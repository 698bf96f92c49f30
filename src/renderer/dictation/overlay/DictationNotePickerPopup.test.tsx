// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import type { ListedNote } from "#types/store.ts";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test("it goes once a note was opened elsewhere, unless it holds words, whose place isn't that of all others", async () => {
	const hideDictationNotePicker = vi.fn<() => Promise<{ success: true }>>(async () => ({ success: true }));
	let open = (_about: { words: string }) => {};
	const onNotePickerOpened = (listener: typeof open) => {
		open = listener;
		return () => {};
	};
	const getRecentNotesForPicker = async () => [{ id: 3, title: "Ideas" } as ListedNote];
	const appendDictationToNote = vi.fn<AppBridge["appendDictationToNote"]>(async () => ({ success: true }));
	const members = {
		hideDictationNotePicker,
		onNotePickerOpened,
		getRecentNotesForPicker,
		appendDictationToNote,
	};
	Object.assign(window, { appBridge: standInBridge(members) });
	await import("#renderer/app/i18n.ts");
	const { getSettings } = await import("#renderer/settings/settingsStore.ts");
	const { ToastProvider } = await import("#renderer/ui/toasts/ToastProvider.tsx");
	const { default: Popup } = await import("./DictationNotePickerPopup.tsx");
	const place = document.body.appendChild(document.createElement("div"));
	const popup = (
		<ToastProvider isControlPanel={false} recordError={() => {}}>
			<Popup />
		</ToastProvider>
	);
	await act(async () => createRoot(place).render(popup));
	const chooseElsewhere = (noteId: number) => act(async () => getSettings().setDictationTargetNoteId(noteId));

	await act(async () => open({ words: "" }));
	await chooseElsewhere(1);
	expect(hideDictationNotePicker).toHaveBeenCalledTimes(1);
	await act(async () => open({ words: "They need a place" }));
	await chooseElsewhere(2);
	expect(hideDictationNotePicker).toHaveBeenCalledTimes(1);
	const ideas = [...document.querySelectorAll("button")].find(({ textContent }) => textContent === "Ideas");
	await act(async () => ideas?.click());
	expect(appendDictationToNote.mock.calls).toEqual([[3, "They need a place"]]);
	expect(getSettings().dictationTargetNoteId).toBe(2);
});
