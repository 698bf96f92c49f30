// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import { openTestWindow } from "#testing/openTestWindow.ts";
import type { NoteItem } from "#types/store.ts";
import type { TranscriptionOutcome } from "#types/storeResults.ts";

/**
 * One object for the whole run, because the store finds the records for a retry by the identity of
 * the file, not by its path.
 */
const FILE = { name: "Site visit.m4a", path: "/tmp/Site visit.m4a", sizeBytes: 9 };

/** A store with one note and one row, and an engine on this computer that answers as told. */
async function open(members: Partial<AppBridge>, { isNoteLost = false, isNoteDeleted = false } = {}) {
	// The window is opened before uploadStore.ts is imported, since loading that module already
	// builds the window's own upload from the bridge.
	const { getSettings } = await openTestWindow();
	const { createUpload } = await import("./uploadStore.ts");
	const note = { id: 7, title: "", content: "" } as NoteItem;
	const rows: TranscriptionOutcome[] = [];
	const upload = createUpload({
		main: standInBridge({
			getFileSize: async () => FILE.sizeBytes,
			saveNote: async (title: string) => ({ success: true, note: Object.assign(note, { title }) }),
			createPendingTranscription: async () => ({ id: 3 }),
			saveTranscriptionAudioFromPath: async () => ({ success: true }),
			// Collects each outcome in order. A deleted_at of null says that the row is still
			// there.
			finalizeTranscription: async (id: number, outcome: TranscriptionOutcome) => {
				rows.push(outcome);
				return { transcription: { id, deleted_at: null } };
			},
			...members,
		} as never),
		settings: getSettings,
		// Keeps the contract of UploadNeeds: rejects when the note can't be stored, and answers
		// false without running the change when it is gone.
		changeNote: async (_id, change) => {
			if (isNoteLost) throw new Error("The disk is full");
			if (!isNoteDeleted) Object.assign(note, change(note));
			return !isNoteDeleted;
		},
		makeTitle: async () => "What the carpenter said",
	});
	// Selected here already, as transcribe does nothing in the idle stage.
	upload.select(FILE);
	return { upload, note, rows, getSettings };
}
const answer = (text: string) => ({ transcribeAudioFile: async () => ({ success: true, text }) });

test("the words come behind what was typed meanwhile, and under the title that somebody gave", async () => {
	// Runs as the engine's answer, so the typing falls between the making of the note and the
	// keeping of the words. The check inside shows that the note was first named after its file,
	// without the ending.
	const type = () => {
		expect(note.title).toBe("Site visit");
		Object.assign(note, { title: "Mine", content: "Typed" });
		return { success: true, text: "Hello." };
	};
	const { upload, note } = await open({ transcribeAudioFile: async () => type() } as never);
	await upload.transcribe();
	// "Mine" is no longer the file's title, so it stays, and the words follow "Typed" after an
	// empty line.
	expect(note).toMatchObject({ title: "Mine", content: "Typed\n\nHello." });
});

test("an untouched note is named by its words, then better", async () => {
	const { upload, note, rows } = await open(answer("One two three four five six seven"));
	await upload.transcribe();
	expect(upload.store.getState()).toMatchObject({ stage: "complete", noteId: 7, isIncomplete: false });
	expect(rows).toMatchObject([{ status: "completed", text: "One two three four five six seven" }]);
	// The better title is found after the complete stage and isn't awaited by transcribe, so the
	// test has to wait for it.
	await vi.waitFor(() => expect(note.title).toBe("What the carpenter said"));
});

// The last two columns are the calls that link a row to a note and the rows that got sound. A
// living row 3 is linked to the new note 8 and keeps its sound. A deleted one isn't linked, and
// row 80 is made and gets the sound again.
test.each([
	["its recording", null, [[3, 8]], [3]],
	["another one, if that went with the old note", "2026-01-01 00:00:00", [], [3, 80]],
])(
	"words whose note was deleted meanwhile get a new one, with %s",
	async (_case, deleted_at, linked, stored) => {
		// The first call gives note 7, which is deleted meanwhile, and the second gives its
		// replacement, note 8.
		const saveNote = vi.fn<() => Promise<object>>();
		for (const id of [7, 8]) saveNote.mockResolvedValueOnce({ success: true, note: { id } });
		const linkTranscriptionToNote = vi.fn<() => Promise<object>>(async () => ({ success: true }));
		const withSound: number[] = [];
		const members = {
			...answer("Hello."),
			saveNote,
			linkTranscriptionToNote,
			finalizeTranscription: async (id: number) => ({ transcription: { id, deleted_at } }),
			// The id tells which note the row was made for: 10 * 8 gives 80.
			saveTranscription: async (_text: string, _raw: string, { noteId = 0 }) => ({ id: 10 * noteId }),
			saveTranscriptionAudioFromPath: async (id: number) => void withSound.push(id),
		};
		const { upload } = await open(members as never, { isNoteDeleted: true });
		await upload.transcribe();
		// A replacement gets title and text in one go. One word is short enough to be the whole
		// title, so both are the same here.
		expect(saveNote).toHaveBeenLastCalledWith("Hello.", "Hello.", "upload", FILE.name);
		expect(upload.store.getState()).toMatchObject({ stage: "complete", noteId: 8 });
		expect([linkTranscriptionToNote.mock.calls, withSound]).toEqual([linked, stored]);
	},
);

// Each filler word follows from how many ones its index has in binary, odd for "so" and even for
// "and": 0 to 7 give and, so, so, and, so, and, and, so. That makes 900 words that go on and on
// without a plain repetition.
test("an engine that got caught in a loop has missed something, and its words stay with the recording", async () => {
	// Nothing in it stands thrice in a row.
	const drift = Array.from({ length: 900 }, (_, at) =>
		at.toString(2).replaceAll("0", "").length % 2 ? "so" : "and",
	);
	const loop = ["The witness enters.", ...drift].join(" ");
	const { upload, rows } = await open(answer(loop));
	await upload.transcribe();
	expect(upload.store.getState()).toMatchObject({ stage: "complete", isIncomplete: true });
	// The kept text is cut to less than half, while rawText still has all that the engine gave.
	expect(rows[0]?.text?.length).toBeLessThan(loop.length / 2);
	expect(rows[0]?.rawText).toBe(loop);
});

test("whoever switches off meanwhile that recordings are kept keeps none", async () => {
	const deleted: number[] = [];
	// The setting would otherwise stay in localStorage for the tests that follow.
	onTestFinished(() => localStorage.removeItem("dataRetentionEnabled"));
	// Switches off during the transcription, when row 3 already exists and has to be deleted.
	// getSettings is assigned further down, which works because hear doesn't run before
	// transcribe.
	const hear = () => {
		getSettings().setDataRetentionEnabled(false);
		return { success: true, text: "Hello." };
	};
	const { upload, note, getSettings } = await open({
		transcribeAudioFile: async () => hear(),
		deleteTranscription: async (id: number) => void deleted.push(id),
	} as never);
	await upload.transcribe();
	// The words reach the note all the same; just the row with its recording goes.
	expect([note.content, deleted]).toEqual(["Hello.", [3]]);
});

test("words that the note can't take are safe with their recording", async () => {
	const { upload, rows } = await open(answer("Hello."), { isNoteLost: true });
	await upload.transcribe();
	expect(upload.store.getState()).toMatchObject({ stage: "error", message: "The disk is full" });
	// The row was completed before the note was tried. That there is exactly one outcome shows
	// that the later error didn't write "failed" over it.
	expect(rows).toMatchObject([{ status: "completed", text: "Hello." }]);
});

test("a file that has gone meanwhile says so, and leaves no empty note", async () => {
	const { upload, note } = await open({ getFileSize: async () => 0 });
	// Without loaded texts i18n.t couldn't give the sentence that is checked below.
	await import("#renderer/app/i18n.ts").then(({ textsAreThere }) => textsAreThere);
	await upload.transcribe();
	expect(upload.store.getState()).toMatchObject({ stage: "error", message: expect.stringContaining("read") });
	// saveNote would have set "Site visit", so the empty title shows that it wasn't called.
	expect(note.title).toBe("");
});

test.each([
	["its reason", { success: false, error: "The model is missing" }, "The model is missing"],
	[
		"that nobody spoke",
		{ success: false, message: "No audio detected" },
		"No speech detected in this audio.",
	],
])("a failure says %s, and the file can be tried again", async (_case, failure, message) => {
	const transcribeAudioFile = vi.fn<() => Promise<object>>(async () => ({ success: true, text: "Hello." }));
	const saveTranscriptionAudioFromPath = vi.fn<() => Promise<object>>(async () => ({ success: true }));
	const { upload, rows } = await open({ transcribeAudioFile, saveTranscriptionAudioFromPath } as never);
	await import("#renderer/app/i18n.ts").then(({ textsAreThere }) => textsAreThere);
	// Holds for the first attempt; the second gets the default answer from above, which succeeds.
	transcribeAudioFile.mockResolvedValueOnce(failure);
	await upload.transcribe();
	// The error stage still carries the file, and that is what a second transcribe starts from.
	expect(upload.store.getState()).toEqual({ stage: "error", file: FILE, message });
	expect(rows).toMatchObject([{ status: "failed" }]);
	await upload.transcribe();
	expect(upload.store.getState().stage).toBe("complete");
	// The second attempt finds the records of the first by the same file object, so the sound
	// isn't copied again.
	expect(saveTranscriptionAudioFromPath).toHaveBeenCalledOnce(); // it may be large
});
