/*
 * Drives recordings into notes from end to end: real key presses, clicks in the app's pages and
 * sound from a simulated microphone go in, and what the database, the pages and the sound server
 * then hold is checked. All tests share one desk, so notes pile up and a setting stays as chosen
 * until a later test changes it; the order of the tests therefore matters. A usual test opens a
 * note, starts through the bar, waits for an open microphone, speaks, stops, and polls for words,
 * since nearly every effect arrives late. Expressions in quotes run inside a window's page,
 * functions given to desk.app.main in the main process.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { afterAll, afterEach, beforeAll, expect, onTestFailed, onTestFinished, test } from "vitest";
import { type DictationDesk, startDictationDesk } from "./dictationDesk.ts";
import { openMeetingDesk } from "./meetingDesk.ts";
import { installStandInWhisper } from "./standInWhisper.ts";
import { until } from "./testDesktop.ts";

const SENTENCE = "we need to buy new chairs for the office";
/** On a busy computer the engine may hear "the new chairs". */
const HEARD = expect.stringContaining("new chairs for the office");
/** Of a side's file. */
const TWO_SECONDS = 96_000;

const engine = installStandInWhisper();
let desk: DictationDesk;
let meeting: ReturnType<typeof openMeetingDesk>;
beforeAll(async () => {
	desk = await startDictationDesk(engine);
	meeting = openMeetingDesk(desk);
	await meeting.agree();
	// Without a spoken announcement recordings start sooner; the tests about announcements switch
	// it on for themselves.
	await desk.choose({ speakRecordingNotice: false });
});
/** A test that fails leaves no recording open for those behind it. */
afterEach(async () => {
	// True only when the list was empty before this call stopped anything. With two recordings
	// running, the first call stops both and gives false, and a later call that finds none ends
	// the wait.
	const endAll = () =>
		desk.app.main(({ made: { runningRecordings } }) => {
			const all = runningRecordings.list();
			for (const { id } of all) runningRecordings.stop(id);
			return all.length === 0;
		});
	await until(endAll, "the end of all recordings");
});
afterAll(() => desk.end());

test("what is said after a press of the button stands in the note, and another recording may begin meanwhile", async () => {
	const { openNote, pressBar, pressHotkey, isRecording, words, lines } = meeting;
	const noteId = await openNote("Office");
	await pressBar();
	await isRecording();
	await desk.microphone.say(SENTENCE);
	await desk.microphone.answer("how many people will come on monday");
	// Stops the first recording. Its words are not awaited yet, so the second recording begins
	// while they may still be in the making.
	await pressBar();
	const other = await openNote("Home");
	await pressHotkey();
	await isRecording();
	expect(await words(noteId)).toMatchObject([
		{ text: HEARD, source: "mic", speaker: "you" },
		{ text: "how many people will come on monday", source: "system" },
	]);

	await desk.microphone.say("this is another sentence");
	await pressHotkey();
	await words(other);
	// Still the two lines from before: the sentence spoken into the other note has not strayed
	// into this one.
	expect((await lines(noteId)).length).toBe(2);
});

test("what is said can be read while the recording goes on", async () => {
	const { openNote, pressBar, isRecording, words, panel } = meeting;
	const noteId = await openNote("Live");
	await pressBar();
	await isRecording();
	await desk.microphone.say(SENTENCE);
	// Whoever begins to look sees the newest words at once.
	const look = async () => {
		for (const tab of ["raw", "transcript"])
			await panel(`document.querySelector(".segmented [data-value=${tab}]").click()`);
		await pause(500);
		return panel(`document.querySelector(".transcript")?.textContent.includes("new chairs for the office")`);
	};
	await until(look, "live words");
	const progress = "/Transcribed to 0:\\d+ · next in/.test(document.querySelector('.page').textContent)";
	await until(() => panel(progress), "how far it is"); // unless it goes on just now
	// While the recording runs, the live words stand in the page alone. The note in the database
	// gets its lines after the stop.
	expect(await meeting.lines(noteId)).toEqual([]);
	await pressBar();
	expect(await words(noteId)).toMatchObject([{ text: HEARD }]);
});

test("who reads along still sees the last words in a lower window, and those that follow", async () => {
	const { openNote, pressBar, isRecording, shows, panel } = meeting;
	const noteId = await openNote("Long talk");
	await pressBar();
	await isRecording();
	// Puts numbered lines straight into the note, which is quicker than speaking forty of them.
	// Each call replaces the whole transcript, so write(41) is the same list with one line more.
	const write = (count: number) => {
		const lines = Array.from({ length: count }, (_, line) => ({ text: `Line ${line + 1}`, source: "mic" }));
		return panel(`appBridge.replaceDictationTranscriptSegments(${noteId}, ${JSON.stringify(lines)})`);
	};
	// The line must exist and the list must stand at its very end. With a scrollHeight of 1000 and
	// a clientHeight of 400, a scrollTop of 600 leaves 0 and passes, while 560 leaves 40 and
	// fails. Less than 1 is allowed because scrollTop can be a fraction.
	const isShown = (line: number) =>
		panel(`(() => {
			const list = document.querySelector(".transcript");
			const { scrollTop, scrollHeight, clientHeight } = list;
			return list.textContent.includes("Line ${line}") && scrollHeight - clientHeight - scrollTop < 1;
		})()`);
	await write(40);
	await until(() => panel("document.querySelector('.transcript') !== null"));
	// Far more than the list is high; the browser stops at the end.
	await panel("document.querySelector('.transcript').scrollTo(0, 1e6)");
	await until(() => isShown(40), "the end");
	await desk.app.main(({ made }) => {
		// Has to come before the new bounds, so that they apply to an ordinary window and not to a
		// maximised one.
		made.windowManager.controlPanelWindow!.unmaximize();
		made.windowManager.controlPanelWindow!.setBounds({ width: 1024, height: 640 });
	});
	// The page learns of its new size later than the window. Without this wait the next check
	// could pass on the old, higher layout.
	await until(async () => (await panel<number>("innerHeight")) <= 640, "a lower window");
	await until(() => isShown(40), "the last words");
	await write(41);
	await until(() => isShown(41), "the words that followed");
	await pressBar();
	await shows("Record into this note");
});

test("a planned meeting is offered, and recorded into its one note", async () => {
	const { shows, pressBar, isRecording } = meeting;
	// One whole round: the event is planned, offered, accepted, recorded and stopped. It runs
	// twice with the same event id, so the second round has to find the note of the first instead
	// of making another.
	const accept = async () => {
		await desk.app.main(({ made }) => {
			const time = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString();
			const event = { id: "budget", calendar_id: "work", summary: "Budget", start_time: time(0) };
			made.databaseManager.upsertCalendarEvents([{ ...event, end_time: time(30) }]);
			// In this mode the meeting is offered and waits for a click, whereas "auto" in the
			// next test starts without one.
			made.databaseManager.setCaptureMode("event", "budget", "prompt");
			made.meetingDetectionEngine.promptForCalendarMeeting(
				made.databaseManager.getCalendarEventById("budget")!,
			);
		});
		const start = "document.querySelector('.btn-primary')";
		await until(() => desk.app.page("notificationWindow", `${start} !== null`), "the offer");
		await desk.app.page("notificationWindow", `${start}.click()`);
		await shows("Budget — ");
		await isRecording();
		await pressBar();
		await shows("Record into this note");
	};
	await accept();
	await accept();
	const notes = await desk.app.main(({ made }) => made.databaseManager.getNotes());
	expect(notes.filter((note: { title: string }) => note.title.startsWith("Budget"))).toHaveLength(1);
});

test("a meeting that is marked for it is recorded by itself, though the window is closed", async () => {
	const { shows, isRecording, pressBar, words, panel } = meeting;
	await desk.app.main(({ made }) => {
		const { databaseManager: store, googleCalendarManager, windowManager } = made;
		// Destroyed, not hidden: the recording has to bring a control panel back by itself, and
		// the checks below read from that new window.
		windowManager.controlPanelWindow?.destroy();
		// Defined in here because the function runs in the main process, away from the test's own
		// variables. The meeting began a minute ago and lasts another 30, so it is under way when
		// the calendar is looked at.
		const time = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString();
		store.upsertCalendarEvents([
			{ id: "talk", calendar_id: "work", summary: "Chairs", start_time: time(-1), end_time: time(30) },
		]);
		store.setCaptureMode("event", "talk", "auto");
		// Makes the calendar look at its events now, so that the test need not wait for a timer.
		googleCalendarManager.onWakeFromSleep();
	});
	await shows("Chairs — ");
	await isRecording();
	await desk.microphone.say(SENTENCE);
	// A click made by script moves no focus, so the event that a real press would bring is sent by
	// hand. It would show up below if it made this note the target of dictations.
	const focus = `dispatchEvent(new FocusEvent("focusin", { bubbles: true }))`;
	await panel(`document.querySelector(".capture .record button").${focus}`); // as a press by hand does
	await pressBar();
	const { id } = await desk.app.main(({ made }) => made.databaseManager.getNoteByCalendarEventId("talk")!);
	expect(await words(id)).toMatchObject([{ text: HEARD }]);
	expect(await panel("Number(localStorage.dictationTargetNoteId)")).not.toBe(id); // nobody has written there
	// Takes the mark off the event, which lasts 30 minutes and so is still under way during the
	// tests that follow.
	await desk.app.main(({ made }) => {
		made.googleCalendarManager.disconnect();
		made.databaseManager.clearCaptureMode("event", "talk");
	});
});

test("a headset that is chosen while a recording runs is heard from then on, and again whenever it has dropped out", async () => {
	const { openNote, pressBar, isRecording, shows, words, panel } = meeting;
	const { run } = desk.app.desktop;
	// The headset is a second source fed by the same room, so a sentence that is said there
	// reaches both it and the first microphone.
	const device = ["source_name=headset", "source_properties=device.description=Headset"];
	// Gives the number of the loaded module, which is what unloading needs. Each plugging in gives
	// a number of its own, so the variable below is set anew every time and the clean-up unloads
	// the latest one.
	const plugIn = () => run("pactl", "load-module", "module-remap-source", "master=room.monitor", ...device);
	// Asks the sound server rather than the app. The tabs around the name demand the whole name,
	// and since a dot matches no line break, RUNNING has to stand in the line of that same source.
	const isOpen = async (name: string) =>
		new RegExp(`\\t${name}\\t.*RUNNING`).test(await run("pactl", "list", "short", "sources"));
	let headset = await plugIn();
	onTestFinished(async () => {
		await desk.choose({ preferBuiltInMic: true, selectedMicDeviceId: "" });
		await run("pactl", "unload-module", headset);
	});
	const noteId = await openNote("Headset");
	await pressBar();
	await isRecording();
	// The page has to look the id up itself, because a browser gives out device ids of its own
	// making, unlike the names the sound server uses. Until the headset is listed this gives
	// undefined and is tried again.
	const find = `navigator.mediaDevices.enumerateDevices()
		.then((all) => all.find(({ label }) => label.includes("Headset"))?.deviceId)`;
	const selectedMicDeviceId = await until(() => panel<string>(find), "the headset");
	await desk.choose({ preferBuiltInMic: false, selectedMicDeviceId });
	await until(() => isOpen("headset"), "a recording of the headset");
	// Twice, because a recovery that works once may have used up what it needs for the next time.
	for (const time of ["first", "second"]) {
		await run("pactl", "unload-module", headset);
		await until(() => isOpen("microphone"), `another microphone, the ${time} time`);
		headset = await plugIn();
		await until(() => isOpen("headset"), `a recording of the headset again, the ${time} time`);
	}
	// The microphone that stepped in has to be let go. Otherwise the sentence below could be heard
	// through it, and the test would say nothing about the headset.
	await until(async () => !(await isOpen("microphone")), "one microphone alone");
	await desk.microphone.say(SENTENCE);
	await pressBar();
	await shows("Record into this note");
	expect((await words(noteId)).map(({ text }) => text)).toContainEqual(HEARD);
});

test("a recording goes on when the sound server has begun anew", async () => {
	const { openNote, pressBar, isRecording, words } = meeting;
	const noteId = await openNote("New server");
	await pressBar();
	await isRecording();
	await desk.microphone.restart();
	// The bar may go on saying that it records while the source is gone, so the microphone itself
	// is asked before anything is said.
	await until(desk.microphone.isOpen, "the microphone again");
	await desk.microphone.say(SENTENCE);
	await pressBar();
	expect((await words(noteId)).map(({ text }) => text)).toContainEqual(HEARD);
});

test.each(["control panel", "overlay"])(
	"whoever is in a call that the %s records hears that the microphone is gone, and is heard again once it is back",
	async (by) => {
		const { openNote, pressBar, pressHotkey, isRecording, shows, words } = meeting;
		const noteId = await openNote(`Wireless, ${by}`);
		// Both ways record into the same note, but another window is in charge of the recording:
		// the overlay is told to start by the main process, the control panel by its own button.
		if (by === "overlay")
			await desk.app.main(({ made }, id) => made.windowManager.sendStartDictation({ noteId: id }), noteId);
		else await pressBar();
		await isRecording();
		const isInFront = () => desk.app.main(({ made }) => made.windowManager.getControlPanelSurface().focused);
		await until(isInFront, "the control panel"); // hidden on its way there, it would come back
		await desk.app.main(({ made }) => made.windowManager.hideControlPanelToTray());
		await until(async () => !(await isInFront()), "somebody who looks elsewhere");
		// Waits for the notice to come or to go, depending on the argument. The comparison with
		// === lets one expression serve both, and a page without the element makes the attempt
		// fail instead of counting as no notice.
		const overlayTells = (isTold: boolean) =>
			until(
				() =>
					desk.app.page(
						"mainWindow",
						`document.querySelector(".toasts").textContent.includes("The microphone is gone") === ${isTold}`,
					),
				`a notice: ${isTold}`,
			);
		onTestFailed(() => desk.microphone.restart()); // else all tests behind it have none
		await desk.microphone.unplug();
		await overlayTells(true);
		await desk.microphone.restart();
		await overlayTells(false);
		await shows("Recording");
		await desk.microphone.say(SENTENCE);
		await pressHotkey();
		expect((await words(noteId)).map(({ text }) => text)).toContainEqual(HEARD);
	},
);

test("the overlay doesn't hide the button that tries a recording again, but tells of it when nobody can see that", async () => {
	const { openNote, pressBar, pressHotkey, isRecording, panel } = meeting;
	const failed = (window: "mainWindow" | "controlPanelWindow") =>
		desk.app.page(window, `document.querySelector(".toasts").textContent.includes("not be recognised")`);
	// Set once ahead of the loop, so both rounds meet an engine that fails, and cleared after it
	// so that later tests get their words again.
	engine.script({ answers: [{ status: 500 }] });
	for (const isHidden of [false, true]) {
		await openNote(isHidden ? "Out of sight" : "In sight");
		await pressBar();
		await isRecording();
		await desk.microphone.say(SENTENCE);
		// In both rounds the control panel is without the focus. The difference is whether it can
		// still be seen: behind another window it can, once hidden it can't.
		if (isHidden)
			await desk.app.main(({ made }) => made.windowManager.controlPanelWindow?.hide()); // to the tray
		else await desk.text.focus();
		await pressHotkey();
		await until(() => failed("controlPanelWindow"), "a notice");
		if (isHidden) await until(() => failed("mainWindow"), "a notice in the overlay");
		// Gives a notice in the overlay time to appear where none belongs. Checked at once, its
		// absence in the first round would prove nothing.
		await pause(200);
		expect(await failed("mainWindow")).toBe(isHidden);
		// Closes what this round has left, since the next one looks for the same words and would
		// find the old notice.
		await panel("for (const close of document.querySelectorAll('.toast .close')) close.click()");
	}
	engine.script({});
});

test("a page that loads again leaves what was said until then in the note, into which the recording can go on", async () => {
	const { openNote, pressBar, isRecording, words, shows, panel } = meeting;
	const noteId = await openNote("Reloaded");
	await pressBar();
	await isRecording();
	await desk.microphone.say(SENTENCE);
	await panel("location.reload()");
	// Nobody has pressed stop: the words said before the reload have to reach the note all the
	// same.
	expect(await words(noteId)).toMatchObject([{ text: HEARD }]);
	await until(async () => !(await desk.microphone.isOpen()), "a closed microphone");
	// Leaves the note, so that the button in the notice has to lead back to it.
	await openNote("Something else");
	const goOn =
		"[...document.querySelectorAll('.toast')].find((one) => one.textContent.includes('Reloaded'))?.querySelector('.btn')";
	// A click gives undefined, so ?? goes on to the second half. That is false while no notice
	// names the note, which means another attempt, and true once the button has been found and
	// clicked.
	await until(() => panel(`${goOn}?.click() ?? ${goOn} !== undefined`), "a notice with the way on");
	await shows("Reloaded");
	await isRecording();
	await pressBar();
	await until(async () => !(await desk.microphone.isOpen()), "a closed microphone");
});

test("who stops a recording while it is announced isn't recorded; the room hears of it without any other notice", async () => {
	const { openNote, pressBar, pressHotkey, shows, lines, panel } = meeting;
	// Voices load after the page does, and the announcement below is expected to be spoken.
	await until(() => panel("speechSynthesis.getVoices().length > 0"), "voices");
	await desk.choose({
		speakRecordingNotice: true,
		notificationsEnabled: false,
		notifyRecordingStarted: false,
	});
	const noteId = await openNote("Secret");
	await pressBar();
	// The stop has to fall into the announcement. Pressed earlier or later, the hotkey would test
	// something else.
	await until(() => panel("speechSynthesis.speaking"), "the announcement");
	await shows("Recording starts");
	await pressHotkey();
	await shows("Record into this note");
	await until(() => panel("!speechSynthesis.speaking"), "silence");
	// Spoken after the stop on purpose: a microphone that had opened late would pick this up, and
	// the note would get a line.
	await desk.microphone.say(SENTENCE);
	expect([await desk.microphone.isOpen(), await lines(noteId)]).toEqual([false, []]);
});

test("whoever is recorded behind a closed window sees the icon, also one that hides itself", async () => {
	const { openNote, pressBar, isRecording } = meeting;
	// Two things have to agree at the same moment: the state that the page draws and whether the
	// window is in sight. The state alone isn't enough, as a hidden window can draw it too.
	const overlay = (state: "conversation" | "idle", isVisible: boolean) =>
		until(async () => {
			const isDrawn = await desk.app.page(
				"mainWindow",
				`document.querySelector(".mic[data-state=${state}]") !== null`,
			);
			const isInSight = await desk.app.main(({ made }) => made.windowManager.isDictationPanelVisible());
			return isDrawn && isInSight === isVisible;
		}, `the overlay: ${state}`);
	await desk.choose({ floatingIconAutoHide: true });
	onTestFinished(() => void desk.choose({ floatingIconAutoHide: false }));
	// The starting point: with nothing to record, the icon has hidden itself. Without this the
	// later check that it is visible could pass on an icon that had never gone.
	await overlay("idle", false);
	await openNote("Staff room");
	await pressBar();
	await isRecording();
	await desk.app.main(({ made }) => made.windowManager.controlPanelWindow?.close());
	await overlay("conversation", true);
	// The button that stops the recording lives in the control panel, so the window is needed
	// again.
	await desk.app.main(({ made }) => made.windowManager.createControlPanelWindow());
	await pressBar();
	await overlay("idle", false);
});

test("a note that is deleted and brought back shows that it is still recorded", async () => {
	const { openNote, pressBar, isRecording, shows, panel } = meeting;
	const noteId = await openNote("Back again");
	await pressBar();
	await isRecording();
	await panel(`appBridge.deleteNote(${noteId})`);
	// The page must have let go of the note first. Otherwise "Stop" further down could still come
	// from the bar that was there before the deletion.
	await until(() => panel("document.querySelector('.capture') === null"), "no note");
	await panel(`appBridge.restoreNote(${noteId})`);
	await desk.app.main(({ made }, noteId) => {
		made.windowManager.sendToControlPanel("navigate-to-note", { noteId, folderId: null });
	}, noteId);
	await shows("Stop");
	await pressBar();
	await shows("Record into this note");
});

test("a note that is renamed and moved while it is recorded is found by its new name, in its new place", async () => {
	const { openNote, pressBar, isRecording, shows, panel } = meeting;
	const noteId = await openNote("Untitled");
	await pressBar();
	await isRecording();
	// The folder has to exist before the note can move, as its id comes with the answer. Name and
	// place then change in one update.
	await panel(`appBridge.createFolder("Board").then(({ folder }) =>
		appBridge.updateNote(${noteId}, { title: "Quarterly review", folder_id: folder.id }))`);
	// Leaves the note for another view, where the pill is the way back to the running recording.
	await panel("document.querySelector('.rail button[aria-label=Chat]').click()");
	const goBack = `[...document.querySelectorAll(".meeting-pill button")].find((one) => one.textContent.includes("Quarterly review"))`;
	// Clicks at each attempt until the pill has gone, which is the sign that the recorded note is
	// in view again.
	await until(() =>
		panel(`${goBack}?.click() === undefined && document.querySelector(".meeting-pill") === null`),
	);
	await until(
		() => panel("document.querySelector('.titlebar').textContent.includes('Board')"),
		"its workspace",
	);
	await pressBar();
	await shows("Record into this note");
});

/** A busy computer leaves gaps in the sound, which part a sentence. */
const sidesOf = async (noteId: number) => [
	...new Set((await meeting.words(noteId)).map(({ source }) => source)),
];

test("a call that the overlay records has both sides, also for whoever dictates alone", async () => {
	const noteId = await meeting.openNote("Call");
	await desk.app.main(({ made }, id) => made.windowManager.sendStartDictation({ noteId: id }), noteId);
	await until(desk.isRecording, "recording");
	await desk.microphone.say(SENTENCE);
	await desk.microphone.answer("how many people will come on monday");
	await meeting.pressHotkey();
	expect(await sidesOf(noteId)).toEqual(["mic", "system"]);
});

test("a dictation with speakers has both sides, too", async () => {
	const noteId = await meeting.openNote("Dictated");
	// The next test sets a new target note only and relies on the other two settings from here.
	await desk.choose({
		speakerDiarizationEnabled: true,
		dictationDestination: "note",
		dictationTargetNoteId: noteId,
	});
	await desk.pressHotkey();
	await until(desk.isRecording, "recording");
	await desk.microphone.say(SENTENCE);
	await desk.microphone.answer("how many people will come on monday");
	await desk.pressHotkey();
	expect(await sidesOf(noteId)).toEqual(["mic", "system"]);
	const toast = "document.querySelector('.toasts')?.textContent.includes('speaker labels')";
	await until(() => desk.app.page("mainWindow", toast), "a notice");

	// Nobody else has spoken, and our tone is nobody's; on a busy computer it may sound too late once.
	const isHeardAlone = async () => {
		const [asked, { length }] = [engine.requests().length, await meeting.lines(noteId)];
		await desk.dictate(SENTENCE);
		await until(async () => (await meeting.lines(noteId)).length > length, "another line");
		return engine.requests().length - asked === 1;
	};
	await until(isHeardAlone, "a dictation of which the engine gets the microphone's side alone");
});

test("a dictation with speakers gets on without a disk", async () => {
	const noteId = await meeting.openNote("Full disk");
	await desk.choose({ dictationTargetNoteId: noteId });
	await desk.app.main(({ made }) => {
		// Stands for a full disk: whoever asks for room to store the sound gets the error that a
		// write would bring.
		made.batchRecordings.requireRoom = () => {
			throw new Error("ENOSPC: no space left on device");
		};
	});
	await desk.dictate(SENTENCE);
	const transcript = () =>
		desk.app.main(({ made }, id) => made.databaseManager.getNote(id)?.transcript, noteId);
	// The transcript is compared as the text that is stored, without parsing, so the words count
	// whether they stand there plain or within JSON.
	expect(await until(transcript, "words in the note")).toEqual(HEARD);
});

test("the tone that announces a recording isn't in it, however late it sounds", async () => {
	// Finds the stored sound of the computer's side. Earlier tests may have left such files, so
	// the list from before the recording tells which one is new.
	const tracks = () =>
		readdirSync(desk.app.home, { recursive: true })
			.map(String)
			.filter((name) => name.endsWith("system.pcm"));
	const before = tracks();
	await meeting.openNote("Tone");
	await desk.choose({ speakRecordingNotice: true });
	// Without voices the announcement falls back to a tone, and each audio context starts a second
	// late, which pushes the tone towards the recording. The braces keep the constant local to
	// this snippet, and a plain function is needed because resume must be called on its own
	// context.
	await meeting.panel(`{
		speechSynthesis.getVoices = () => [];
		const { resume } = AudioContext.prototype;
		AudioContext.prototype.resume = async function () {
			await new Promise((resolve) => setTimeout(resolve, 1000));
			return resume.call(this);
		};
	}`);
	await meeting.pressBar();
	await meeting.isRecording();
	// Before there is a new track, reading "no track" throws and the attempt is repeated.
	// Afterwards it gives false up to 96,000 bytes, and then the sound itself, long enough to hold
	// a tone that came late.
	const sound = await until(() => {
		const track = tracks().find((name) => !before.includes(name));
		const heard = readFileSync(join(desk.app.home, track ?? "no track"));
		return heard.length > TWO_SECONDS && heard;
	}, "sound of the computer");
	// Nothing else plays in the room, so this side is pure zeros; any part of the tone would leave
	// other bytes.
	expect(sound.some((byte) => byte !== 0)).toBe(false);
	await meeting.pressBar();
});
