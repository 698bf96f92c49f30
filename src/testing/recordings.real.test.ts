/*
 * Tests a note's recordings in the control panel: playing them, naming who speaks, selecting and
 * copying lines, and keeping up with changes made from another window. Notes are prepared through
 * the app's managers and sound is recorded in the page itself; then keys and the pointer work the
 * dialog, and the results are read from the page, the database and the clipboard. Both tests use
 * the same app and delete their note at the end.
 */
import { beforeAll, expect, test } from "vitest";
import { clickOn, useKeyboard } from "./keyboard.ts";
import { sharedApp, type TestApp } from "./testApp.ts";
import { until } from "./testDesktop.ts";

let app: TestApp;
beforeAll(async () => {
	app = await sharedApp();
});

const panel = <T>(expression: string) => app.page<T>("controlPanelWindow", expression);
const { choose, press, type } = useKeyboard(() => app);
/**
 * Tries again until the element exists and really has the focus, since it may not be drawn yet or
 * may refuse the focus at first. `JSON.stringify` lets selectors contain quotes of either kind.
 */
const focus = (selector: string) =>
	until(() =>
		panel(`(() => {
			const found = document.querySelector(${JSON.stringify(selector)});
			found?.focus();
			return found !== null && document.activeElement === found;
		})()`),
	);
/**
 * `innerText` keeps the line break between the speaker and the words, which `textContent` would
 * lose; the expectations below count on it.
 */
const lines = () =>
	panel<string[]>("[...document.querySelectorAll('[role=dialog] .said')].map((line) => line.innerText)");

/** What a browser's recorder makes of two seconds, as a recording of the note. Answers its number and length. */
const record = (noteId: number, text: string) =>
	panel<[id: number, seconds: number]>(`(async () => {
		const context = new AudioContext();
		const tone = context.createOscillator();
		const target = context.createMediaStreamDestination();
		tone.connect(target);
		tone.start();
		const recorder = new MediaRecorder(target.stream);
		const parts = [];
		recorder.ondataavailable = ({ data }) => parts.push(data);
		recorder.start(500);
		await new Promise((next) => setTimeout(next, 2500));
		await new Promise((next) => { recorder.onstop = next; recorder.stop(); });
		const sound = await new Blob(parts).arrayBuffer();
		const { duration } = await context.decodeAudioData(sound.slice()); // on a busy computer it begins late
		await context.close();
		const { id } = await appBridge.saveTranscription(${JSON.stringify(text)}, null, { noteId: ${noteId} });
		await appBridge.saveTranscriptionAudio(id, new Uint8Array(sound), { durationMs: Math.round(duration * 1000) });
		return [id, duration];
	})()`);

test("a recording is heard, read and named by keyboard while others write; it goes when another window deletes it", async () => {
	const noteId = await app.main(async ({ made }) => {
		const { note } = made.databaseManager.saveNote("Plan", "");
		await made.windowManager.createControlPanelWindow();
		made.windowManager.controlPanelWindow?.focus();
		return note.id;
	});
	const [recordingId, seconds] = await record(noteId, "The plasterer comes on Tuesday.");
	const dictate = (words: string) =>
		app.page("mainWindow", `appBridge.appendDictationToNote(${noteId}, ${JSON.stringify(words)})`);
	// These are the same words as the recording's, and the stored rows further down show this line
	// tied to the recording's id. The next one has no recording and gets no id.
	await dictate("The plasterer comes on Tuesday.");
	await dictate("Without a recording.");
	await app.main(({ made }, noteId) => {
		made.windowManager.sendToControlPanel("navigate-to-note", { noteId, folderId: null });
	}, noteId);
	await focus(".segmented [data-value=recordings]");
	await press("space");
	await focus(".recording .item-cover");
	await press("Return");
	await until(async () => (await lines()).length > 0);
	// Only the line that belongs to the recording is shown, not the other dictation of the same
	// note.
	expect(await lines()).toEqual(["You\nThe plasterer comes on Tuesday."]);

	await focus('[role=dialog] [aria-label="Play"]');
	await press("space");
	const sound = "document.querySelector('[role=dialog] audio')";
	await until(() => panel(`${sound}.currentTime > 0.2`));
	// With 0 digits the two lengths may differ by less than half a second.
	expect(await panel(`${sound}.duration`)).toBeCloseTo(seconds, 0);
	await focus('[role=dialog] [aria-label="Seek in recording"]');
	await press("End");
	await until(() => panel(`${sound}.ended`));

	await focus("[role=dialog] .speaker");
	await press("Return");
	await until(() => panel("document.activeElement.placeholder === 'Type a name or email'"));
	// Written from another window while the name field is open: it must neither disturb the typing
	// nor be lost when the name is saved.
	await dictate("Said meanwhile.");
	await type("Mira");
	await press("Return");
	await until(async () => (await lines())[0]?.startsWith("Mira"));
	const stored = () => app.main(({ made }, id) => made.databaseManager.getNote(id)?.transcript ?? "", noteId);
	// The dialog may show the name before the database has it. The bracket tells that the
	// transcript is now stored as a JSON array, which the next step parses.
	await until(async () => (await stored()).startsWith("["));
	const rows = JSON.parse(await stored()) as {
		text: string;
		speakerName?: string;
		transcriptionId?: number;
	}[];
	// All three rows must survive the naming, in the order they were said. Rows without a
	// recording lack the key, which reads as undefined.
	expect(rows.map(({ text, transcriptionId }) => [text, transcriptionId])).toEqual([
		["The plasterer comes on Tuesday.", recordingId],
		["Without a recording.", undefined],
		["Said meanwhile.", undefined],
	]);

	await focus("[role=dialog] .line .check");
	await press("space");
	await until(() => panel("document.querySelector('.line.is-selected') !== null"));
	await choose("Assign to…"); // a name for all that is selected
	await until(() => panel("document.activeElement.placeholder === 'Type a name or email'"));
	await type("Ada");
	await press("Return");
	await until(async () => (await lines())[0]?.startsWith("Ada"));
	// The next key press goes to whatever has the focus, so the keyboard must be back at the
	// checkbox before space can select the line again.
	await until(
		() => panel("document.activeElement.matches('.line .check')"),
		"the keyboard in the transcript",
	);
	await press("space");
	await until(() => panel("document.querySelector('.line.is-selected') !== null"));
	await press("Escape");
	await until(() => panel("document.querySelector('.line.is-selected') === null"));
	// Escape has cleared the selection only; a line that can still be read means that the dialog
	// stayed open.
	expect(await lines()).toHaveLength(1);
	// Deleted through the other window, so the panel has to learn of it by itself, close the
	// dialog and move the focus to the recording that is left.
	await app.page("mainWindow", `appBridge.deleteTranscriptions([${recordingId}])`);
	await until(() => panel("document.querySelector('[role=dialog]') === null"));
	await until(() => panel("document.querySelectorAll('.recording').length === 1"), "the other recording");
	await until(
		() => panel("document.activeElement.matches('.recording .item-cover')"),
		"the keyboard at what is left",
	);
	await app.main(({ made }, id) => void made.databaseManager.deleteNote(id), noteId);
});

test("what is marked in a long transcript is copied whole, as its lines", async () => {
	const words = Array.from({ length: 90 }, (_, index) => `Sentence ${index}`);
	const noteId = await app.main(async ({ made }, said) => {
		const { note } = made.databaseManager.saveNote("Lesson", "");
		// The lines are four seconds apart: index 0 gets 0, index 89 gets 356000. The first one's
		// time is expected as "0:00" below.
		const lines = said.map((text, index) => ({
			id: `${index}`,
			text,
			source: "mic",
			timestamp: index * 4000,
		}));
		made.databaseManager.saveTranscription(said.join(" "), null, { noteId: note.id });
		made.databaseManager.updateNote(note.id, { transcript: JSON.stringify(lines) });
		made.windowManager.sendToControlPanel("navigate-to-note", { noteId: note.id, folderId: null });
		return note.id;
	}, words);
	await until(() => panel("document.querySelector('.note-title')?.textContent === 'Lesson'"));
	await clickOn(panel, "Recordings");
	await focus(".page .item-cover");
	await press("Return");
	await until(async () => (await lines()).length > 0);
	// Copies with the shortcut and reads the system's clipboard, so it checks what another program
	// would receive.
	const copied = async () => {
		await press("ctrl+c");
		return app.desktop.run("xclip", "-selection", "clipboard", "-o");
	};
	await press("ctrl+a");
	// Ninety lines joined by line breaks, with no times or speakers among them.
	expect(await copied()).toBe(words.join("\n"));
	// A selection within the time alone is copied as it stands, not replaced by the lines of the
	// transcript.
	await panel("getSelection().selectAllChildren(document.querySelector('[role=dialog] .time'))");
	expect(await copied()).toBe("0:00");

	const list = "document.querySelector('[role=dialog] .transcript')";
	// Turns positions in the page into positions on the screen, which `xdotool` needs. What the
	// window has beyond its page is taken to lie above and to the left: with screenY 0,
	// outerHeight 800 and innerHeight 760, a line at 100 is pressed at 40 + 100 + 5 = 145. `below`
	// is 20 pixels under the list's lower edge.
	const [x = 0, y = 0, below = 0] = await panel<number[]>(`(() => {
		const { x, y } = ${list}.querySelector("[data-words]").getBoundingClientRect();
		const top = screenY + outerHeight - innerHeight;
		return [screenX + outerWidth - innerWidth + x, top + y + 5, top + ${list}.getBoundingClientRect().bottom + 20].map(Math.round);
	})()`);
	const hand = (...words: (string | number)[]) => app.desktop.run("xdotool", ...words.map(String));
	// A plain click drops the earlier selection, so that what is copied at the end can only come
	// from the drag.
	await hand("mousemove", x, y, "click", 1);
	await until(() => panel("getSelection().isCollapsed"), "nothing marked");
	// The button stays down after this call. A short move begins the marking, and then the pointer
	// rests below the list so that it scrolls on by itself until the end.
	await hand("mousedown", 1, "mousemove", x + 9, y + 30, "sleep", 0.2, "mousemove", x + 300, below);
	// Two pixels of tolerance, because scroll positions can be fractions while the heights are
	// rounded.
	await until(
		() => panel(`${list}.scrollTop + ${list}.clientHeight > ${list}.scrollHeight - 2`),
		"the last lines",
	);
	await until(
		() => panel("getSelection().focusNode?.textContent.endsWith('Sentence 89')"),
		"the last line marked",
	);
	await hand("mouseup", 1);
	// The first lines have long been scrolled out of sight by now, and still the copy must hold
	// all ninety.
	expect(await copied()).toBe(words.join("\n"));
	await press("Escape");
	await app.main(({ made }, id) => made.databaseManager.deleteNote(id), noteId);
});
