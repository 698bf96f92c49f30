/*
 * Runs NoteFiles on a test store and real temporary folders, and judges it mostly by which files
 * lie there afterwards. A new NoteFiles on the same store and data folder stands for a restart, so
 * what must outlast it has to be in the store or on the disk. Most tests let the mirror work in
 * this thread; one builds the worker and asks through it. Failures come from a plain file put
 * where a folder is needed, or from a path outside the home folder.
 */
import {
	cpSync,
	existsSync,
	mkdirSync,
	readdirSync,
	readFileSync,
	rmSync,
	statSync,
	utimesSync,
	writeFileSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { expect, test, vi } from "vitest";
import { WorkerThread } from "#helpers/app/processes/workerThread.ts";
import { buildNodeScript } from "#testing/buildScripts.ts";
import { openTestStore } from "#testing/openTestStore.ts";
import { silentLog } from "#testing/silentLog.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { KEPT_SETTINGS } from "#utils/settings/keptSettings.ts";
import type { MirrorQuestion } from "./mirrorThread.ts";
import { NoteFiles } from "./noteFiles.ts";

test("a start writes the notes that changed while nobody wrote files, and no others", async () => {
	const dataPath = temporaryFolder();
	const { store, query } = openTestStore();
	const start = async () => {
		const files = new NoteFiles({ databaseManager: store, dataPath, log: silentLog });
		await files.followSetting();
		return files;
	};
	const base = join(dataPath, "notes", "Personal");
	const old = new Date("2025-01-01T00:00:00Z");
	const [kept, changed, moved, deleted, lost] = ["Kept", "Changed", "Moved", "Deleted", "Lost"].map(
		(title) => store.saveNote(title, "Body").note.id,
	) as [number, number, number, number, number];
	store.updateNote(moved, { transcript: "[]" }); // its last recording has left
	// Puts the last change of all five notes in 2024, so that files dated 2025 further down count
	// as newer and can be left alone.
	query("UPDATE notes SET updated_at = '2024-01-01 00:00:00'");

	const off = await start();
	expect([off.isEnabled, readdirSync(dataPath)]).toEqual([false, []]);
	store.setKeptSettings({ ...KEPT_SETTINGS, noteFilesEnabled: true });
	await off.followSetting(); // a window has told it
	// Nothing in app_meta says yet that the files are whole, so this first catch-up writes all
	// five without comparing times. Exactly five also shows that a stored "[]" gets no transcript
	// file.
	expect(readdirSync(base)).toHaveLength(5);
	for (const name of readdirSync(base)) utimesSync(join(base, name), old, old);

	store.createBrew(changed, null, "Minutes", "Ship it");
	store.updateNote(changed, { content: "New [brew:1|Minutes|now]", transcript: "words" });
	const folder = store.createFolder("Work");
	// The statement sets no updated_at: it is the missing file in Work, not a newer time, that has
	// to call for a write.
	if (folder.success) query("UPDATE notes SET folder_id = ? WHERE id = ?", folder.folder.id, moved);
	store.deleteNote(deleted);
	rmSync(join(base, `${deleted}-deleted.md`));
	for (const id of [kept, lost]) // from another computer, or before a reset
		writeFileSync(join(base, `${id}-untitled.md`), `---\nid: ${id}\ncreated: 2020-01-01 00:00:00\n---\n`);
	// Taken for the kept note's own file, 1970 would be older than the note's 2024 and cause a
	// needless write. The lost note has the opposite case: its foreign file is new and must not
	// pass for the one that is missing.
	utimesSync(join(base, `${kept}-untitled.md`), 0, 0);
	rmSync(join(base, `${lost}-lost.md`));
	await start();
	expect(readdirSync(base)).toEqual([
		`${kept}-kept.md`,
		`${kept}-untitled.md`,
		`${changed}-changed-transcript.md`,
		`${changed}-changed.md`,
		`${lost}-lost.md`,
		`${lost}-untitled.md`,
	]);
	expect(readFileSync(join(base, `${changed}-changed.md`), "utf8")).toContain("\n\nNew Ship it");
	expect(readdirSync(join(dataPath, "notes", "Work"))).toEqual([`${moved}-moved.md`]);
	// A rewrite would have set the present time.
	expect(statSync(join(base, `${kept}-kept.md`)).mtime).toEqual(old);
});

test("a deleted note's files go from every folder that was in use, also while none is", async () => {
	const dataPath = temporaryFolder();
	const { store } = openTestStore();
	const { note } = store.saveNote("Gone", "Words");
	const start = () => new NoteFiles({ databaseManager: store, dataPath, log: silentLog });
	const files = start();
	await files.forget([note]);
	expect(readdirSync(dataPath)).toEqual([]); // nobody ever wanted them
	await files.setEnabled(true);
	// The second folder lies inside the first, so the recursive listing below finds the copies in
	// both.
	await files.setPath(join(files.defaultPath, "other"));
	await files.setEnabled(false);
	expect(start().chosenFolders()).toEqual([join(files.defaultPath, "other")]);
	const left = () =>
		readdirSync(files.defaultPath, { recursive: true, encoding: "utf8" }).filter((name) =>
			name.endsWith(".md"),
		);
	expect(left()).toHaveLength(2);
	// This instance was never switched on and has no base. It works because forget doesn't ask
	// whether files are wanted, and takes the folders from the store and the disk.
	await start().forget([note]);
	expect(left()).toEqual([]);
});

test("a deleted note's files go also from a data folder that was copied from another computer", async () => {
	const [dataPath, copy] = [temporaryFolder(), temporaryFolder()];
	const { store } = openTestStore();
	const { note } = store.saveNote("Gone", "Words");
	await new NoteFiles({ databaseManager: store, dataPath, log: silentLog }).setEnabled(true);
	cpSync(dataPath, copy, { recursive: true });
	rmSync(dataPath, { recursive: true });
	const isThere = () => existsSync(join(copy, "notes", "Personal", `${note.id}-gone.md`));
	expect(isThere()).toBe(true);
	// The remembered list still names the folder under the former data path, which is gone. The
	// copy's own folder is added because it exists on the disk.
	await new NoteFiles({ databaseManager: store, dataPath: copy, log: silentLog }).forget([note]);
	expect(isThere()).toBe(false);
});

test("files that an earlier version has written without the notes' text are written anew, once", async () => {
	const dataPath = temporaryFolder();
	const { store, query } = openTestStore();
	store.setKeptSettings({ ...KEPT_SETTINGS, noteFilesEnabled: true });
	const { id } = store.saveNote("Plan", "My words").note;
	// By its time alone the file would now count as up to date, so a second writing can only come
	// from the missing mark.
	query("UPDATE notes SET updated_at = '2024-01-01 00:00:00'");
	const file = join(dataPath, "notes", "Personal", `${id}-plan.md`);
	const start = () => new NoteFiles({ databaseManager: store, dataPath, log: silentLog }).followSetting();
	await start();
	const whole = readFileSync(file, "utf8");
	const older = whole.replace("My words", "Summary");
	writeFileSync(file, older);
	// Removes both the mark that the files are whole and the list of used folders.
	query("DELETE FROM app_meta WHERE key LIKE 'note_files%'"); // it knows nothing of it
	await start();
	expect(readFileSync(file, "utf8")).toBe(whole);
	writeFileSync(file, older);
	// The start before has set the mark again, so now times decide: the file is newer than 2024
	// and keeps even the shorter text.
	await start();
	expect(readFileSync(file, "utf8")).toBe(older);
});

test("who relies on the files hears once that they can't be written, as soon as somebody listens", async () => {
	const dataPath = temporaryFolder();
	const { store } = openTestStore();
	const { note } = store.saveNote("Plan", "Body");
	const told: string[] = [];
	let isOpen = false;
	// True only while the panel is open, since push answers the new length, which is at least 1.
	// False means that nobody has heard, and the next failure is told again.
	const tellFailure = (path: string) => isOpen && told.push(path) > 0;
	const files = new NoteFiles({ databaseManager: store, dataPath, tellFailure, log: silentLog });
	await files.setEnabled(true, undefined, { skipRebuild: true });
	const folder = join(dataPath, "notes", "Personal");
	for (const [canBeWritten, isPanelOpen, times] of [
		[false, false, 0],
		[false, true, 1],
		[false, true, 1],
		[true, true, 1],
		[false, true, 2],
	] as const) {
		// The rows run in order on one instance. The first failure finds no listener, the second
		// is told, the third is known already; the successful write in the fourth forgets that, so
		// the fifth is told again, which makes 2.
		isOpen = isPanelOpen;
		rmSync(folder, { recursive: true, force: true });
		if (!canBeWritten) writeFileSync(folder, "in the way");
		await files.write(note);
		expect(told).toHaveLength(times);
	}
	// What is told is the base folder, not the Personal folder in which the write failed.
	expect(told[0]).toBe(join(dataPath, "notes"));
});

test("what could not be written while its disk was away is there once another note can be written", async () => {
	const dataPath = temporaryFolder();
	const { store } = openTestStore();
	const program = await buildNodeScript("src/helpers/store/mirror/mirrorWorker.ts");
	const thread = new WorkerThread(program, "Writing note files");
	const askMirror = (question: MirrorQuestion) => thread.ask(question);
	const files = new NoteFiles({ databaseManager: store, dataPath, askMirror, log: silentLog });
	await files.setEnabled(true);
	const folder = join(dataPath, "notes", "Personal");
	writeFileSync(folder, "in the way");
	await files.write(store.saveNote("Away", "").note);
	rmSync(folder);
	// The first write left the instance behind, so this success starts a catch-up, which finds
	// that the file of note 1 is missing.
	await files.write(store.saveNote("Back", "").note);
	expect(readdirSync(folder)).toEqual(["1-away.md", "2-back.md"]);
	await thread.stop();
});

test("who has moved to another home folder hears that the files would lie in the former one, and finds them nowhere else", async () => {
	const { store } = openTestStore();
	store.setKeptSettings({
		...KEPT_SETTINGS,
		noteFilesEnabled: true,
		noteFilesPath: "/home-of/somebody/notes",
	});
	// The first call goes unheard and the second is heard, so the third round must not call again:
	// two calls in three rounds.
	const tellFailure = vi.fn<(path: string) => boolean>().mockReturnValueOnce(false).mockReturnValue(true);
	const dataPath = temporaryFolder();
	const files = new NoteFiles({ databaseManager: store, dataPath, tellFailure, log: silentLog });
	for (let time = 0; time < 3; time++) {
		// The refusal leaves the instance enabled but without a base. So each round tries the path
		// anew, write and createFolder do nothing, and rebuild gets far enough to say why.
		await expect(files.followSetting()).rejects.toThrow("inside your home folder");
		await files.write(store.saveNote("Plan", "Body").note);
		await files.createFolder("Work");
		await expect(files.rebuild()).rejects.toThrow("inside your home folder");
	}
	expect(readdirSync(dataPath)).toEqual([]);
	expect(tellFailure.mock.calls).toEqual([["/home-of/somebody/notes"], ["/home-of/somebody/notes"]]);
});

test("a folder that takes no files leaves the former one in use, and only whoever chose it hears so", async () => {
	const dataPath = temporaryFolder();
	const { store } = openTestStore();
	const { note } = store.saveNote("Plan", "Body");
	const tellFailure = vi.fn<() => boolean>();
	const files = new NoteFiles({ databaseManager: store, dataPath, tellFailure, log: silentLog });
	await files.setEnabled(true);
	const wanted = join(files.defaultPath, "taken");
	// The two obstacles stop different steps: a file at the wanted path itself stops the folder
	// from being set up, one at Personal stops the first note from being copied into it.
	for (const inTheWay of [wanted, join(wanted, "Personal")]) {
		rmSync(wanted, { force: true });
		mkdirSync(dirname(inTheWay), { recursive: true });
		writeFileSync(inTheWay, "");
		await expect(files.setPath(wanted)).rejects.toThrow("EEXIST");
		// The former base must be back after either failure.
		expect(await files.pathOf(note.id)).toBe(join(files.defaultPath, "Personal", `${note.id}-plan.md`));
	}
	// setPath rejects to its caller, and the first copy bypasses the method that tells failures.
	expect(tellFailure).not.toHaveBeenCalled();
});
