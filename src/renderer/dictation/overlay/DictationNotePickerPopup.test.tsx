// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test("it goes once a note was opened elsewhere, unless it holds words", async () => {
	const hideDictationNotePicker = vi.fn<() => Promise<{ success: true }>>(async () => ({ success: true }));
	let open = (_about: { words: string }) => {};
	const onNotePickerOpened = (listener: typeof open) => {
		open = listener;
		return () => {};
	};
	Object.assign(window, { appBridge: standInBridge({ hideDictationNotePicker, onNotePickerOpened }) });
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
});
