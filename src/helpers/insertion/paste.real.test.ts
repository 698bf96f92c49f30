/*
 * Pastes into real windows on an X11 test desktop and checks what arrives, what pasteText answers
 * and what the clipboard holds afterwards. ClipboardManager works through one connection, `shell`,
 * while a second one, `user`, acts as another program that copies and reads. Both last for the
 * whole run, and many tests count on the text `alt` of OLD_CLIPBOARD being there when they begin,
 * so a test that leaves something else has to write it back. The Tk text windows save their
 * content to a file, which the tests poll.
 */
import { once } from "node:events";
import { chmodSync, existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Desktop } from "#shell/desktop/desktop.ts";
import { compileHelper } from "#testing/compileHelper.ts";
import { openGtkWindow } from "#testing/gtkWindow.ts";
import { silentLog } from "#testing/silentLog.ts";
import { startDesktop, type TestDesktop, until } from "#testing/testDesktop.ts";
import { startX11 } from "#testing/testX11.ts";
import type { ClipboardFormat } from "#types/shell.ts";
import type { DictationPlace } from "#utils/insertion/dictationPlace.ts";
import { ClipboardManager, type ClipboardNeeds } from "./clipboardManager.ts";

/** A text field like any other, except that each Control key keeps it busy for longer than a paste takes. */
const TEXT_WINDOW = `
	text .t; pack .t; focus -force .t
	bind all <Control_L> { after 300 }
	bind Text <<Paste>> { catch { %W delete sel.first sel.last }; %W insert insert [clipboard get -type UTF8_STRING]; break }
	bind .t <<Modified>> {
		set file [open [lindex $argv 0] w]
		fconfigure $file -encoding utf-8 -translation lf
		puts -nonewline $file [.t get 1.0 "end - 1 chars"]
		close $file
		.t edit modified 0
	}
`;
/**
 * Several formats, one of them with bytes that aren't valid UTF-8, so a restore that kept only the
 * text, or passed everything through text, would be noticed.
 */
const OLD_CLIPBOARD: ClipboardFormat[] = [
	{ type: "text/plain;charset=utf-8", bytes: Buffer.from("alt") },
	{ type: "text/html", bytes: Buffer.from("<b>alt</b>") },
	{ type: "image/png", bytes: Buffer.from([0x89, 0x50, 0x4e, 0x47, 0, 255]) },
	{ type: "x-kde-passwordManagerHint", bytes: Buffer.from("secret") },
];

let machine: TestDesktop;
let shell: Desktop;
/** Another program, with which the user copies. */
let user: Desktop;
/**
 * Counts for files, windows and terminals alike, so no name comes twice in a run.
 */
let files = 0;

beforeAll(async () => {
	machine = await startDesktop({ hasCompositor: false });
	[shell, user] = await Promise.all([startX11(machine), startX11(machine)]);
	// createManager gives the home folder as `appPath`, so the helper has to lie in
	// `resources/bin` below it.
	const programs = join(machine.env.HOME, "resources", "bin");
	mkdirSync(programs, { recursive: true });
	compileHelper("linux-fast-paste", join(programs, `linux-fast-paste-${process.arch}`));
	await user.clipboard.write(OLD_CLIPBOARD);
});
afterAll(async () => {
	// The connections are closed first, while the desktop that they belong to is still there.
	await Promise.all([shell.close(), user.close()]);
	await machine.end();
});

/**
 * Gives a path only. Nothing exists there until a test or a program writes it, which `read` of a
 * window relies on.
 */
const newFile = () => join(machine.env.HOME, `file-${++files}`);
/**
 * `needs` is spread last, so a test can put in its own `wait`, `run`, `env` or `app`. Otherwise
 * accessibility counts as granted, and there are no windows of our own.
 */
const createManager = (needs: Partial<ClipboardNeeds> = {}) =>
	new ClipboardManager({
		shell: {
			...shell,
			system: { trustedForAccessibility: () => true } as never,
			windows: { all: () => [] },
		},
		app: { appPath: machine.env.HOME, resourcesPath: null },
		env: machine.env,
		log: silentLog,
		...needs,
	});

/**
 * A new window gets the keyboard only some time after its program has started. Keys that are sent
 * earlier would go to the window before it.
 */
async function waitForFocus(className: string): Promise<void> {
	await until(async () => (await shell.input.activeWindow())?.classNames.includes(className), className);
}
async function openTextWindow() {
	// Two names move the counter by two, and the window is called after the second: with `file-3`
	// and `file-4` it is `window4`. That makes its class unique for waitForFocus.
	const [script, content] = [newFile(), newFile()];
	writeFileSync(script, TEXT_WINDOW);
	const program = machine.start("wish", script, content, "-name", `window${files}`);
	await waitForFocus(`window${files}`);
	// Until the first change there is no file, which reads as an empty text.
	return { program, read: () => (existsSync(content) ? readFileSync(content, "utf8") : "") };
}
/** Its shell takes a line break for Return, as that of many a server does. */
async function openTerminal() {
	const name = `terminal${++files}`;
	const settings = newFile();
	writeFileSync(settings, "set enable-bracketed-paste off\n");
	machine.start("xterm", "-name", name, "-e", "env", `INPUTRC=${settings}`, "bash", "--norc");
	await waitForFocus(name);
}

test("text arrives as it was said, and the clipboard comes back with all its formats", async () => {
	const field = await openTextWindow();
	// Umlaut, emoji and line break are the places where a wrong encoding or a lost line would
	// show.
	await createManager().pasteText("Grüße 👋\nzwei");
	await expect.poll(field.read).toBe("Grüße 👋\nzwei");
	// The text is awaited first, so the restore has happened by the time all formats are compared.
	await expect.poll(() => user.clipboard.readText()).toBe("alt");
	expect(await user.clipboard.read()).toEqual(OLD_CLIPBOARD);
});

/**
 * Acts as a clipboard history: while `work` runs it reads the clipboard every few milliseconds and
 * collects the texts it sees. The loop is ended and awaited even when `work` throws, so it can't
 * read on into the next test.
 */
async function withHistory(work: (seen: Set<string>) => Promise<unknown>): Promise<void> {
	let isWatching = true;
	const seen = new Set<string>();
	const watch = async () => {
		for (; isWatching; await sleep(5)) seen.add(await user.clipboard.readText());
	};
	const watching = watch();
	try {
		await work(seen);
	} finally {
		isWatching = false;
		await watching;
	}
}
test("a clipboard history that fetches at once isn't taken for the target", async () => {
	const field = await openTextWindow(); // busy when it should paste
	await withHistory(async (seen) => {
		// Control keeps the window busy for 300 ms, time enough for the history to fetch `eins`
		// first. If that counted as the paste, `alt` would be back too early and land in the
		// field.
		await createManager().pasteText("eins");
		await expect.poll(field.read).toBe("eins");
		await expect.poll(() => user.clipboard.readText()).toBe("alt");
		// Shows that the history really did fetch the text; without that the test would prove
		// nothing.
		expect(seen).toContain("eins");
	});
});

test("a text for no window goes into none, and stays on the clipboard though a history has it", async () => {
	await machine.run("wmctrl", "-s", "1"); // an empty workspace
	const manager = createManager();
	// The change of workspace takes a moment. With no window there to have the keyboard, the place
	// has window 0.
	await expect.poll(() => manager.place()).toMatchObject({ window: 0 });
	await withHistory(async () => {
		expect(await manager.pasteText("eins", { place: { window: 0, noteId: null } })).toBe("copied");
		expect(await user.clipboard.readText()).toBe("eins");
	});
	// The place still says that the text is for no window, so one that has opened since must not
	// get it.
	const other = await openTextWindow();
	expect(await manager.pasteText("zwei", { place: { window: 0, noteId: null } })).toBe("elsewhere");
	expect(other.read()).toBe("");
	await user.clipboard.write(OLD_CLIPBOARD);
	await machine.run("wmctrl", "-s", "0");
});

test("of two texts in a row the second is parted from the first, and from no other window's", async () => {
	const field = await openTextWindow();
	// Kept so that the test can come back to this window by its id after others have opened.
	const { id: first } = (await shell.input.activeWindow())!;
	await createManager().pasteText("weg");
	await expect.poll(field.read).toBe("weg");
	await expect.poll(() => user.clipboard.readText()).toBe("alt");
	await machine.run("xdotool", "key", "ctrl+slash"); // selects everything, which is replaced
	// This manager knows nothing of `weg`, so `eins` replaces the selection without a blank before
	// it. `zwei` is queued behind `eins` and gets one.
	const manager = createManager();
	await Promise.all([manager.pasteText("eins"), manager.pasteText("zwei")]);
	await expect.poll(field.read).toBe("eins zwei");
	await expect.poll(() => user.clipboard.readText()).toBe("alt");
	const other = await openTextWindow();
	await manager.pasteText("drei");
	await expect.poll(other.read).toBe("drei");
	const { id } = (await shell.input.activeWindow())!;
	await shell.input.activate(first); // and back, as between a chat and a letter
	await manager.pasteText("noch eins");
	await expect.poll(field.read).toBe("eins zwei noch eins");
	await shell.input.activate(id);

	// While F8 is registered, its presses don't count as something done in the window, so `vier`
	// still gets its blank.
	await shell.shortcuts.register("F8", () => {});
	await machine.run("xdotool", "key", "F8", "key", "F8"); // two presses, and no dictation tells of the first
	await manager.pasteText("vier");
	await expect.poll(other.read).toBe("drei vier");
	await shell.shortcuts.unregister("F8"); // it belongs to the desktop, and the next dictation tells
	await machine.run("xdotool", "key", "Return");
	await machine.run("xdotool", "key", "F8");
	// Takes back only the F8, not the Return before it. `fünf` therefore begins the new line
	// without a blank.
	manager.excuseLastPress();
	await manager.pasteText("fünf");
	await expect.poll(other.read).toBe("drei vier\nfünf");

	// Nothing of this changes anything where the last text ended.
	await machine.run("xdotool", "key", "ctrl+s", "key", "alt+Tab");
	await openTextWindow();
	await machine.run("xdotool", "type", "looked up");
	// The typing went into another window and the F8 is excused below, so the end of `fünf` still
	// counts and `sechs` is parted from it.
	await machine.run("xdotool", "key", "alt+Tab", "windowactivate", "--sync", `${id}`, "key", "F8");
	manager.excuseLastPress();
	await manager.pasteText("sechs");
	await expect.poll(other.read).toBe("drei vier\nfünf sechs");

	await machine.run("xdotool", "key", "Return");
	manager.prepare(); // the pointer comes to the overlay, and a dictation may begin
	await machine.run("xdotool", "key", "super+F8");
	// The Return came before `prepare()` and must still count after this press is excused, so
	// `sieben` gets no blank.
	manager.excuseLastPress();
	await manager.pasteText("sieben");
	await expect.poll(other.read).toBe("drei vier\nfünf sechs\nsieben");
});

test("who presses Return as soon as the words are there finds no blank in the next line", async () => {
	const field = await openTextWindow();
	const manager = createManager();
	const pasting = manager.pasteText("eins");
	// Return follows as soon as the field holds something, while pasteText may still be at work.
	// It has to be counted as coming after `eins`: `zwei` then gets no blank, and only `drei`
	// does.
	await until(field.read);
	await machine.run("xdotool", "key", "Return");
	await pasting;
	await manager.pasteText("zwei");
	await manager.pasteText("drei");
	await expect.poll(field.read).toBe("eins\nzwei drei");
});

test("a click counts where it went, not where the keyboard was before", async () => {
	const field = await openTextWindow();
	const { id } = (await shell.input.activeWindow())!;
	// The first window goes to the upper left and the second to 700, 500, so the click near the
	// corner of the first isn't covered.
	await machine.run("wmctrl", "-i", "-r", `${id}`, "-e", "0,0,0,500,300");
	const manager = createManager();
	await manager.pasteText("eins");
	await openTextWindow();
	await machine.run("wmctrl", "-r", ":ACTIVE:", "-e", "0,700,500,500,300");
	await machine.run("xdotool", "mousemove", "--window", `${id}`, "4", "4", "click", "1"); // before the word
	await until(async () => (await shell.input.activeWindow())?.id === id);
	await manager.pasteText("zwei");
	// The click put the cursor before `eins`, so a blank here would mean that it was counted for
	// the other window.
	await expect.poll(field.read).toBe("zweieins");

	const { program } = await openTextWindow();
	await machine.run("wmctrl", "-r", ":ACTIVE:", "-e", "0,700,500,500,300");
	// The point 900, 600 lies in the new window, which spans 700 to 1200 and 500 to 800. This
	// click must not count for the first window, so `drei` is still parted from `zwei`.
	await machine.run("xdotool", "mousemove", "900", "600", "click", "1");
	program.kill(); // as by its own button
	await until(async () => (await shell.input.activeWindow())?.id === id);
	await manager.pasteText("drei");
	await expect.poll(field.read).toBe("zwei dreieins");
});

test("a window that closes with its text leaves no blank to the next one that gets its number", async () => {
	const manager = createManager();
	const first = await openTextWindow();
	const pasting = manager.pasteText("eins");
	// The words have to be there before the window is killed, so that there is a last text whose
	// window is gone.
	await until(first.read);
	first.program.kill();
	await pasting;
	const next = await openTextWindow();
	await manager.pasteText("zwei");
	await expect.poll(next.read).toBe("zwei");
	next.program.kill();
});

test("a text that nobody takes stays on the clipboard, and holds up the next one only briefly", async () => {
	const script = newFile();
	// The window takes the keyboard but has nothing bound to a paste, so it never fetches the
	// text.
	writeFileSync(script, "focus -force .");
	const deaf = machine.start("wish", script, "-name", "deaf");
	await waitForFocus("deaf");
	const manager = createManager();
	const startedAt = Date.now();
	// Both are queued at once. The first has another text waiting behind it and gives up sooner,
	// the second takes its full time. Comparing the two durations spares the test a fixed limit.
	const [first, second] = [manager.pasteText("eins"), manager.pasteText("zwei")];
	expect(await first).toBe("copied");
	const firstEndedAt = Date.now();
	expect(await second).toBe("copied");
	expect(firstEndedAt - startedAt).toBeLessThan(Date.now() - firstEndedAt); // nobody waited for the second one
	const { type } = OLD_CLIPBOARD[0]!;
	expect(await user.clipboard.read()).toEqual([{ type, bytes: Buffer.from("zwei") }]);
	const third = manager.pasteText("drei");
	await until(async () => (await user.clipboard.readText()) === "drei");
	// A copy by the user while the text still waits to be fetched turns the answer from `copied`
	// into `missed`, and the user's copy stays.
	await user.clipboard.writeText("neu");
	expect(await third).toBe("missed");
	expect(await user.clipboard.readText()).toBe("neu");
	await user.clipboard.write(OLD_CLIPBOARD);
	deaf.kill();
});

test("a program that is busy for longer gets each text once", async () => {
	const program = await openGtkWindow(machine, "Busy");
	const manager = createManager();
	// SIGSTOP freezes the process, which fetches nothing until SIGCONT. Both texts have to wait
	// for it, and neither may be lost or pasted twice.
	program.kill("SIGSTOP");
	const pasting = Promise.all(["eins", "zwei"].map((text) => manager.pasteText(text)));
	await sleep(4000);
	program.kill("SIGCONT");
	expect(await pasting).toEqual(["pasted", "pasted"]);
	expect(await user.clipboard.readText()).toBe("alt");
	// This window writes no file, so its content is selected and copied in order to read it.
	await machine.run("xdotool", "key", "ctrl+a", "key", "ctrl+c");
	await expect.poll(() => user.clipboard.readText()).toBe("eins zwei");
	await user.clipboard.write(OLD_CLIPBOARD);
	program.kill();
});

test("a program that hangs keeps no text from another one, and gets its own when it wakes", async () => {
	const program = await openGtkWindow(machine, "Hanging");
	const manager = createManager();
	program.kill("SIGSTOP");
	const late = manager.pasteText("eins");
	// Lets the first paste get going before another window takes the keyboard.
	await sleep(500);
	const field = await openTextWindow();
	expect(await manager.pasteText("zwei")).toBe("pasted");
	await expect.poll(field.read).toBe("zwei");
	// The old clipboard is back already, though `eins` is still owed to the frozen window, which
	// gets it after SIGCONT.
	expect(await user.clipboard.readText()).toBe("alt");
	program.kill("SIGCONT");
	expect(await late).toBe("pasted");
	// The text window has the keyboard by now, so the woken one must come forward before its
	// content can be copied.
	await machine.run("xdotool", "search", "--name", "^Hanging$", "windowactivate", "--sync");
	await machine.run("xdotool", "key", "ctrl+a", "key", "ctrl+c");
	await expect.poll(() => user.clipboard.readText()).toBe("eins");
	await user.clipboard.write(OLD_CLIPBOARD);
	program.kill();
});

test("so does one that doesn't say whether it is busy", async () => {
	const field = await openTextWindow();
	const manager = createManager();
	// A Tk window this time. Its file shows afterwards that both texts arrived once and in order.
	field.program.kill("SIGSTOP");
	const pasting = Promise.all(["eins", "zwei"].map((text) => manager.pasteText(text)));
	await sleep(4000);
	field.program.kill("SIGCONT");
	expect(await pasting).toEqual(["pasted", "pasted"]);
	expect(await user.clipboard.readText()).toBe("alt");
	await expect.poll(field.read).toBe("eins zwei");
});

test("a window that opened since is another one, though it mostly has the number of the one that was closed", async () => {
	const manager = createManager();
	let target: DictationPlace | null = null;
	for (const text of ["eins", "zwei"]) {
		const script = newFile();
		writeFileSync(script, TEXT_WINDOW);
		const program = machine.start("wish", script, `${script}.txt`, "-name", text);
		await waitForFocus(text);
		const next = await manager.place(); // the next dictation ends before the words of the one before are there
		// In the first round there is no earlier target and `late` stays null. In the second the
		// window of `eins` is gone, and the text for it is refused even if the new window has the
		// same number.
		const late = target && (await manager.pasteText("for the one before", { place: target }));
		expect(late).toBe(target && "elsewhere");
		target = next;
		await manager.pasteText(text, { place: target });
		await expect.poll(() => readFileSync(`${script}.txt`, "utf8")).toBe(text); // without a blank before it
		program.kill();
		// The number of the window becomes free when its program has ended, so the next round
		// waits for that.
		await once(program, "exit");
	}
});

test("a busy page has taken its text, though the next one is waiting", async () => {
	// The page fetches the text at once, asks for the formats, and fetches the text again 600 ms
	// later.
	const script = newFile();
	writeFileSync(
		script,
		`focus -force .
		proc fetch {type} { catch { selection get -selection CLIPBOARD -type $type } }
		bind . <Control-v> { fetch UTF8_STRING; fetch TARGETS; after 600 { fetch UTF8_STRING } }`,
	);
	const page = machine.start("wish", script, "-name", "page");
	await waitForFocus("page");
	const manager = createManager();
	// With `zwei` already queued, `eins` must be reported as pasted, and the late second fetch
	// must not upset either answer.
	const texts = ["eins", "zwei"].map((text) => manager.pasteText(text));
	expect(await Promise.all(texts)).toEqual(["pasted", "pasted"]);
	expect(await user.clipboard.readText()).toBe("alt");
	page.kill();
});

test("what was copied from a program that is busy by now comes back all the same", async () => {
	const script = newFile();
	// On X11 the program that copied hands out the content itself whenever somebody asks. Once it
	// is frozen, nobody can get `wichtig` from it any more.
	writeFileSync(script, "clipboard clear; clipboard append wichtig; focus -force .");
	const source = machine.start("wish", script, "-name", "source");
	await waitForFocus("source");
	const manager = createManager();
	manager.prepare();
	// Reads the content while its owner still answers. After the SIGSTOP only what was read here
	// can bring it back.
	await shell.clipboard.read({ isAhead: true }); // somebody speaks meanwhile
	source.kill("SIGSTOP");
	const field = await openTextWindow();
	await manager.pasteText("eins");
	await expect.poll(field.read).toBe("eins");
	expect(await user.clipboard.readText()).toBe("wichtig");
	manager.prepare();
	await user.clipboard.write(OLD_CLIPBOARD); // newer than what was read ahead
	await manager.pasteText("zwei");
	expect(await user.clipboard.readText()).toBe("alt");
	// SIGKILL ends even a frozen process, while a plain `kill()` would only take effect after
	// SIGCONT.
	source.kill("SIGKILL");
});

test("a text for one window goes into no other, and leaves the clipboard alone", async () => {
	await openTextWindow();
	const manager = createManager();
	const target = await manager.place();
	const other = await openTextWindow();
	expect(await manager.pasteText("eins", { place: target })).toBe("elsewhere");
	expect([other.read(), await user.clipboard.readText()]).toEqual(["", "alt"]);
	expect(await manager.pasteText("zwei", { place: await manager.place() })).toBe("pasted");
	await expect.poll(other.read).toBe("zwei");
});

test("a text that comes in the middle of Alt+Tab goes into neither window", async () => {
	const first = await openTextWindow();
	const target = await createManager().place();
	await machine.run("xdotool", "keydown", "alt");
	let other: typeof first | undefined;
	// Alt is still down when pasteText begins, so it has to wait, and that is when the other
	// window opens and Alt is let go. `??=` opens just one window, however often this is called.
	const wait = async () => {
		other ??= await openTextWindow();
		await machine.run("xdotool", "keyup", "alt");
	};
	expect(await createManager({ wait }).pasteText("eins", { place: target })).toBe("elsewhere");
	// `other` would be undefined if `wait` had never been called, so this also proves that the
	// switch took place.
	expect([first.read(), other?.read(), await user.clipboard.readText()]).toEqual(["", "", "alt"]);
});

test("what the user copies meanwhile stays, and so does a text that is meant to", async () => {
	const field = await openTextWindow();
	let waits = 0;
	const wait = async () => {
		// The copy falls into the manager's first wait. From then on `neu` is what the second
		// paste has to bring back, not the older `alt`.
		if (++waits === 1) await user.clipboard.writeText("neu");
	};
	const manager = createManager({ wait });
	// These texts end with a blank of their own, and must not get a second one between them.
	await manager.pasteText("eins ");
	await manager.pasteText("zwei ");
	await expect.poll(field.read).toBe("eins zwei ");
	await expect.poll(() => user.clipboard.readText()).toBe("neu");
	await manager.pasteText("drei", { restoreClipboard: false });
	await expect.poll(field.read).toBe("eins zwei drei");
	// Looks at the clipboard only after the third paste has come to its wait, so that the check
	// isn't made too early.
	await until(() => waits === 3);
	expect(await user.clipboard.readText()).toBe("drei");
	await user.clipboard.write(OLD_CLIPBOARD);
});

test("a keyboard without Latin letters pastes all the same", async () => {
	const field = await openTextWindow();
	// No key of this layout gives a Latin v, so the paste keys can't be found by that letter
	// alone. The layout holds for the whole desktop, hence the `finally`.
	await machine.run("setxkbmap", "ru");
	try {
		await createManager().pasteText("раз");
		await expect.poll(field.read).toBe("раз");
	} finally {
		await machine.run("setxkbmap", "us");
	}
});

test("keys of the hotkey that are still down don't change the paste keys", async () => {
	const field = await openTextWindow();
	await machine.run("xdotool", "keydown", "shift");
	// Shift comes up only when the manager calls `wait`. If it pressed its keys without waiting,
	// Ctrl+V would arrive as Ctrl+Shift+V.
	await createManager({ wait: () => machine.run("xdotool", "keyup", "shift") }).pasteText("eins");
	await expect.poll(field.read).toBe("eins");
});

test("while another key stays down, none is pressed: it would be a shortcut", async () => {
	await openTextWindow();
	const pressed: string[] = [];
	// Takes the place of the tool runner and starts nothing, but notes each program it was asked
	// for. The list has to stay empty.
	const run = async (program: string) => {
		pressed.push(program);
		return { code: 0, stdout: "", stderr: "" };
	};
	await machine.run("xdotool", "keydown", "shift");
	// `wait` returns at once and Shift stays down, so the manager gives up on the keys and leaves
	// the text on the clipboard.
	expect(await createManager({ run, wait: async () => {} }).pasteText("eins")).toBe("copied");
	await machine.run("xdotool", "keyup", "shift");
	expect([pressed, await user.clipboard.readText()]).toEqual([[], "eins"]);
	await user.clipboard.write(OLD_CLIPBOARD);
});

/** Two commands, of which each leaves its file, also when they stand in one line. */
function twoCommands() {
	const [first, second] = [newFile(), newFile()];
	return { text: `echo 1 > ${first}\n\necho 2 > ${second}`, read: () => readWhereThere(second) };
}
/**
 * In one line, `echo 1 > a echo 2 > b` is a single command: the last redirection wins, and b gets
 * `1 echo 2`. Had a line break come through, the commands would have run apart and b would hold
 * `2`.
 */
const ONE_LINE = "1 echo 2\n";
/**
 * Null means that the command hasn't run, which differs from a file that is there but empty.
 */
const readWhereThere = (file: string) => (existsSync(file) ? readFileSync(file, "utf8") : null);

test("a terminal gets keys of its own, and one line, of which nothing runs before Return", async () => {
	await openTerminal();
	const said = twoCommands();
	expect(await createManager().pasteText(said.text)).toBe("pasted");
	await expect.poll(() => user.clipboard.readText()).toBe("alt");
	await machine.run("xdotool", "key", "Return");
	await expect.poll(said.read).toBe(ONE_LINE);
});

test("an answer of several lines doesn't become one line of a terminal: it is copied", async () => {
	await openTerminal();
	const [answer, said] = [twoCommands(), twoCommands()];
	expect(await createManager().pasteText(answer.text, { isAnswer: true })).toBe("copied");
	expect(await user.clipboard.readText()).toBe(answer.text);
	// Left-overs of the answer in the line of the terminal would run together with this text and
	// change its result.
	await createManager().pasteText(said.text);
	await machine.run("xdotool", "key", "Return");
	await expect.poll(said.read).toBe(ONE_LINE);
	expect(answer.read()).toBe(null);
	const field = await openTextWindow();
	// A text field can take several lines, so the same answer is pasted there, line breaks and
	// all.
	expect(await createManager().pasteText(answer.text, { isAnswer: true })).toBe("pasted");
	await expect.poll(field.read).toBe(answer.text);
	await user.clipboard.write(OLD_CLIPBOARD);
});

test("where no key gets through, terminals get the letters of one line, and others a text to paste", async () => {
	const tools = join(machine.env.HOME, "tools");
	mkdirSync(tools);
	// Presses no keys, but types.
	const xdotool =
		'#!/bin/sh\ncase "$*" in *" key "*) echo "no keys" >&2; exit 1;; esac\nexec /usr/bin/xdotool "$@"\n';
	writeFileSync(join(tools, "xdotool"), xdotool);
	chmodSync(join(tools, "xdotool"), 0o755);
	// The folder stands first in PATH, so the script is found before the real xdotool, which it
	// calls by its full path.
	const env = { ...machine.env, PATH: `${tools}:${machine.env.PATH}` };
	// With this `appPath` the compiled paste helper isn't found either, which leaves xdotool to
	// press the keys.
	const manager = createManager({ env, app: { appPath: "/nowhere", resourcesPath: null } });
	const said = twoCommands();

	await openTextWindow();
	// The error is caught as a value, so its code and whole message can be compared. A paste that
	// went through would give an answer that doesn't match.
	const failure: unknown = await manager.pasteText(said.text).catch((error: unknown) => error);
	expect(failure).toMatchObject({
		code: "PASTE_SIMULATION_FAILED",
		message:
			"Clipboard copied, but paste simulation failed on X11. Please install xdotool or paste manually with Ctrl+V.\n\nAttempted tools: xdotool (xdotool exited with code 1: no keys)",
	});
	expect(await user.clipboard.readText()).toBe(said.text);

	await openTerminal();
	// The window is a terminal now, and typing still works, so the words arrive as letters and no
	// error is thrown.
	await manager.pasteText(said.text);
	await machine.run("xdotool", "key", "Return");
	await expect.poll(said.read).toBe(ONE_LINE);
});

test("words stay out of the next field of a form, where its program says which one has the keyboard", async () => {
	// The monitor is put beside the paste helper only here, so the tests above run without it.
	const monitor = join(machine.env.HOME, "resources", "bin", `linux-text-monitor-${process.arch}`);
	compileHelper("linux-text-monitor", monitor);
	const form = await openGtkWindow(machine, "Form");
	const manager = createManager();
	// The field becomes known only some time after the window has opened, so the place is asked
	// for until it has one.
	const place = await until(async () => {
		const found = await manager.place();
		return found.field ? found : null;
	}, "the field");
	expect(await manager.pasteText("Findings", { place })).toBe("pasted");
	// Moves the keyboard to the next field of the same window. That is why the answer is `missed`
	// and not `elsewhere`, as it would be for another window.
	await machine.run("xdotool", "key", "ctrl+Tab");
	expect(await manager.pasteText("BP", { place })).toBe("missed");
	form.kill();
});
