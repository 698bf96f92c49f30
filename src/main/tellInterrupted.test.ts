import { expect, test } from "vitest";
import type { FakeWindow } from "#testing/fakeShell.ts";
import { openTestStore } from "#testing/openTestStore.ts";
import { testWindowManager } from "#testing/testWindowManager.ts";
import { tellInterrupted } from "./tellInterrupted.ts";

test("the overlay tells of a recording that was cut off while there is no control panel, which has the way on", async () => {
	const { manager: windowManager, runningRecordings } = testWindowManager();
	const { store: databaseManager } = openTestStore();
	await windowManager.createMainWindow();
	const tell = () => tellInterrupted({ windowManager, runningRecordings, databaseManager } as never);
	const told = () => (windowManager.mainWindow as FakeWindow).page.sentOn("recording-trouble");
	tell();
	expect(told()).toEqual([]);
	runningRecordings.interrupt(databaseManager.saveNote("Interview", "").note.id);
	tell();
	expect(told()).toMatchObject([{ title: "The recording was interrupted · Interview" }]);
	await windowManager.createControlPanelWindow();
	tell();
	expect(told()).toHaveLength(1);
});
