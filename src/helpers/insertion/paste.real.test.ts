import { chmodSync, existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Desktop } from "#shell/desktop/desktop.ts";
import { compileHelper } from "#testing/compileHelper.ts";
import { silentLog } from "#testing/silentLog.ts";
import { startDesktop, type TestDesktop, until } from "#testing/testDesktop.ts";
import { startX11 } from "#testing/testX11.ts";
import type { ClipboardFormat } from "#types/shell.ts";
import { ClipboardManager, type ClipboardNeeds } from "./clipboardManager.ts";

/** A text field like any other, except that each Control key keeps it busy for longer than a paste takes. */
const TEXT_WINDOW = `
	text .t; pack .t; focus -force .t; update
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
let files = 0;

beforeAll(async () => {
	machine = await startDesktop({ hasCompositor: false });
	[shell, user] = await Promise.all([startX11(machine), startX11(machine)]);
	const programs = join(machine.env.HOME, "resources", "bin");
	mkdirSync(programs, { recursive: true });
	compileHelper("linux-fast-paste", join(programs, `linux-fast-paste-${process.arch}`));
	await user.clipboard.write(OLD_CLIPBOARD);
});
afterAll(async () => {
	await Promise.all([shell.close(), user.close()]);
	await machine.end();
});

const newFile = () => join(machine.env.HOME, `file-${++files}`);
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

async function waitForFocus(className: string): Promise<void> {
	await until(async () => (await shell.input.activeWindow())?.classNames.includes(className), className);
}
async function openTextWindow() {
	const [script, content] = [newFile(), newFile()];
	writeFileSync(script, TEXT_WINDOW);
	machine.start("wish", script, content, "-name", `window${files}`);
	await waitForFocus(`window${files}`);
	return { read: () => (existsSync(content) ? readFileSync(content, "utf8") : "") };
}
async function openTerminal() {
	const name = `terminal${++files}`;
	machine.start("xterm", "-name", name, "-e", "bash", "--norc");
	await waitForFocus(name);
}

test("text arrives as it was said, and the clipboard comes back with all its formats", async () => {
	const field = await openTextWindow();
	await createManager().pasteText("Grüße 👋\nzwei");
	await expect.poll(field.read).toBe("Grüße 👋\nzwei");
	await expect.poll(() => user.clipboard.readText()).toBe("alt");
	expect(await user.clipboard.read()).toEqual(OLD_CLIPBOARD);
});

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
		await createManager().pasteText("eins");
		await expect.poll(field.read).toBe("eins");
		await expect.poll(() => user.clipboard.readText()).toBe("alt");
		expect(seen).toContain("eins");
	});
});

test("a text for no window goes into none, and stays on the clipboard though a history has it", async () => {
	await machine.run("wmctrl", "-s", "1"); // an empty workspace
	const manager = createManager();
	await expect.poll(() => manager.activeWindow()).toBe(0);
	await withHistory(async () => {
		expect(await manager.pasteText("eins", { target: 0 })).toBe("copied");
		expect(await user.clipboard.readText()).toBe("eins");
	});
	const other = await openTextWindow();
	expect(await manager.pasteText("zwei", { target: 0 })).toBe("elsewhere");
	expect(other.read()).toBe("");
	await user.clipboard.write(OLD_CLIPBOARD);
	await machine.run("wmctrl", "-s", "0");
});

test("of two texts in a row the second is parted from the first, and from no other window's", async () => {
	const field = await openTextWindow();
	await createManager().pasteText("weg");
	await expect.poll(field.read).toBe("weg");
	await expect.poll(() => user.clipboard.readText()).toBe("alt");
	await machine.run("xdotool", "key", "ctrl+slash"); // selects everything, which is replaced
	const manager = createManager();
	await Promise.all([manager.pasteText("eins"), manager.pasteText("zwei")]);
	await expect.poll(field.read).toBe("eins zwei");
	await expect.poll(() => user.clipboard.readText()).toBe("alt");
	const other = await openTextWindow();
	await manager.pasteText("drei");
	await expect.poll(other.read).toBe("drei");

	await machine.run("xdotool", "key", "F8"); // the hotkey, as the next dictation tells
	manager.prepare();
	await manager.pasteText("vier");
	await expect.poll(other.read).toBe("drei vier");
	await machine.run("xdotool", "key", "Return");
	await machine.run("xdotool", "key", "F8");
	manager.prepare();
	await manager.pasteText("fünf");
	await expect.poll(other.read).toBe("drei vier\nfünf");
});

test("a text that nobody takes stays on the clipboard, and holds up the next one only briefly", async () => {
	const script = newFile();
	writeFileSync(script, "focus -force .");
	const deaf = machine.start("wish", script, "-name", "deaf");
	await waitForFocus("deaf");
	const manager = createManager();
	const startedAt = Date.now();
	const [first, second] = [manager.pasteText("eins"), manager.pasteText("zwei")];
	expect(await first).toBe("copied");
	const firstEndedAt = Date.now();
	expect(await second).toBe("copied");
	expect(firstEndedAt - startedAt).toBeLessThan(Date.now() - firstEndedAt); // nobody waited for the second one
	const { type } = OLD_CLIPBOARD[0]!;
	expect(await user.clipboard.read()).toEqual([{ type, bytes: Buffer.from("zwei") }]);
	const third = manager.pasteText("drei");
	await until(async () => (await user.clipboard.readText()) === "drei");
	await user.clipboard.writeText("neu");
	expect(await third).toBe("missed");
	expect(await user.clipboard.readText()).toBe("neu");
	await user.clipboard.write(OLD_CLIPBOARD);
	deaf.kill();
});

test("a busy page has taken its text, though the next one is waiting", async () => {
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
	const texts = ["eins", "zwei"].map((text) => manager.pasteText(text));
	expect(await Promise.all(texts)).toEqual(["pasted", "pasted"]);
	expect(await user.clipboard.readText()).toBe("alt");
	page.kill();
});

test("what was copied from a program that is busy by now comes back all the same", async () => {
	const script = newFile();
	writeFileSync(script, "clipboard clear; clipboard append wichtig; focus -force .");
	const source = machine.start("wish", script, "-name", "source");
	await waitForFocus("source");
	const manager = createManager();
	manager.prepare();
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
	source.kill("SIGKILL");
});

test("a text for one window goes into no other, and leaves the clipboard alone", async () => {
	await openTextWindow();
	const manager = createManager();
	const target = await manager.activeWindow();
	const other = await openTextWindow();
	expect(await manager.pasteText("eins", { target })).toBe("elsewhere");
	expect([other.read(), await user.clipboard.readText()]).toEqual(["", "alt"]);
	expect(await manager.pasteText("zwei", { target: await manager.activeWindow() })).toBe("pasted");
	await expect.poll(other.read).toBe("zwei");
});

test("a text that comes in the middle of Alt+Tab goes into neither window", async () => {
	const first = await openTextWindow();
	const target = await createManager().activeWindow();
	await machine.run("xdotool", "keydown", "alt");
	let other: typeof first | undefined;
	const wait = async () => {
		other ??= await openTextWindow();
		await machine.run("xdotool", "keyup", "alt");
	};
	expect(await createManager({ wait }).pasteText("eins", { target })).toBe("elsewhere");
	expect([first.read(), other?.read(), await user.clipboard.readText()]).toEqual(["", "", "alt"]);
});

test("what the user copies meanwhile stays, and so does a text that is meant to", async () => {
	const field = await openTextWindow();
	let waits = 0;
	const wait = async () => {
		if (++waits === 1) await user.clipboard.writeText("neu");
	};
	const manager = createManager({ wait });
	await manager.pasteText("eins ");
	await manager.pasteText("zwei ");
	await expect.poll(field.read).toBe("eins zwei ");
	await expect.poll(() => user.clipboard.readText()).toBe("neu");
	await manager.pasteText("drei", { restoreClipboard: false });
	await expect.poll(field.read).toBe("eins zwei drei");
	await until(() => waits === 3);
	expect(await user.clipboard.readText()).toBe("drei");
	await user.clipboard.write(OLD_CLIPBOARD);
});

test("a keyboard without Latin letters pastes all the same", async () => {
	const field = await openTextWindow();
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
	await createManager({ wait: () => machine.run("xdotool", "keyup", "shift") }).pasteText("eins");
	await expect.poll(field.read).toBe("eins");
});

test("while another key stays down, none is pressed: it would be a shortcut", async () => {
	await openTextWindow();
	const pressed: string[] = [];
	const run = async (program: string) => {
		pressed.push(program);
		return { code: 0, stdout: "", stderr: "" };
	};
	await machine.run("xdotool", "keydown", "shift");
	expect(await createManager({ run, wait: async () => {} }).pasteText("eins")).toBe("copied");
	await machine.run("xdotool", "keyup", "shift");
	expect([pressed, await user.clipboard.readText()]).toEqual([[], "eins"]);
	await user.clipboard.write(OLD_CLIPBOARD);
});

test("a terminal gets keys of its own", async () => {
	await openTerminal();
	const made = newFile();
	await createManager().pasteText(`touch ${made}`);
	await machine.run("xdotool", "key", "Return");
	await expect.poll(() => existsSync(made)).toBe(true);
	await expect.poll(() => user.clipboard.readText()).toBe("alt");
});

test("where no key gets through, nothing that was said is run", async () => {
	const tools = join(machine.env.HOME, "tools");
	mkdirSync(tools);
	// Presses no keys, but types.
	const xdotool =
		'#!/bin/sh\ncase "$*" in *" key "*) echo "no keys" >&2; exit 1;; esac\nexec /usr/bin/xdotool "$@"\n';
	writeFileSync(join(tools, "xdotool"), xdotool);
	chmodSync(join(tools, "xdotool"), 0o755);
	const env = { ...machine.env, PATH: `${tools}:${machine.env.PATH}` };
	const manager = createManager({ env, app: { appPath: "/nowhere", resourcesPath: null } });
	await openTerminal();
	const [unwanted, wanted] = [newFile(), newFile()];

	const failure: unknown = await manager.pasteText(`ls\ntouch ${unwanted}`).catch((error: unknown) => error);
	expect(failure).toMatchObject({
		code: "PASTE_SIMULATION_FAILED",
		message:
			"Clipboard copied, but paste simulation failed on X11. Please install xdotool or paste manually with Ctrl+V.\n\nAttempted tools: xdotool (xdotool exited with code 1: no keys)",
	});
	expect(await user.clipboard.readText()).toBe(`ls\ntouch ${unwanted}`);

	await manager.pasteText(`touch ${wanted}`);
	await machine.run("xdotool", "key", "Return");
	await expect.poll(() => existsSync(wanted)).toBe(true);
	expect(existsSync(unwanted)).toBe(false);
});
