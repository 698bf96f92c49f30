// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test("recordings arrive in the order in which they were made", async () => {
	const moveTranscriptionToNote = vi.fn<AppBridge["moveTranscriptionToNote"]>(async () => {
		return { success: false, error: "" };
	});
	const getRecentNotesForPicker = async () => [{ id: 8, title: "Archive" }];
	const onNoteDeleted = () => () => {};
	const members = { moveTranscriptionToNote, getRecentNotesForPicker, onNoteDeleted };
	Object.assign(window, { appBridge: standInBridge(members as never) });
	await import("#renderer/app/i18n.ts");
	const { ToastProvider } = await import("#renderer/ui/toasts/ToastProvider.tsx");
	const { MoveRecordingsDialog } = await import("./MoveRecordingsDialog.tsx");
	const root = createRoot(document.body.appendChild(document.createElement("div")));
	const nothing = () => {};
	await act(async () =>
		root.render(
			<ToastProvider isControlPanel recordError={nothing}>
				<MoveRecordingsDialog noteId={7} ids={[3, 2, 1]} onTried={nothing} onClose={nothing} />
			</ToastProvider>,
		),
	);
	await act(async () => document.querySelector<HTMLElement>("[data-row]")?.click());
	expect(moveTranscriptionToNote.mock.calls).toEqual([1, 2, 3].map((id) => [id, 8]));
	await act(async () => root.unmount());
});
