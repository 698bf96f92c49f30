/*
 * Runs ClipboardManager against small shell scripts in place of the system's programs, and against
 * a clipboard held in memory. startMachine writes the scripts into a folder that each test gets
 * anew. Scripts, waits and killed programs all add lines to one journal there, so a test can
 * compare the exact order of steps. The same folder serves as home and app path, which keeps files
 * that are written on the way inside it. Expectations are often polled, because restoring the
 * clipboard can go on after a paste has been answered.
 */
import {
	appendFileSync,
	mkdirSync,
	mkdtempSync,
	readFileSync,
	rmSync,
	statSync,
	writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { createRunTool, type RunTool } from "#shell/processes/runTool.ts";
import { silentLog } from "#testing/silentLog.ts";
import type { ClipboardFormat, ShellClipboard, ShellPage } from "#types/shell.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { ClipboardManager, type PasteTextOptions } from "./clipboardManager.ts";

let folder: string;
// A folder shared between tests would carry over the journal and the portal's token, and a first
// paste could then already send --restore-token.
beforeEach(() => {
	folder = mkdtempSync(join(tmpdir(), "corvalen-paste-"));
});
afterEach(() => rmSync(folder, { recursive: true }));

const asFormats = (text: string): ClipboardFormat[] => [
	{ type: "text/plain;charset=utf-8", bytes: Buffer.from(text) },
];
class FakeClipboard implements ShellClipboard {
	formats = asFormats("before");
	/** The types of all that was ever written. */
	written: string[][] = [];

	/**
	 * startMachine passes false for Linux without DISPLAY. SWAY and HYPRLAND have none, so their
	 * pastes have to copy with wl-copy or through a page.
	 */
	constructor(private readonly isThere: boolean) {}

	isAvailable() {
		return this.isThere;
	}
	async read() {
		return this.formats;
	}
	async write(formats: ClipboardFormat[]) {
		this.formats = formats;
		this.written.push(formats.map(({ type }) => type));
		// Compares the array itself, not its content: a later write of the same text also ends the
		// hold.
		return { isStillHeld: async () => this.formats === formats, fetched: async () => true };
	}
	async readText() {
		return Buffer.from(this.formats[0]?.bytes ?? []).toString();
	}
	writeText(text: string) {
		return this.write(asFormats(text));
	}
}

/** Small programs in place of the system's own. Each notes how it was called; "hang" never ends. */
function startMachine(platform: string, env: NodeJS.ProcessEnv, programs: Record<string, string>) {
	// Only "tools" is on the PATH. "shipped" lies below the folder that is given as appPath, so
	// programs there are found by their place and not by a search.
	const places = { tools: join(folder, "tools"), shipped: join(folder, "resources", "bin") };
	const journal = join(folder, "journal");
	const note = (line: string) => appendFileSync(journal, `${line}\n`);
	// Creates the journal, so that reading it works before anything has run. journal() cuts this
	// line off again.
	note("start");
	for (const place of Object.values(places)) mkdirSync(place, { recursive: true });
	for (const [name, body] of Object.entries(programs)) {
		// An empty body ends with the status of printf, which is success. Arguments are cut to 80
		// characters, so expectations can match only the beginning of long calls. "exec" lets
		// sleep take the place of the shell, so that a kill hits it and leaves no child behind.
		// Its full path is needed because PATH holds nothing but the test's tools.
		const script = `#!/bin/sh\nprintf '%.80s\\n' "${name} $*" >> ${journal}\n${body === "hang" ? "exec /bin/sleep 60" : body}\n`;
		const place = /-(?:fast-paste|text-monitor)/.test(name) ? places.shipped : places.tools;
		writeFileSync(join(place, name), script, { mode: 0o755 });
	}
	const fullEnv = { PATH: places.tools, HOME: folder, ...env };
	const runTool = createRunTool(fullEnv);
	// Swaps the time limits: a hanging program is stopped after 100 ms to keep tests quick, while
	// others get ten seconds so that a slow computer doesn't fail them. The limit that was asked
	// for is still noted, as in "killed after 2000".
	const run: RunTool = async (program, args, options) => {
		const isStuck = programs[basename(program)] === "hang";
		try {
			return await runTool(program, args, { ...options, timeoutMs: isStuck ? 100 : 10_000 });
		} catch (error) {
			if (isStuck) note(`killed after ${options.timeoutMs}`);
			throw error;
		}
	};
	const machine = {
		isTrusted: true,
		/** A window of ours has the keyboard. */
		isOursInFront: false,
		clipboard: new FakeClipboard(platform !== "linux" || Boolean(env.DISPLAY)),
		// A call without arguments leaves a space at the end of its line, which the pattern takes
		// away. "start\nwait 120\n" splits into "start", "wait 120" and "", and the slice leaves
		// "wait 120".
		journal: () => readFileSync(journal, "utf8").split(/ *\n/).slice(1, -1),
		// Turns a failure into its message, so that tests compare plain strings. Every answer
		// becomes "pasted", even "elsewhere"; a test that cares about the difference calls
		// pasteText itself.
		paste: (options?: PasteTextOptions) =>
			manager.pasteText("said", options).then(() => "pasted", errorMessage),
	};
	const manager = new ClipboardManager({
		shell: {
			clipboard: machine.clipboard,
			input: { isAvailable: () => false } as never,
			system: { trustedForAccessibility: () => machine.isTrusted } as never,
			windows: {
				// Built at each call, so a test can move the focus between two steps by setting
				// isOursInFront.
				all: () => [{ id: 1, isFocused: machine.isOursInFront, page: { ask: async () => null } } as never],
			},
		},
		app: { appPath: folder, resourcesPath: null },
		platform,
		env: fullEnv,
		log: silentLog,
		run,
		// Notes the wait and returns at once, so delays are checked by their numbers without
		// passing.
		wait: async (milliseconds) => note(`wait ${milliseconds}`),
	});
	// Object.assign gives back the same object that the closures above read. With a copy, setting
	// isTrusted or isOursInFront in a test would change nothing for the manager.
	return Object.assign(machine, { manager });
}

const keepsCopy = { restoreClipboard: false };
const APPLESCRIPT = expect.stringMatching(/^osascript .*key code 9/);
const POWERSHELL = expect.stringMatching(/^powershell.exe -NoProfile/);

test.each([
	["macOS", "darwin", { "macos-fast-paste": "" }, {}, ["wait 120", "macos-fast-paste", "wait 450"]],
	[
		"macOS, streamed",
		"darwin",
		{ "macos-fast-paste": "" },
		{ fromStreaming: true },
		["wait 15", "macos-fast-paste", "wait 450"],
	],
	["macOS without our program", "darwin", { osascript: "" }, {}, ["wait 120", APPLESCRIPT, "wait 450"]],
	[
		"Windows",
		"win32",
		{ "windows-fast-paste.exe": "" },
		{},
		["wait 10", "windows-fast-paste.exe", "wait 80"],
	],
	[
		"Windows, where our program hangs",
		"win32",
		{ "windows-fast-paste.exe": "hang", "powershell.exe": "" },
		{},
		["wait 10", "windows-fast-paste.exe", "killed after 2000", "wait 40", POWERSHELL, "wait 80"],
	],
])(
	"%s: keys are pressed and the clipboard comes back",
	async (_case, platform, programs, options, expected) => {
		const machine = startMachine(platform, {}, programs);
		expect(await machine.paste(options)).toBe("pasted");
		// The last wait may be noted after paste() has answered, hence the polling.
		await expect.poll(machine.journal).toEqual(expected);
		await expect.poll(() => machine.clipboard.readText()).toBe("before");
	},
);

test("clipboard histories are asked to look away from a text in passing, not from one that stays", async () => {
	const [text, hint] = ["text/plain;charset=utf-8", "x-kde-passwordManagerHint"];
	const machine = startMachine("win32", {}, { "windows-fast-paste.exe": "" });
	await machine.paste();
	await machine.paste(keepsCopy);
	// The first paste writes the text with the hint, then the old content without it. The second
	// keeps its copy, so it writes once, without the hint.
	expect(machine.clipboard.written).toEqual([[text, hint], [text], [text]]);
	const broken = startMachine("win32", {}, {});
	await broken.paste();
	// With no program to press keys the text has to stay, so it is written a second time without
	// the hint.
	await expect.poll(() => broken.clipboard.written).toEqual([[text, hint], [text]]);
	const wayland = startMachine("linux", KDE, { [HELPER]: "" });
	await wayland.paste();
	expect(wayland.clipboard.written[0]).toEqual([text, hint]);
});

test("macOS: a program that failed once isn't tried again", async () => {
	const machine = startMachine("darwin", {}, { "macos-fast-paste": "exit 2", osascript: "" });
	await machine.paste();
	await machine.paste();
	const first = ["wait 120", "macos-fast-paste", APPLESCRIPT, "wait 450"];
	// The second round goes straight to osascript after its wait, without another call of the
	// program that ended with 2.
	await expect.poll(machine.journal).toEqual([...first, "wait 120", APPLESCRIPT, "wait 450"]);
});

test("macOS: without permission the text is only copied, and that is explained once", async () => {
	const machine = startMachine("darwin", {}, { osascript: "exit 1" });
	machine.isTrusted = false;
	expect(await machine.paste({ allowClipboardFallback: true })).toBe("pasted");
	// With the fallback allowed, neither a key press nor a dialog is attempted.
	expect(machine.journal()).toEqual([]);
	const refusal =
		"Accessibility permissions required for automatic pasting. Text has been copied to clipboard - please paste manually with Cmd+V.";
	expect([await machine.paste(), await machine.paste()]).toEqual([refusal, refusal]);
	// Two refusals, but a single dialog: the journal holds one line for both.
	await expect.poll(machine.journal).toEqual([expect.stringContaining("display dialog")]);
	expect(await machine.clipboard.readText()).toBe("said");
});

test.each([
	[
		"macOS",
		"darwin",
		{ osascript: "exit 4" },
		"Paste failed (code 4). Text is copied to clipboard - please paste manually with Cmd+V.",
	],
	[
		"macOS, stuck",
		"darwin",
		{ "macos-fast-paste": "hang" },
		"Paste operation timed out. Text is copied to clipboard - please paste manually with Cmd+V.",
	],
	[
		"Windows",
		"win32",
		{ "windows-fast-paste.exe": "exit 1", "powershell.exe": "exit 1" },
		"Windows paste failed with code 1. Text is copied to clipboard - please paste manually with Ctrl+V.",
	],
	[
		"Windows without PowerShell",
		"win32",
		{},
		"Windows paste failed: spawn powershell.exe ENOENT. Text is copied to clipboard - please paste manually with Ctrl+V.",
	],
])("%s: when nothing works the text stays on the clipboard", async (_case, platform, programs, expected) => {
	// A program left out of the table doesn't exist on the PATH, which is where "ENOENT" comes
	// from. In the stuck case osascript is missing too, yet the message names the timeout: after a
	// hang on macOS no second way is tried.
	const machine = startMachine(platform, {}, programs);
	expect(await machine.paste()).toBe(expected);
	expect(await machine.clipboard.readText()).toBe("said");
});

const KDE = { WAYLAND_DISPLAY: "wayland-0", DISPLAY: ":0", XDG_CURRENT_DESKTOP: "KDE" };
const GNOME = { ...KDE, XDG_CURRENT_DESKTOP: "GNOME" };
const SWAY = { WAYLAND_DISPLAY: "wayland-1", SWAYSOCK: "/run/sway" };
const HYPRLAND = { WAYLAND_DISPLAY: "wayland-1", HYPRLAND_INSTANCE_SIGNATURE: "1" };
/**
 * The helper's file name ends in the processor architecture, so the scripts must be named for the
 * computer that runs the tests.
 */
const HELPER = `linux-fast-paste-${process.arch}`;
/**
 * Notes which socket it was given for any call but "help". "-none" without a colon stands in for
 * an unset variable only; an empty one would leave an empty line.
 */
const BAKERS =
	'case "$1" in help) echo "the bakers";; *) echo "${YDOTOOL_SOCKET-none}" >> "$HOME/socket"; esac';

// The last two columns are the journal after one paste and what another paste adds; null skips the
// second. KDE tries the portal first, GNOME uinput, and a denied portal is left out the next time.
// In the terminal case journalctl ends with an empty class, which is skipped in favour of "kitty".
// Firefox takes Ctrl+V, so the primary selection isn't filled there; an unknown window gets
// Shift+Insert and needs it. The waits of 600 and 200 are LinuxPaste's restore delays, noted even
// though keepsCopy restores nothing.
test.each([
	[
		"KDE, permission denied",
		KDE,
		{ [HELPER]: 'case "$1" in --portal) exit 3; esac' },
		[`${HELPER} --portal --shift-insert`, `${HELPER} --uinput --shift-insert`, "wait 600"],
		[`${HELPER} --uinput --shift-insert`, "wait 600"],
	],
	[
		"KDE, permission given",
		KDE,
		{ [HELPER]: "echo token" },
		[`${HELPER} --portal --shift-insert`, "wait 600"],
		[`${HELPER} --portal --shift-insert --restore-token token`, "wait 600"],
	],
	[
		"KDE in a terminal",
		KDE,
		{
			[HELPER]: "echo token",
			"qdbus-qt6": 'case "$3" in loadScript) echo 5; esac',
			journalctl: `echo "js: ACTIVE_CLASS_${process.pid}:kitty"; echo "js: ACTIVE_CLASS_${process.pid}:"`,
		},
		expect.arrayContaining([
			"qdbus-qt6 org.kde.KWin /Scripting/Script5 stop",
			`${HELPER} --portal --terminal`,
		]),
		null,
	],
	["GNOME", GNOME, { [HELPER]: "" }, [`${HELPER} --uinput --shift-insert`, "wait 200"], null],
	[
		"sway",
		SWAY,
		{ wtype: "", "wl-copy": "" },
		[
			"wl-copy --type text/plain;charset=utf-8",
			"wl-copy --primary --type text/plain;charset=utf-8",
			"wtype -M shift -k Insert -m shift",
			"wait 200",
		],
		null,
	],
	[
		"Hyprland with a browser",
		HYPRLAND,
		{ wtype: "", "wl-copy": "", hyprctl: `echo '{"class":"Firefox"}'` },
		[
			"wl-copy --type text/plain;charset=utf-8",
			"hyprctl activewindow -j",
			"wtype -M ctrl -k v -m ctrl",
			"wait 200",
		],
		null,
	],
	[
		"Hyprland that doesn't answer",
		HYPRLAND,
		{ wtype: "", "wl-copy": "", hyprctl: "echo no socket" },
		expect.arrayContaining(["wtype -M shift -k Insert -m shift"]),
		null,
	],
	[
		"sway with a daemon for keys",
		SWAY,
		{ ydotool: BAKERS, pidof: "", "wl-copy": "" },
		expect.arrayContaining(["pidof ydotoold", "ydotool help", "ydotool key 42:1 110:1 110:0 42:0"]),
		null,
	],
])("Wayland, %s", async (_case, env, programs, first, second) => {
	const machine = startMachine("linux", env, programs);
	expect(await machine.paste(keepsCopy)).toBe("pasted");
	await expect.poll(machine.journal).toEqual(first);
	if (!second) return;
	expect(await machine.paste(keepsCopy)).toBe("pasted");
	// The journal is never emptied, so the second paste is checked as an addition to the first.
	// That needs a real array in "first", which is why rows with arrayContaining have null here.
	await expect.poll(machine.journal).toEqual([...first, ...second]);
});

test("X11: what has taken too long may have pressed the keys, so that nothing presses them again", async () => {
	const machine = startMachine("linux", { DISPLAY: ":0" }, { [HELPER]: "hang", xdotool: "" });
	// Outside Wayland, _climb counts a timeout of the helper as success and returns before it
	// looks for other tools.
	expect(await machine.paste()).toBe("pasted");
	// Other calls of xdotool, such as questions about windows, would be allowed; only pressing
	// keys is not.
	expect(machine.journal()).not.toContainEqual(expect.stringMatching(/^xdotool .*key/));
});

test("words don't wait for a program that never says which field has the keyboard", async () => {
	const { manager } = startMachine("linux", GNOME, { "linux-text-monitor": "hang" });
	expect(await manager.place()).toEqual({ window: -1, noteId: null, count: 1 });
});

test("where the desktop's question was closed, no keys are pressed beside the window, and the text is copied", async () => {
	const machine = startMachine("linux", GNOME, {
		[HELPER]: 'case "$1" in --uinput) exit 1; esac',
		xdotool: "",
	});
	expect(await machine.paste()).toContain("Please paste manually with Ctrl+V.");
	// The portal ends well but prints no token, and is asked three times before the paste fails.
	// xdotool is installed but not called: no window is known to X11, so keys sent there could get
	// lost unnoticed.
	expect(machine.journal()).toEqual([
		`${HELPER} --uinput --shift-insert`,
		...Array.from({ length: 3 }, () => `${HELPER} --portal --shift-insert`),
	]);
	expect(await machine.clipboard.readText()).toBe("said");
});

test("under Wayland, both the clipboard and the selection that terminals read come back", async () => {
	// Picks the file by the presence of --primary. The same beginning serves both tools: wl-copy
	// sends cat's output into the file, wl-paste lets cat read it.
	const selection = 'case "$*" in *--primary*) file=selected;; *) file=copied;; esac; /bin/cat';
	const tools = {
		wtype: "",
		"wl-copy": `${selection} > $HOME/$file`,
		"wl-paste": `${selection} $HOME/$file`,
	};
	const machine = startMachine("linux", SWAY, tools);
	const files = ["copied", "selected"].map((name) => join(folder, name));
	for (const file of files) writeFileSync(file, `old ${basename(file)}`);
	await machine.paste();
	await expect
		.poll(() => files.map((file) => readFileSync(file, "utf8")))
		.toEqual(["old copied", "old selected"]);
	// Files that were never touched would also hold their old content, so this shows that a paste
	// did take place.
	expect(machine.journal()).toContain("wtype -M shift -k Insert -m shift");
});

test.each([
	["a note into no other program", true],
	["another program into no note", false],
])("where the system tells of no window, words go from %s", async (_case, isOurs) => {
	const machine = startMachine("linux", { XDG_SESSION_TYPE: "wayland" }, {});
	machine.isOursInFront = isOurs;
	const target = await machine.manager.place();
	// The focus changes sides between place() and the paste, which must be noticed although no
	// window can be named.
	machine.isOursInFront = !isOurs;
	expect(await machine.manager.pasteText("said", { place: target })).toBe("elsewhere");
});

test("the desktop's permission is kept where only its user reads it", async () => {
	const machine = startMachine("linux", KDE, { [HELPER]: "echo token" });
	await machine.paste();
	const file = join(folder, ".cache", "orvasi", "portal-paste-token");
	// The mask drops the file type from the mode and leaves the permission bits. The script's echo
	// adds a line break, which must not end up in the file.
	expect([readFileSync(file, "utf8"), statSync(file).mode & 0o777]).toEqual(["token", 0o600]);
});

test("where only a window of ours can copy, the keys are those that paste from there", async () => {
	const machine = startMachine("linux", SWAY, { wtype: "" });
	const senderPage = { isDestroyed: false, run: async () => {} } as unknown as ShellPage;
	expect(await machine.paste({ senderPage })).toBe("pasted");
	// Without wl-copy the primary selection can't be filled, so _fillPrimary replaces
	// Shift+Insert, the keys used for sway above, with Ctrl+V.
	expect(machine.journal()).toContain("wtype -M ctrl -k v -m ctrl");
});

test("ydotool doesn't hear of a socket that isn't ours", async () => {
	const env = { ...SWAY, YDOTOOL_SOCKET: "/nowhere" };
	const machine = startMachine("linux", env, { ydotool: BAKERS, pidof: "", "wl-copy": "" });
	await machine.paste();
	// "none" means the variable was removed from the environment, not merely emptied, when the
	// keys were pressed.
	expect(readFileSync(join(folder, "socket"), "utf8")).toBe("none\n");
});
