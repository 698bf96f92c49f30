/*
 * Shows messages and errors as pages in windows, and has files chosen by the first kind of dialog
 * that works. A file request passes through `choose`, which turns a double click away, to `ask`,
 * which tries the choosers in order and gathers their failures. An error box that our window can't
 * show goes to a dialog program and at last to `printError`.
 */
import type { ShellDialogs } from "#types/shell.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import type { AskInWindow } from "./askInWindow.ts";
import type { CommandRunner } from "./commandRunner.ts";
import { messagePage } from "./dialogPages.ts";
import {
	DIALOG_PROGRAMS,
	type DialogWords,
	type FileChooser,
	type FileRequest,
	portalChooser,
	programChooser,
	startPath,
	typedChooser,
} from "./fileChoosers.ts";
import type { SessionBus } from "./sessionBus.ts";

export interface DialogDeps {
	platform: string;
	env: NodeJS.ProcessEnv;
	bus: SessionBus;
	commands: CommandRunner;
	askInWindow: AskInWindow;
	log: Log;
	words(): Promise<DialogWords>;
	/** Where a message goes that no window can show. */
	printError(text: string): void;
}

const DOUBLE_CLICK_MS = 1000;

export function createDialogs(deps: DialogDeps): ShellDialogs {
	const { platform, env, bus, commands, askInWindow, log, words } = deps;
	const home = env.HOME ?? env.USERPROFILE ?? "/";
	// Only Linux can lack a screen here. An empty variable counts like a missing one.
	const hasScreen = platform !== "linux" || Boolean(env.DISPLAY || env.WAYLAND_DISPLAY);
	// The order is the order of trying: portal, zenity, kdialog, then the typed path. Other
	// platforms have the typed path alone.
	const choosers: FileChooser[] = [
		...(platform === "linux" ? [portalChooser(bus)] : []),
		...(platform === "linux"
			? Object.keys(DIALOG_PROGRAMS).map((name) => programChooser(name, commands))
			: []),
		typedChooser(askInWindow, home, words),
	];
	const openedAt = new Map<string, number>();
	/** Null also for a double click. Whoever asks later doesn't see the open dialog: it may lie behind a window. */
	const choose = async (request: FileRequest): Promise<string | null> => {
		// Kind, title, path and filters together make the key, so that a different request isn't
		// taken for a double click.
		const name = JSON.stringify(request);
		const now = performance.now();
		// The default lets a first request through however young the clock is: at 300 ms, 300 +
		// 1000 is not below 1000. The same request at 700 ms is only 400 ms later and gets null.
		if (now - (openedAt.get(name) ?? -DOUBLE_CLICK_MS) < DOUBLE_CLICK_MS) return null;
		openedAt.set(name, now);
		// Forgotten as soon as the dialog ends, so that the same request can be made again at
		// once.
		return ask(request).finally(() => openedAt.delete(name));
	};
	const ask = async (request: FileRequest): Promise<string | null> => {
		if (!hasScreen) throw new Error("Files can't be chosen without a screen");
		const failures: string[] = [];
		for (const chooser of choosers) {
			try {
				// The `await` is needed: without it a rejection would leave the function past this
				// catch. A cancellation is a null and not a failure, so no further dialog opens
				// after it.
				return await chooser(request);
			} catch (error) {
				failures.push(errorMessage(error)); // the next kind of dialog is tried
			}
		}
		throw new Error(`No file dialog can be shown: ${failures.join("; ")}`);
	};
	return {
		errorBox: async (title, text) => {
			try {
				if (!hasScreen) throw new Error("there is no screen");
				await askInWindow(messagePage({ type: "error", message: title, detail: text }));
			} catch (error) {
				log.warn("An error could not be shown in a window", errorMessage(error), "desktop");
				if (!hasScreen || !(await showByProgram(commands, title, text)))
					deps.printError(`${title}\n${text}\n`);
			}
		},
		message: async (options) => {
			const answer = await askInWindow(messagePage(options));
			// Buttons answer with their index as text, so "1" becomes 1.
			return answer === null ? (options.cancelId ?? 0) : Number(answer);
		},
		save: async ({ defaultName, filters = [] }) =>
			choose({ kind: "save", title: (await words()).save, path: startPath(home, defaultName), filters }),
		openFile: async ({ filters = [] } = {}) =>
			choose({ kind: "file", title: (await words()).open, path: home, filters }),
		openFolder: async ({ title, defaultPath } = {}) =>
			choose({
				kind: "folder",
				title: title ?? (await words()).folder,
				path: startPath(home, defaultPath),
				filters: [],
			}),
		isChoosing: () => openedAt.size > 0,
	};
}

/**
 * A hyphen at the start gets a space before it, so that the text isn't read as an option.
 */
const plain = (text: string): string => text.replaceAll("’", "'").replaceAll("…", "...").replace(/^-/, " -");

/** The browser that draws our windows may be what is missing. */
async function showByProgram(commands: CommandRunner, title: string, text: string): Promise<boolean> {
	const programs: [string, string[]][] = [
		["zenity", ["--error", "--no-markup", `--title=${title}`, `--text=${text}`]],
		["kdialog", [`--title=${title}`, "--error", text.replace(/^-/, " -")]],
		[
			"xmessage",
			// Otherwise it shows the bytes of "ö" one by one; its fonts have few signs beside letters.
			[..."-center -default okay -xrm".split(" "), "*international: true", plain(`${title}\n\n${text}`)],
		],
	];
	for (const [program, args] of programs) {
		// Runs without a time limit, since the box stays until the user closes it. A missing
		// program gives the code null, and the next one is tried.
		const { code } = await commands.run(program, args);
		if (code === 0 || code === 1) return true;
	}
	return false;
}
