// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";

// Importing the module starts the work, so the stored entry and the bridge must be in place before
// it. The entry names note 7, but recording 3 now belongs to note 8, so getNote is asked for 8
// alone; its null ends the attempt.
test("the summary of a recording that has moved is written for the note where it is now", async () => {
	localStorage.setItem("summaries.asked", JSON.stringify([{ noteId: 7, transcriptionId: 3, actionId: 1 }]));
	const getNote = vi.fn<AppBridge["getNote"]>(async () => null);
	const members = { getNote, getTranscriptionById: async () => ({ id: 3, note_id: 8 }) };
	Object.assign(window, { appBridge: standInBridge(members as never) });
	await import("./summarize.ts");
	await vi.waitFor(() => expect(getNote.mock.calls).toEqual([[8]]));
});
