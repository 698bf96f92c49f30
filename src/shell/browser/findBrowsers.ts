/*
 * Looks for browsers on the disk at each call and starts none of them.
 */
import { accessSync, constants, statSync } from "node:fs";
import { delimiter, join } from "node:path";

const ON_PATH = [
	"chromium",
	"chromium-browser",
	"google-chrome-stable",
	"google-chrome",
	"microsoft-edge-stable",
	"brave-browser",
];
const INSTALLED: Partial<Record<NodeJS.Platform, string[]>> = {
	darwin: [
		"/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
		"/Applications/Chromium.app/Contents/MacOS/Chromium",
		"/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge",
	],
	win32: [
		"C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe",
		"C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe",
	],
};

const isProgram = (file: string): boolean => {
	try {
		accessSync(file, constants.X_OK);
		// Folders can pass the check above too, since their execute bit means that they can be
		// entered.
		return statSync(file).isFile();
	} catch {
		return false;
	}
};

/** Programs to try, best first. One that the user named is the only one: another would hide his mistake. */
export function findBrowsers(platform: NodeJS.Platform, environment: NodeJS.ProcessEnv): string[] {
	const chosen = environment.CORVALEN_BROWSER;
	if (chosen) {
		if (!isProgram(chosen)) throw new Error(`The browser ${chosen} is not there or can't be run.`);
		return [chosen];
	}
	// An empty entry would join to a bare name, which is looked up in the current folder.
	const folders = (environment.PATH ?? "").split(delimiter).filter(Boolean);
	// Names outrank folders: with /a:/b, /b/chromium comes before /a/google-chrome. If nothing is
	// found the list is empty, not an error.
	return [
		...ON_PATH.flatMap((name) => folders.map((folder) => join(folder, name))),
		...(INSTALLED[platform] ?? []),
	].filter(isProgram);
}
