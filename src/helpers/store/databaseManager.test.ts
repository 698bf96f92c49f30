/*
 * Tests the store as a whole on real files: settings that last over a restart, file permissions,
 * deletion down to the bytes and behaviour once closed. Several tests open the same file twice or
 * read it directly, because what a running store answers from memory would prove nothing about the
 * disk. Others move the file away or forbid writes to see which calls raise an error and which go
 * on with what they know.
 */
import { chmodSync, copyFileSync, existsSync, readFileSync, renameSync, statSync } from "node:fs";
import { expect, test } from "vitest";
import { openTestStore, temporaryStoreFile } from "#testing/openTestStore.ts";
import { KEPT_SETTINGS } from "#utils/settings/keptSettings.ts";

test("preferences that windows sent are there at the next start", () => {
	const file = temporaryStoreFile();
	const { store, query } = openTestStore({ file });
	// The setters answer the value they settled on: the text "true" isn't the accepted form and
	// gives 0, while "2.6" days are rounded to 3.
	expect([store.setDefaultAutoGenerateBrews("true"), store.setAudioRetentionDays("2.6")]).toEqual([0, 3]);
	// A flag counts only as a real `true`, so the 1 is read back as false. The count "3.5" is
	// rounded to 4.
	store.setBrewContextDefaults({
		brewContextIncludePriorBrews: 1,
		brewContextIncludeLinkedChat: true,
		brewContextPriorBrewCount: "3.5",
	});
	store.setWhisperVadSettings({ threshold: 0.4 } as never);
	store.setSttQualitySettings();
	// One good and one bad value: the path isn't a text, so it falls back to its default without
	// spoiling the other setting.
	store.setKeptSettings({ noteFilesEnabled: true, noteFilesPath: 5 } as never);
	// Written past the setters to show that reading copes with a stored text such as '12 %' and
	// takes 12 from it.
	query("INSERT INTO app_meta VALUES ('brew_context_budget_percent', '12 %')");
	store.db?.close();

	// A second store on the same file has to get these values from the disk.
	const again = openTestStore({ file }).store;
	expect(again).toMatchObject({ defaultAutoGenerateBrews: 0, audioRetentionDays: 3 });
	expect(again.brewContextDefaults).toEqual({
		brewContextIncludePriorBrews: false,
		brewContextIncludeLinkedChat: true,
		brewContextPriorBrewCount: 4,
		brewContextBudgetPercent: 12,
	});
	expect([again.getWhisperVadSettings(), again.getSttQualitySettings()]).toEqual([{ threshold: 0.4 }, {}]);
	expect(again.getKeptSettings()).toEqual({ ...KEPT_SETTINGS, noteFilesEnabled: true });
	// Valid JSON but a list, not an object of settings, so it is read as null. Settings saved as
	// nothing gave {} above.
	again.setAppMeta("stt_quality_settings", "[1]");
	// Numbers are kept as text, so this one comes back as a string.
	again.setAppMeta("fetched_at", 1_700_000_000_000);
	expect([again.getSttQualitySettings(), again.getAppMeta("fetched_at")]).toEqual([null, "1700000000000"]);
});

test("what a window has told holds also while nothing can be stored", () => {
	const { store, query } = openTestStore();
	store.setKeptSettings(KEPT_SETTINGS);
	// From here SQLite refuses writes on this connection, so the next value can come back only
	// from memory.
	query("PRAGMA query_only = 1");
	const told = { ...KEPT_SETTINGS, cloudTranscriptionProvider: "groq" };
	store.setKeptSettings(told);
	expect(store.getKeptSettings()).toEqual(told);
});

test("nothing is called stored while another file or none is in the store's place", () => {
	const file = temporaryStoreFile();
	const { store } = openTestStore({ file });
	// On systems that let an open file be renamed, the connection would go on writing to the moved
	// file, and the note would be missing from the expected place.
	renameSync(file, `${file}.away`);
	expect(() => store.saveNote("Plan", "Body")).toThrow("moved or deleted");
	// The copy has the same content but is another file than the open one, so a check that some
	// file exists isn't enough.
	copyFileSync(`${file}.away`, file);
	expect(() => store.saveNote("Plan", "Body")).toThrow("moved or deleted");
	// Puts the original over the copy. The store accepts it again without being reopened.
	renameSync(`${file}.away`, file);
	expect(store.saveNote("Plan", "Body").success).toBe(true);
});

test("nobody else may read the store, whatever an earlier release allowed", () => {
	const file = temporaryStoreFile();
	openTestStore({ file }).store.db?.close();
	// Loosens the rights of an existing file, so that the next opening has to tighten them and not
	// just create new files well.
	chmodSync(file, 0o644);
	const { store } = openTestStore({ file });
	// The write-ahead log holds the same words as the store before they are moved over, so it
	// needs the same rights.
	expect([file, `${file}-wal`].map((path) => statSync(path).mode & 0o777)).toEqual([0o600, 0o600]);
	store.db?.close();
});

test("the dictionary keeps order and spelling", () => {
	const { store } = openTestStore();
	// Spaces are trimmed, empty texts and the number are dropped, and the repeated "Kubernetes"
	// goes. Spellings that differ in case both stay.
	store.setDictionary([" Kubernetes ", "", "kubernetes", "Kubernetes", 42]);
	expect(store.getDictionary()).toEqual(["Kubernetes", "kubernetes"]);
});

test("the dashboard counts what is live", () => {
	const { store } = openTestStore();
	for (const text of ["a", "b", "c", "d"]) {
		const { id } = store.saveTranscription(text);
		// Recording 1 gets no provider or model, so it counts in the totals but not in the use by
		// model.
		store.updateTranscriptionAudio(id, {
			hasAudio: 0,
			audioDurationMs: 90_000,
			...(id > 1 && { provider: id === 4 ? "whisper" : "local", model: "base" }), // of a conversation
		});
	}
	store.deleteTranscription(3);
	store.saveNote("Note", "", "upload", "a.mp3", 30);
	// Three live recordings of 90 s and a note of 30 s make 300 s, which is 5 minutes. Recordings
	// 2 and 4 both count as "local", giving 2 and 180,000 ms; recording 3 is deleted.
	expect(store.getDashboardStats()).toMatchObject({
		summary: { totalMinutesRecorded: 5, totalNotes: 1, totalTranscriptions: 3 },
		modelUsage: [{ provider: "local", model: "base", count: 2, totalDurationMs: 180_000 }],
		recentNotes: [{ title: "Note" }],
	});
});

test("what is deleted can't be read in the file any more", () => {
	const file = temporaryStoreFile();
	const { store } = openTestStore({ file });
	const { id } = store.saveTranscription("the heir gets nothing");
	const { note } = store.saveNote("Will", "the house goes to Ada");
	// Moves the words from the log into the main file. Otherwise the first check might not find
	// them there, and their later absence would say nothing.
	store.db?.pragma("wal_checkpoint(TRUNCATE)");
	const texts = ["the heir gets", "the house goes", "house"]; // the index has each word
	// Searches the raw bytes, so text left in freed pages counts as still there, even if no query
	// would return it.
	const isIn = () => texts.map((text) => readFileSync(file).includes(text));
	expect(isIn()).toEqual([true, true, true]);
	store.deleteTranscription(id);
	store.deleteNote(note.id);
	// Marking the note as deleted leaves its words in the row; this call takes them out.
	store.emptyDeletedNotes(note.id);
	while (store.forgetFormerWords());
	expect(store.emptyLog()).toBe(true);
	expect([isIn(), statSync(`${file}-wal`).size]).toEqual([[false, false, false], 0]);
});

test("deleted notes make room on the disk", () => {
	const file = temporaryStoreFile();
	const { store } = openTestStore({ file });
	const { note } = store.saveNote("Long", "");
	// Sixty million characters make the file far bigger than the two million bytes allowed at the
	// end.
	store.updateNote(note.id, { transcript: "x".repeat(60_000_000) });
	store.saveNote("Kept", "Words");
	store.deleteNote(note.id);
	store.emptyDeletedNotes(note.id);
	// SQLite keeps freed pages in the file for later use, so deleting alone wouldn't make it
	// smaller.
	store.giveRoomBack();
	expect(statSync(file).size).toBeLessThan(2_000_000);
	// The search index must still fit the remaining note after the file was shrunk.
	expect(store.searchNotes("words")).toMatchObject([{ title: "Kept" }]);
});

test("a closed store refuses, or answers nothing where a caller can't be refused", () => {
	const file = temporaryStoreFile();
	const { store, lines } = openTestStore({ file });
	store.cleanup();
	// A second cleanup must pass quietly, although the store is closed and its file gone.
	store.cleanup();
	expect(existsSync(file)).toBe(false);
	expect(() => store.getNotes()).toThrow("Database not initialized");
	// These three answer an empty value of their usual type instead of raising an error as
	// getNotes does.
	expect([store.hasLocalData(), store.getUnreadBrewCounts(), store.getCloudModels()]).toEqual([
		false,
		{},
		[],
	]);
	expect(store.updateIntegrationCatalog([])).toEqual({ success: false, error: "Database not initialized" });
	// The setter still answers the new value; that it couldn't be stored shows only as a warning
	// in the log.
	expect(store.setAudioRetentionDays(1)).toBe(1);
	expect(lines.at(-1)).toBe("warn: Failed to persist app_meta key");
});
