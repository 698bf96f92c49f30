import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { display, type FakeWindow } from "#testing/fakeShell.ts";
import { testWindowManager } from "#testing/testWindowManager.ts";

let opened: ReturnType<typeof testWindowManager>;
beforeEach(async () => {
	vi.useFakeTimers();
	opened = testWindowManager();
	await opened.manager.createMainWindow();
	opened.manager.mainWindow?.setBounds({ x: 600, y: 700 });
});
afterEach(() => void vi.useRealTimers());
const preview = () => opened.manager.transcriptionPreviewWindow as FakeWindow;

test("words that come while the preview is still loading reach it in their order", async () => {
	const { manager, shell } = opened;
	const finishLoads = shell.windows.holdLoads();
	const showing = manager.showTranscriptionPreview("");
	manager.appendTranscriptionPreview("one");
	manager.holdTranscriptionPreview({ showCleanup: true });
	manager.completeTranscriptionPreview("One.");
	finishLoads();
	await showing;
	await vi.advanceTimersByTimeAsync(0);
	expect(preview().page.sent).toEqual([
		["preview-text", ""],
		["preview-append", "one"],
		["preview-hold", { showCleanup: true }],
		["preview-result", { text: "One." }],
	]);
	expect(preview()).toMatchObject({ isVisible: true, isFocused: false });
	expect(preview().bounds).toEqual({ x: 442, y: 560, width: 460, height: 132 });
});

test("a window that is closing is replaced by a new one", async () => {
	const { manager } = opened;
	await manager.showTranscriptionPreview("");
	const first = preview();
	first.page.isLeaving = true;
	await manager.showTranscriptionPreview("");
	first.destroy();
	expect(preview()).not.toBe(first);
	expect(preview().isVisible).toBe(true);
});

test("the preview stays above the overlay when that grows or moves", async () => {
	const { manager } = opened;
	const overlay = manager.mainWindow as FakeWindow;
	await manager.showTranscriptionPreview("");
	await manager.showTranscriptionPreview("");
	overlay.setBounds({ x: 600, y: 400, height: 444 });
	overlay.events.emit("resized");
	expect(preview().bounds).toEqual({ x: 442, y: 260, width: 460, height: 132 });
	manager.transcriptionPreviewWindow?.hide();
	overlay.setBounds({ x: 0 });
	overlay.events.emit("moved");
	expect(preview().bounds.x).toBe(442); // it is placed anew when it shows
});

test("the preview fades before it goes, unless the next dictation has begun", async () => {
	const { manager } = opened;
	await manager.showTranscriptionPreview("");
	manager.hideTranscriptionPreview();
	await vi.advanceTimersByTimeAsync(199);
	expect(preview().page.sentOn("preview-hide")).toHaveLength(1);
	expect(preview().isVisible).toBe(true);
	await manager.showTranscriptionPreview("");
	await vi.advanceTimersByTimeAsync(1000);
	expect(preview().isVisible).toBe(true);
	manager.hideTranscriptionPreview();
	await vi.advanceTimersByTimeAsync(200);
	expect(preview().isVisible).toBe(false);
});

test("the preview takes the size of its text, within limits", async () => {
	const { manager } = opened;
	expect(manager.resizeTranscriptionPreview(420, 200).success).toBe(false);
	await manager.showTranscriptionPreview("");
	const bounds = { x: 352, y: 596, width: 640, height: 96 };
	expect(manager.resizeTranscriptionPreview(1000, 50)).toEqual({ success: true, bounds });
	const moves = preview().moves.length;
	expect(manager.resizeTranscriptionPreview(640, 96)).toEqual({ success: true, bounds });
	expect(manager.resizeTranscriptionPreview(Number.NaN, 96).success).toBe(false);
	expect(preview().moves).toHaveLength(moves);
});

test("the note picker opens above the overlay with the focus, unless it is closed before it has loaded", async () => {
	const { manager, shell } = opened;
	const finishLoads = shell.windows.holdLoads();
	const showing = manager.showNotePickerWindow();
	manager.hideNotePickerWindow();
	finishLoads();
	await showing;
	expect(manager.isNotePickerVisible()).toBe(false);
	await manager.showNotePickerWindow();
	expect(manager.notePickerWindow).toMatchObject({ isVisible: true, isFocused: true });
	const place = { x: 522, y: 288, width: 300, height: 400 };
	expect(manager.notePickerWindow?.bounds).toEqual(place);
	const overlay = manager.mainWindow as FakeWindow;
	const growTo = (height: number) => {
		const { y, height: before } = overlay.bounds;
		overlay.setBounds({ y: y + before - height, height });
		overlay.events.emit("resized");
	};
	growTo(overlay.bounds.height + 100);
	const higher = { ...place, y: 188 };
	expect(manager.notePickerWindow?.bounds).toEqual(higher);
	growTo(overlay.bounds.height - 100);
	expect(manager.notePickerWindow?.bounds).toEqual(higher); // somebody is about to press a row
	manager.hideNotePickerWindow();
	await manager.showNotePickerWindow("Words that came late"); // whoever types elsewhere goes on
	expect(manager.notePickerWindow).toMatchObject({ isVisible: true, isFocused: false });
});

test("the wizard keeps its page when it is opened for another purpose, or closed during a download", async () => {
	const { manager } = opened;
	await manager.showModelWizardWindow();
	const wizard = manager.modelWizardWindow as FakeWindow;
	await manager.createControlPanelWindow();
	manager.controlPanelWindow?.setBounds({ x: 100, y: 100, width: 1280, height: 800 });
	manager.isDownloading = () => true;
	wizard.close();
	expect(wizard.isVisible).toBe(false);
	await manager.showModelWizardWindow({ role: "stt" });
	await manager.showModelWizardWindow({ role: "stt" });
	expect(manager.modelWizardWindow).toMatchObject({ isVisible: true });
	expect(wizard.page.loads.map((url) => url.split("?")[1])).toEqual([
		"model-wizard=true&role=both&source=engine",
	]);
	expect(wizard.page.sentOn("model-wizard-opened")).toHaveLength(3);
	expect(wizard.bounds).toMatchObject({ x: 380, y: 180 });

	opened.shell.screen.change(display({ width: 960, height: 500 }));
	await manager.showModelWizardWindow();
	expect(wizard.bounds).toEqual({ x: 240, y: 0, width: 720, height: 500 });

	manager.controlPanelWindow?.destroy();
	manager.notifyModelWizardResult({ completed: true });
	const overlay = manager.mainWindow as FakeWindow;
	expect(overlay.page.sentOn("model-wizard-result")).toEqual([{ completed: true }]);
});
