/*
 * Runs a small Tk editor with wish and learns what arrives in it by way of a file. The script
 * writes its whole text there at each change, and read and changedAt look only at that file.
 * openTextWindow returns once the window with the given title is the active one.
 */
import { existsSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { type TestDesktop, until } from "./testDesktop.ts";

/**
 * The text goes to a second file that is then renamed, so a reader doesn't meet half of it. Tk
 * raises the event when the modified flag flips, so without the reset later changes would go
 * unnoticed.
 */
const SCRIPT = `
	wm title . [lindex $argv 0]
	wm geometry . 900x420+120+120
	text .t -font {{DejaVu Sans} 18} -wrap word -padx 24 -pady 20 -borderwidth 0 -highlightthickness 0
	pack .t -fill both -expand 1
	focus -force .t
	bind .t <<Modified>> {
		set path [lindex $argv 1]
		set file [open $path.new w]
		fconfigure $file -encoding utf-8 -translation lf
		puts -nonewline $file [.t get 1.0 "end - 1 chars"]
		close $file
		file rename -force $path.new $path
		.t edit modified 0
	}
`;

export interface TextWindow {
	read(): string;
	/** When its text last changed. */
	changedAt(): number;
	/** Gives it the keyboard. */
	focus(): Promise<unknown>;
	close(): void;
}

/** Another program of the user, with a text field that has the keyboard. */
export async function openTextWindow(desktop: TestDesktop, title: string): Promise<TextWindow> {
	const script = join(desktop.env.HOME, `${title}.tcl`);
	const content = join(desktop.env.HOME, `${title}.txt`);
	writeFileSync(script, SCRIPT);
	const program = desktop.start("wish", script, title, content);
	await until(
		async () => (await desktop.run("xdotool", "getactivewindow", "getwindowname")) === title,
		title,
	);
	return {
		read: () => (existsSync(content) ? readFileSync(content, "utf8") : ""),
		// Throws as long as the file doesn't exist, where read answers an empty string.
		changedAt: () => statSync(content).mtimeMs,
		focus: () =>
			until(async () => {
				await desktop.run("xdotool", "search", "--name", `^${title}$`, "windowactivate", "--sync");
				return true; // it fails when another window closes meanwhile
			}, title),
		close: () => void program.kill(),
	};
}
