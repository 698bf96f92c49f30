/*
 * Checks how file requests and error boxes move on from one kind of dialog to the next. No real
 * program or window opens: `dialogsWith` feeds the dialogs with prepared results and records the
 * calls, pages and printed texts. The home folder is real, because typed paths are looked up on
 * the disk.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test, vi } from "vitest";
import type { ToolResult } from "#shell/processes/runTool.ts";
import { silentLog } from "#testing/silentLog.ts";
import { createDialogs, type DialogDeps } from "./dialogs.ts";
import { ENGLISH } from "./fileChoosers.ts";
import { SessionBus } from "./sessionBus.ts";

const home = mkdtempSync(join(tmpdir(), "corvalen-files-"));
afterAll(() => rmSync(home, { recursive: true }));
/**
 * The null code makes a program chooser reject, so that the next kind of dialog is tried.
 */
const MISSING: ToolResult = { code: null, stdout: "", stderr: "ENOENT" };

/** A system without a portal, on which some programs answer and windows answer with the given texts. */
function dialogsWith(programs: Record<string, ToolResult>, typed: string[] | null, env = { DISPLAY: ":1" }) {
	const calls: string[][] = [];
	const printed: string[] = [];
	const asked: string[] = [];
	const deps: DialogDeps = {
		platform: "linux",
		env: { HOME: home, ...env },
		bus: new SessionBus(null, silentLog),
		log: silentLog,
		commands: {
			run: async (program, args) => {
				calls.push([program, ...args]);
				return programs[program] ?? MISSING;
			},
			launch: async () => {},
		},
		askInWindow: async ({ html }) => {
			if (!typed) throw new Error("No browser was found");
			asked.push(html);
			// When the prepared texts are used up, the answer is null, a cancellation, which ends
			// the asking for a path.
			return typed.shift() ?? null;
		},
		words: async () => ENGLISH,
		printError: (text) => printed.push(text),
	};
	return { dialogs: createDialogs(deps), calls, printed, asked };
}

const filters = [{ name: "Markdown", extensions: ["md", "txt"] }];
test.each<[string, Record<string, ToolResult>, string | null, string[]]>([
	[
		"zenity",
		{ zenity: { code: 0, stdout: "/x/My notes.md\n", stderr: "" } },
		"/x/My notes.md",
		[
			"--file-selection",
			"--title=Save",
			`--filename=${home}/-a.md`,
			"--save",
			"--confirm-overwrite",
			"--file-filter=Markdown | *.md *.txt",
		],
	],
	[
		"kdialog",
		{ kdialog: { code: 1, stdout: "", stderr: "" } },
		null,
		["--title=Save", "--getsavefilename", `${home}/-a.md`, "Markdown (*.md *.txt)"],
	],
])("without a portal %s asks for the file", async (program, programs, expected, args) => {
	// The suggested name begins with a hyphen but reaches the program only behind the home folder,
	// so it can't pass for an option. Only the last call is compared, since zenity is tried before
	// kdialog. Code 1 from kdialog is a cancellation and gives null.
	const { dialogs, calls } = dialogsWith(programs, null);
	expect(await dialogs.save({ defaultName: "-a.md", filters })).toBe(expected);
	expect(calls.at(-1)).toEqual([program, ...args]);
});

test("a double click opens one dialog", async () => {
	const { dialogs, calls } = dialogsWith({ zenity: { code: 0, stdout: "/x\n", stderr: "" } }, null);
	expect(await Promise.all([dialogs.openFolder(), dialogs.openFolder()])).toEqual(["/x", null]);
	// The third request opens at once, because a finished dialog no longer counts for the double
	// click.
	expect(await dialogs.openFolder()).toBe("/x");
	expect(calls).toHaveLength(2);
	// The two requests seem 2000 ms apart, more than the limit of 1000, so both open a dialog.
	vi.spyOn(performance, "now").mockReturnValueOnce(0).mockReturnValueOnce(2000); // the first one lies behind a window
	expect(await Promise.all([dialogs.openFolder(), dialogs.openFolder()])).toEqual(["/x", "/x"]);
});

test("without any dialog program a path is typed, until it can be used", async () => {
	writeFileSync(join(home, "there.md"), "");
	const good = join(home, "new.md");
	// The second text lacks an ending and becomes there.md, which exists. "~" is a folder and
	// takes the suggested name, so it meets the same file. "~/new" becomes new.md and is accepted.
	const { dialogs, asked } = dialogsWith({}, [
		"notes.md",
		join(home, "there"),
		"~", // there.md again
		join(home, "no/x.md"),
		"~/new",
	]);
	expect(await dialogs.save({ defaultName: "there.md", filters })).toBe(good);
	// Each page carries the complaint about the answer before it, so the first has none.
	expect(asked.map((html) => /class="error">(.*?)</.exec(html)?.[1])).toEqual([
		undefined,
		ENGLISH.wholePath,
		ENGLISH.taken,
		ENGLISH.taken,
		ENGLISH.noFolder,
	]);
});

test("an error is told in our window, else by another program, else in print", async () => {
	const window = dialogsWith({}, [""]);
	await window.dialogs.errorBox("Start", "<Failed>");
	expect(window.asked[0]).toContain("&#60;Failed&#62;");
	// zenity and kdialog are missing here, so xmessage is the last one called.
	const program = dialogsWith({ xmessage: { code: 0, stdout: "", stderr: "" } }, null);
	await program.dialogs.errorBox("Start", "Failed");
	expect(program.calls.at(-1)).toEqual([
		"xmessage",
		"-center",
		"-default",
		"okay",
		"-xrm",
		"*international: true",
		"Start\n\nFailed",
	]);
	// Without a display neither a window nor a program is tried, and the text is printed.
	const noScreen = dialogsWith({}, null, { DISPLAY: "" });
	await noScreen.dialogs.errorBox("Start", "Failed");
	expect([window.printed, program.printed, noScreen.printed]).toEqual([[], [], ["Start\nFailed\n"]]);
});
