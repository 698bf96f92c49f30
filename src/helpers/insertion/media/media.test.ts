/*
 * Checks MediaPlayer for each platform with a fake tool runner in place of real programs.
 * `startSystem` takes a table of calls and their answers and records the calls in order, so a case
 * states both what pause and resume give and which programs they went through. Helper programs are
 * empty files in a temporary folder, because they are looked for on disk.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import { expect, test } from "vitest";
import { type RunTool, ToolTimeout } from "#shell/processes/runTool.ts";
import { silentLog } from "#testing/silentLog.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { MediaPlayer } from "./mediaPlayer.ts";

type Answers = Record<string, string | number>;
/**
 * A word found in a script gives the short name under which the call is recorded: a script with
 * `TryPauseAsync` becomes `powershell pause`, so the tables needn't hold whole scripts.
 */
const SCRIPTS = { TryPauseAsync: "pause", TryPlayAsync: "play", keybd_event: "key" };

/** What the programs of a system print, or the status that they fail with. Those that aren't named aren't there. */
function startSystem(platform: string, answers: Answers) {
	const appPath = temporaryFolder();
	const folder = join(appPath, "resources", "bin");
	mkdirSync(folder, { recursive: true });
	for (const name of ["macos-media-remote", "linux-fast-paste"]) {
		// The file exists only if an answer names the program. The cases without it therefore go
		// through the fallback.
		if (Object.keys(answers).some((call) => call.startsWith(name)))
			writeFileSync(join(folder, name), "", { mode: 0o755 });
	}
	const calls: string[] = [];
	const scripts: string[] = [];
	const run: RunTool = async (program, args, { timeoutMs }) => {
		// The last argument alone identifies a call, so `dbus-send` with its six list arguments is
		// recorded as `dbus-send org.freedesktop.DBus.ListNames`.
		const last = String(args.at(-1));
		const script = Object.entries(SCRIPTS).find(([word]) => last.includes(word));
		if (script) scripts.push(last);
		const call = `${basename(program)} ${script?.[1] ?? last}`;
		calls.push(call);
		const answer = answers[call];
		if (answer === undefined) throw new Error("ENOENT");
		if (answer === "hang") throw new ToolTimeout(String(timeoutMs));
		const [code, stdout] = typeof answer === "number" ? [answer, ""] : [0, answer];
		// `NOT_PLAYING` comes with status 1, since MacMedia takes it for silence only when the
		// status isn't 0. The added line break makes callers trim what they compare.
		return { code: stdout.startsWith("NOT") ? 1 : code, stdout: `${stdout}\n`, stderr: "" };
	};
	const media = new MediaPlayer({ appPath, resourcesPath: null }, { platform, run, log: silentLog });
	return { media, calls, scripts };
}

const MAC_KEY = 'osascript tell application "System Events" to key code 100';
const LIST = "dbus-send org.freedesktop.DBus.ListNames";
const REMOTE = "macos-media-remote";

// A case holds its name, the platform, the answers, what pause and resume give, and the calls in
// order.
test.each<[string, string, Answers, [boolean, boolean], string[]]>([
	[
		"Linux without the bus's program",
		"linux",
		{ "playerctl status": "Playing", "playerctl pause": "", "playerctl play": "" },
		[true, true],
		[LIST, "playerctl status", "playerctl pause", "playerctl play"],
	],
	[
		"Linux where only playerctl knows that nothing plays",
		"linux",
		{ "playerctl status": "Paused", "playerctl pause": "", "playerctl play": "" },
		[false, false],
		[LIST, "playerctl status"],
	],
	[
		"macOS",
		"darwin",
		{ [`${REMOTE} --pause`]: "", [`${REMOTE} --play`]: "" },
		[true, true],
		[`${REMOTE} --pause`, `${REMOTE} --play`],
	],
	[
		"macOS where nothing plays",
		"darwin",
		{ [`${REMOTE} --pause`]: "NOT_PLAYING", [MAC_KEY]: "" },
		[false, false],
		[`${REMOTE} --pause`],
	],
	["macOS without our program", "darwin", { [MAC_KEY]: "" }, [true, true], [MAC_KEY, MAC_KEY]],
	[
		"Windows",
		"win32",
		{ "powershell pause": "Music|It's", "powershell play": "OK" },
		[true, true],
		["powershell pause", "powershell play"],
	],
	[
		"Windows where nothing plays",
		"win32",
		{ "powershell pause": "", "powershell key": "" },
		[false, false],
		["powershell pause"],
	],
	[
		"Windows without media sessions",
		"win32",
		{ "powershell pause": "GSMTC_FAIL", "powershell key": "" },
		[true, true],
		["powershell pause", "powershell key", "powershell key"],
	],
	[
		"Windows that takes too long",
		"win32",
		{ "powershell pause": "hang", "powershell key": 1 },
		[false, false],
		["powershell pause", "powershell key"],
	],
	["another system", "freebsd", {}, [false, false], []],
])("%s: only what was held goes on", async (_case, platform, answers, expected, calls) => {
	const system = startSystem(platform, answers);
	expect([await system.media.pauseMedia(), await system.media.resumeMedia()]).toEqual(expected);
	expect(system.calls).toEqual(calls);
	// The first resume has used up what was held, so the second gives false and runs no program.
	expect(await system.media.resumeMedia()).toBe(false);
	expect(system.calls).toEqual(calls);
});

test("names of Windows applications stay names in a script", async () => {
	const { media, scripts } = startSystem("win32", {
		"powershell pause": "Music|It's|a\u2019); calc; #",
		"powershell play": "",
	});
	await media.pauseMedia();
	await media.resumeMedia();
	// The second script is that of the resume. Both kinds of quotes are doubled and so stay inside
	// their text, which keeps `; calc; #` a part of the name instead of a command.
	expect(scripts[1]).toContain("@('Music', 'It''s', 'a\u2019\u2019); calc; #') -contains");
});

test("Linux: without players the key is pressed", async () => {
	const key = "linux-fast-paste --media-play-pause";
	// The bus answers but names no player, so `PlayPause` reaches nobody and the key program is
	// next.
	const { media, calls } = startSystem("linux", { [LIST]: 'string "org.freedesktop.DBus"', [key]: "" });
	expect(await media.toggleMedia()).toBe(true);
	expect(calls).toEqual([LIST, key]);
});
