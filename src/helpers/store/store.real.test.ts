/*
 * Drives the store of a running application through the bridge that its windows use, and checks
 * what reaches the disk and the windows. Expressions travel as text, run in the control panel's
 * page and answer a value to compare. Both tests use the same application, so they must clear up
 * what they make.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { beforeAll, expect, test, vi } from "vitest";
import { sharedApp, type TestApp } from "#testing/testApp.ts";
import { until } from "#testing/testDesktop.ts";
import type { NoteItem, WorkspaceItem } from "#types/store.ts";

let app: TestApp;
beforeAll(async () => {
	app = await sharedApp();
});
const ask = <T>(expression: string) => app.page<T>("controlPanelWindow", expression);

test("sound goes from a window to the disk and back, byte for byte", async () => {
	// The comparison runs within the page, so five small values come back instead of eight million
	// bytes. The remainder by 251 keeps each number within a byte.
	const back = await ask(`(async () => {
		const sound = Uint8Array.from({ length: 8_000_000 }, (_, at) => (at * at) % 251);
		const { id } = await appBridge.saveTranscription("words", null, {});
		await appBridge.saveTranscriptionAudio(id, sound.buffer, { durationMs: 5 });
		const stored = await appBridge.getAudioBuffer(id);
		const row = await appBridge.getTranscriptionById(id);
		await appBridge.deleteTranscription(id);
		return [stored instanceof Uint8Array, stored.length, stored.every((byte, at) => byte === sound[at]),
			row.has_audio, await appBridge.getAudioBuffer(id)];
	})()`);
	expect(back).toEqual([true, 8_000_000, true, 1, null]);
});

test("a note on its whole way: windows, files, export, another folder, deletion", async () => {
	// What other tests have left there.
	await ask(
		"appBridge.getNotes().then((notes) => Promise.all(notes.map(({ id }) => appBridge.deleteNote(id))))",
	);
	// The list hangs on the page's window, where later expressions find it again. The 0 at the end
	// makes the answer a plain number.
	await ask(`window.heard = [];
		appBridge.onNoteAdded(({ title }) => heard.push("added " + title));
		appBridge.onNoteUpdated(({ title }) => heard.push("updated " + title));
		appBridge.onNoteDeleted(({ id }) => heard.push("deleted " + id)); 0`);
	const base = await ask<string>("appBridge.noteFilesGetDefaultPath()");
	const files = () =>
		readdirSync(base, { recursive: true, encoding: "utf8" }).filter((name) => /\./.test(name));
	expect(await ask("appBridge.noteFilesSetEnabled(true)")).toEqual({ success: true });

	const { id } = await ask<NoteItem>(`appBridge.saveNote("Plan", "# Body").then(({ note }) => {
		heard.push("answered");
		return note;
	})`);
	// The limit that is left out is the usual one.
	expect(await ask("appBridge.getNotes('personal', undefined, 1)")).toMatchObject([{ id, title: "Plan" }]);
	const folder = await ask<WorkspaceItem>("appBridge.createFolder('Work').then(({ folder }) => folder)");
	await ask(`appBridge.updateNote(${id}, { folder_id: ${folder.id}, transcript: "words" })`);
	// In sorted order: the hyphen before "transcript" comes before the dot of ".md".
	const moved = [`Work/${id}-plan-transcript.md`, `Work/${id}-plan.md`];
	await vi.waitFor(() => expect(files().sort()).toEqual(moved));

	const file = join(base, "export.txt");
	// The replaced dialog puts the real one back when it is first asked, so it answers a single
	// export.
	await app.main(({ shell: { dialogs } }, path) => {
		const { save } = dialogs;
		dialogs.save = async () => {
			dialogs.save = save;
			return path;
		};
	}, file);
	expect(await ask(`appBridge.exportNote(${id}, "txt")`)).toEqual({ success: true });
	expect(readFileSync(file, "utf8")).toBe("Body");

	await ask(`appBridge.deleteNote(${id})`);
	// The one file left is export.txt, which was written to the same folder.
	await until(() => files().length === 1);
	await until(async () => (await ask<string[]>("heard")).length === 4);
	// The writer has its answer before the window hears that the note was added.
	expect(await ask("heard")).toEqual(["answered", "added Plan", "updated Plan", `deleted ${id}`]);
	await ask(`appBridge.deleteFolder(${folder.id}).then(() => appBridge.noteFilesSetEnabled(false))`);
});
