// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test("a note whose last words can't be stored isn't exported without them, and a file that can't be written is told", async () => {
	const exportNote = vi.fn<AppBridge["exportNote"]>(async () => ({ success: true }));
	Object.assign(window, { appBridge: standInBridge({ exportNote }) });
	await import("#renderer/app/i18n.ts");
	const { ToastProvider } = await import("#renderer/ui/toasts/ToastProvider.tsx");
	const { panel } = await import("#renderer/windows/panelStore.ts");
	const { markNoteSaveFailed, resetNoteSaveStatus } = await import("#renderer/editor/noteSaveStatusStore.ts");
	const { ExportMenu } = await import("./ExportMenu.tsx");
	const place = document.createElement("div");
	const root = createRoot(place);
	await act(async () =>
		root.render(
			<ToastProvider isControlPanel recordError={() => {}}>
				<ExportMenu noteId={7} hasTranscript={false} />
			</ToastProvider>,
		),
	);
	markNoteSaveFailed();
	await act(async () => panel.ask("export-note"));
	expect(place.textContent).toContain("Couldn't save this note");
	expect(exportNote).not.toHaveBeenCalled();

	resetNoteSaveStatus();
	await act(async () => panel.ask("export-note"));
	expect(exportNote).toHaveBeenCalledWith(7, "md");
	exportNote.mockResolvedValue({ success: false, error: "EACCES: permission denied" });
	await act(async () => panel.ask("export-note"));
	expect(place.textContent).toContain("Couldn't save the file");
	await act(async () => root.unmount());
});
