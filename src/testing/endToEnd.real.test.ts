/*
 * Speaks into a virtual microphone and follows the words through the running application until
 * they stand in another program's window, in a note or in a notice. The tests share one desk, and
 * with it the settings, the database and the text window, so they depend on their order: settings
 * stay until they are chosen anew, and later tests compare the text with what was there before.
 * Functions given to app.main run inside the application and get outside values only as arguments,
 * while app.page evaluates source text in one of its windows.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Page } from "#shell/browser/page.ts";
import type { TranscriptionItem } from "#types/store.ts";
import { type DictationDesk, startDictationDesk } from "./dictationDesk.ts";
import { openMeetingDesk } from "./meetingDesk.ts";
import { until } from "./testDesktop.ts";

const SENTENCE = "we need to buy new chairs for the office";
/**
 * A lower bound for the length of the spoken sentence, not its exact duration.
 */
const SPOKEN_MS = 2700;

let desk: DictationDesk;
beforeAll(async () => {
	desk = await startDictationDesk();
});
afterAll(() => desk.end());

/**
 * The tests take the first row for the latest dictation.
 */
const recordings = () => desk.app.main(({ made }) => made.databaseManager.getTranscriptions());
/** As a notice offers it. Resolves once another one shows the words. */
const retry = async () => {
	const find = (expression: string) => until(() => desk.app.page("mainWindow", expression));
	const buttons = `[...document.querySelectorAll(".toast button")]`;
	// A click returns undefined, so its negation is true: the button is found and pressed in one
	// evaluation, and the wait ends with that press.
	await find(`${buttons}.some((button) => button.textContent === "Retry" && !button.click())`);
	await find(`document.querySelector(".toasts").textContent.includes("we need to buy")`);
};

test("spoken words arrive in the window that has the focus", async () => {
	await desk.choose({ dictationDestination: "paste" });
	await desk.dictate(SENTENCE);
	// The window starts out empty, and an empty text counts as not there yet.
	await until(desk.text.read);
	expect(desk.text.read()).toBe(SENTENCE);
	// The words can be in the window before their row is completed. The comparison below also
	// demands that this is the only row.
	await until(async () => (await recordings())[0]?.status === "completed");
	expect(await recordings()).toMatchObject([{ text: SENTENCE, note_id: null }]);
});

test("who discards a dictation and speaks again goes on behind the last words", async () => {
	await until(desk.isIdle);
	await desk.pressHotkey();
	await until(desk.isRecording, "recording");
	await desk.app.desktop.run("xdotool", "key", "shift+Escape");
	await desk.dictate(SENTENCE);
	// One sentence is already there, so waiting for just any text would end at once. The space
	// between the two is the application's doing, as nobody speaks it.
	await until(() => desk.text.read().length > SENTENCE.length);
	expect(desk.text.read()).toBe(`${SENTENCE} ${SENTENCE}`);
	await until(async () => (await recordings())[0]?.status === "completed");
});

test("spoken words are filed into a note, and windows follow each step", async () => {
	const { app, text } = desk;
	const before = text.read();
	const noteId = await app.main(({ made }) => made.databaseManager.saveNote("Office", "").note.id);
	await desk.choose({ dictationDestination: "note", dictationTargetNoteId: noteId });
	// The listeners have to be in place before the dictation, or its first events would be missed.
	// They collect into a property of the window, where later evaluations find them. The closing 0
	// is the expression's result, in place of whatever the last subscription returns.
	await app.page(
		"mainWindow",
		`window.seen = [];
		appBridge.onTranscriptionAdded((row) => seen.push(row));
		appBridge.onTranscriptionUpdated((row) => seen.push(row));
		appBridge.onNoteUpdated(({ id, transcript }) => seen.push({ id, transcript })); 0`,
	);
	await desk.dictate(SENTENCE);
	const seen = await until(async () => {
		const events = await app.page<TranscriptionItem[]>("mainWindow", "seen");
		return events.at(-1)?.status === "completed" && events;
	});
	// Number and order of the events count as well: the audio is stored before there are words,
	// and the note has its transcript before the row is called completed.
	expect(seen).toMatchObject([
		{ status: "processing", text: "", note_id: noteId, has_audio: 0 },
		{ status: "processing", text: "", note_id: noteId, has_audio: 1 },
		{ id: noteId, transcript: SENTENCE },
		{ status: "completed", text: SENTENCE, note_id: noteId, has_audio: 1 },
	]);
	expect(text.read()).toBe(before);

	const { id, audio_duration_ms: duration } = (await recordings())[0]!;
	const file = await app.main(({ made }, row) => made.audioStorageManager.getAudioPath(row), id);
	const decoded = `${file}.pcm`;
	await app.desktop.run(
		"ffmpeg",
		"-v",
		"error",
		"-i",
		file!,
		"-f",
		"s16le",
		"-ar",
		"1000",
		"-ac",
		"1",
		decoded,
	);
	// The decoded file holds one channel with 1000 samples a second of two bytes each, so half its
	// size is its length in milliseconds: 6000 bytes are 3000 ms.
	const decodedMs = Number(await app.desktop.run("stat", "-c", "%s", decoded)) / 2;
	expect(decodedMs).toBeGreaterThan(SPOKEN_MS);
	// A missing duration counts as 0 and fails here, since the decoded length is already known to
	// exceed 2700.
	expect(Math.abs(decodedMs - (duration ?? 0))).toBeLessThan(1000); // lists show seconds
});

test("words for a note that is deleted meanwhile are offered, also with speakers told apart", async () => {
	const { app } = desk;
	await openMeetingDesk(desk).agree();
	const noteId = await app.main(({ made }) => made.databaseManager.saveNote("Gone", "").note.id);
	const target = { dictationDestination: "note", dictationTargetNoteId: noteId };
	await desk.choose({ ...target, speakerDiarizationEnabled: true });
	await desk.pressHotkey();
	await until(desk.isRecording, "recording");
	await desk.microphone.say(SENTENCE);
	// The note is still there when the dictation begins and gone before it is stopped, so the loss
	// shows only when the words are to be filed.
	await app.main(({ made }, id) => void made.databaseManager.deleteNote(id), noteId);
	await desk.pressHotkey();
	const toasts = () => app.page<string>("mainWindow", "document.querySelector('.toasts').textContent");
	// The text of title, words and button runs together, because textContent puts nothing between
	// elements.
	const notice = `Could Not Save to Note${SENTENCE}Copy`;
	await until(async () => (await toasts()).includes(notice), notice);
	await app.page("mainWindow", "appBridge.hideDictationNotePicker()");
	// The setting would outlive this test and change how the following dictations are treated.
	await desk.choose({ speakerDiarizationEnabled: false });
});

test("words that are dictated into our own window don't stick to typed ones", async () => {
	const { app, returnToText } = desk;
	const { openNote, panel } = openMeetingDesk(desk);
	const noteId = await openNote("Office");
	await desk.choose({ dictationDestination: "paste" });
	// xdotool types into whatever has the focus, so both the panel and its editor must be ready
	// before the first key.
	await until(
		() => panel("document.hasFocus() && document.querySelector('.ProseMirror') !== null"),
		"the note",
	);
	await panel("document.querySelector('.ProseMirror').focus()");
	await app.desktop.run("xdotool", "type", "Hello:");
	await desk.dictate(SENTENCE);
	// Read from the database rather than the editor, so the words must also have been saved.
	const content = () => app.main(({ made }, id) => made.databaseManager.getNote(id)?.content, noteId);
	await until(async () => (await content())?.includes(SENTENCE), "the words in the note");
	expect(await content()).toBe(`Hello: ${SENTENCE}`);

	// Nor do they part a word that an input method is making
	const compose = (method: "Input.imeSetComposition" | "Input.insertText", word: object) =>
		app.main(
			async ({ made }, name, values) => {
				await (made.windowManager.controlPanelWindow!.page as Page).call(name, values);
			},
			method,
			word,
		);
	await compose("Input.imeSetComposition", { text: "に", selectionStart: 1, selectionEnd: 1 });
	// Not awaited here: the paste has to wait for the end of the composition, which comes only
	// with the insertText below. That replaces the unfinished character, and the pasted word
	// follows it.
	const pasted = app.main(({ made }) => made.clipboardManager.pasteText("late"));
	await panel("document.hasFocus()"); // the page was asked
	await compose("Input.insertText", { text: "日" });
	expect(await pasted).toBe("pasted");
	await until(async () => (await content()) === `Hello: ${SENTENCE}日late`, "the words behind the typed one");

	// Nor do they go into another note, or the search, that is opened while they are recognised
	const comeAfter = async (open: () => Promise<unknown>) => {
		// The place is noted before something else is opened. A paste that is meant for it must
		// then report "missed" instead of writing where the focus is now.
		const target = await app.main(({ made }) => made.clipboardManager.place());
		await open();
		return app.main(({ made }, place) => made.clipboardManager.pasteText("late", { place }), target);
	};
	expect(await comeAfter(() => openNote("Opened since"))).toBe("missed");
	const openSearch = async () => {
		await app.desktop.run("xdotool", "key", "ctrl+k");
		await until(() => panel("document.activeElement.matches('input')"), "the search");
	};
	expect(await comeAfter(openSearch)).toBe("missed");
	await app.desktop.run("xdotool", "key", "Escape");
	await returnToText();
});

test("words that were said into one note go into no other, though the key is held again there", async () => {
	const { app, returnToText } = desk;
	const { openNote, panel } = openMeetingDesk(desk);
	// Start and stop are sent as separate commands, as for a key that is held, whereas a press of
	// the desk's hotkey does one or the other depending on the state.
	const hold = (isHeld: boolean) =>
		app.main(({ made: { windowManager } }, isStart) => {
			if (isStart) windowManager.sendStartDictation();
			else windowManager.sendStopDictation();
		}, isHeld);
	const write = async (title: string) => {
		const noteId = await openNote(title);
		await until(
			() => panel("document.hasFocus() && document.querySelector('.ProseMirror') !== null"),
			"the note",
		);
		await panel("document.querySelector('.ProseMirror').focus()");
		return noteId;
	};
	await desk.choose({ dictationDestination: "paste" });
	const notes = [await write("Said here")];
	await until(desk.isIdle, "the end of the dictation before");
	await hold(true);
	await until(desk.isRecording, "recording");
	await desk.microphone.say(SENTENCE);
	// Holds recognition back until goOn is called, which leaves time to open another note. The
	// resolver sits on globalThis because separate app.main calls share no variables. Once
	// resolved, the promise lets later recognitions straight through.
	await app.main(({ made: { whisperManager } }) => {
		const hear = whisperManager.transcribeLocalWhisper.bind(whisperManager);
		const isOver = new Promise<void>((resolve) => Object.assign(globalThis, { goOn: resolve }));
		whisperManager.transcribeLocalWhisper = async (...sound) => isOver.then(() => hear(...sound));
	});
	await hold(false);
	await until(
		() => app.page("mainWindow", "document.querySelector('.mic').dataset.state === 'processing'"),
		"recognition",
	);
	notes.push(await write("Opened since"));
	// This second hold comes while the first words are still being recognised, and must not give
	// them the new note as their place.
	await hold(true);
	await hold(false);
	await app.main(() => (globalThis as unknown as { goOn(): void }).goOn());
	const toasts = () => app.page<string>("mainWindow", "document.querySelector('.toasts').textContent");
	await until(async () => (await toasts()).includes(SENTENCE), "the words in a notice");
	const contents = await app.main(
		({ made }, ids) => ids.map((id) => made.databaseManager.getNote(id)?.content),
		notes,
	);
	expect(contents).toEqual(["", ""]);
	await returnToText();
});

test("what is being said when the application quits can be recognised after the next start", async () => {
	await desk.choose({ dictationDestination: "paste" });
	await desk.pressHotkey();
	await until(desk.isRecording);
	await desk.microphone.say(SENTENCE);
	await desk.restart();
	// The id is kept apart to show below that a retry completes this same row instead of adding
	// another.
	const { id, ...row } = (await recordings())[0]!;
	expect(row).toMatchObject({ status: "failed", error_message: "Interrupted", has_audio: 1 });
	await retry();
	expect((await recordings())[0]).toMatchObject({ id, status: "completed", text: SENTENCE });
});

test.each<[string, () => Promise<unknown>]>([
	[
		"the page",
		async () =>
			desk.app.main(({ made }) => {
				const page = made.windowManager.mainWindow?.page as Page;
				// Awaiting the call would hang the test, and the catch keeps a late rejection from
				// going unhandled.
				void page.call("Page.crash").catch(() => {}); // it never answers
			}),
	],
	[
		"the browser",
		async () => {
			// Of the processes whose command line names this desk's own directory, -o picks the
			// oldest, which is the browser rather than one of its children.
			const pid = await desk.app.desktop.run("pgrep", "-o", "-f", `user-data-dir=${desk.app.home}`);
			process.kill(Number(pid), "SIGKILL");
		},
	],
	[
		"the application",
		() =>
			desk.restart(async () => {
				// Waiting for the exit keeps the next start from overlapping with the process that
				// was killed.
				process.kill(await desk.app.main(() => process.pid), "SIGKILL");
				await desk.app.exited;
			}),
	],
])("what was said before %s crashed can be recognised afterwards", async (_what, crash) => {
	await desk.choose({ dictationDestination: "paste" });
	await desk.pressHotkey();
	await until(desk.isRecording, "recording");
	await desk.microphone.say(SENTENCE);
	await crash();
	await retry();
	const [row] = await recordings();
	expect(row).toMatchObject({ status: "completed", has_audio: 1 });
	// A crash may cost the last moment of sound, so up to a second may be missing: more than 1700
	// ms have to be left.
	expect(row?.audio_duration_ms).toBeGreaterThan(SPOKEN_MS - 1000);
});

test("whoever speaks on after the chosen microphone was pulled out is heard by the other one", async () => {
	const { app, microphone, text, choose } = desk;
	const { run } = app.desktop;
	const headset = ["module-remap-source", "master=room.monitor", "source_name=headset"];
	// pactl prints the index of the loaded module, which is needed to unload it again.
	const plugged = await run(
		"pactl",
		"load-module",
		...headset,
		"source_properties=device.description=Headset",
	);
	// The browser makes up its own device ids, so the headset is looked up by its label. The
	// result is undefined until it appears, which keeps the wait going.
	const find = `navigator.mediaDevices.enumerateDevices()
		.then((all) => all.find(({ kind, label }) => kind === "audioinput" && label === "Headset")?.deviceId)`;
	const selectedMicDeviceId = await until(() => app.page("mainWindow", find), "the headset");
	await choose({
		dictationDestination: "paste",
		preferBuiltInMic: false,
		selectedMicDeviceId,
		showTranscriptionPreview: true,
	});
	const before = text.read();
	await desk.pressHotkey();
	const sources = () => run("pactl", "list", "short", "sources");
	// Shows that the chosen source is really being recorded, and not the other microphone in its
	// place.
	await until(async () => /\theadset\t.*RUNNING/.test(await sources()), "an open headset");
	await microphone.say(SENTENCE);
	await run("pactl", "unload-module", plugged);
	await until(microphone.isOpen, "the other microphone");
	await microphone.say("the weather is very nice today");
	// The first sentence has nine words and the second six, so twelve or more can't come from
	// either alone. The function is also sent to a page as source text and must not use outside
	// variables.
	const isBoth = (heard: string) => heard.trim().split(/\s+/).length > 11; // of fifteen words; a busy computer garbles some
	const preview = `(${String(isBoth)})(document.body.textContent)`;
	await until(() => app.page("transcriptionPreviewWindow", preview), "the preview of the last words");
	await desk.pressHotkey();
	await until(() => text.read() !== before, "the words");
	expect(text.read().slice(before.length)).toSatisfy(isBoth);
	await choose({ selectedMicDeviceId: "", showTranscriptionPreview: false });
});

test("what the loudspeakers play never stands in for a microphone that is gone", async () => {
	const before = desk.text.read();
	await desk.choose({ dictationDestination: "paste" });
	await until(desk.isIdle);
	await desk.pressHotkey();
	await until(desk.isRecording, "recording");
	await desk.microphone.say(SENTENCE);
	await desk.microphone.unplug();
	const hasEnded = "document.querySelector('.mic').dataset.state !== 'recording'";
	// Nobody presses the hotkey a second time: losing the only microphone has to end the recording
	// by itself.
	await until(() => desk.app.page("mainWindow", hasEnded), "the end of the recording"); // a moment later
	await desk.microphone.answer("the weather is very nice today");
	await until(() => desk.text.read() !== before, "the words");
	// Compared exactly, since a single further word would show that something else was still being
	// recorded.
	expect(desk.text.read().slice(before.length).trim()).toBe(SENTENCE);
});
