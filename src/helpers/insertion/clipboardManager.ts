import { setTimeout as sleep } from "node:timers/promises";
import type { PasteOutcome } from "#bridge/contract/dictation.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { AppFolders } from "#helpers/app/processes/helperPrograms.ts";
import { createRunTool, type RunTool } from "#shell/processes/runTool.ts";
import type { PasteToolsResult, Platform } from "#types/platform.ts";
import type { Outcome } from "#types/result.ts";
import type { Shell, ShellPage } from "#types/shell.ts";
import { toPlatform } from "#utils/app/staticCapabilities.ts";
import { getLinuxSessionInfo } from "#utils/insertion/linuxSession.ts";
import { partTexts } from "#utils/insertion/partTexts.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import { BorrowedSelection } from "./borrowedSelection.ts";
import { CaretWatch } from "./caretWatch.ts";
import { type DesktopClipboard, SystemClipboard, WaylandClipboard } from "./desktopClipboard.ts";
import { Commands } from "./paste/commands.ts";
import { LinuxPaste } from "./paste/linuxPaste.ts";
import { MacPaste } from "./paste/macPaste.ts";
import { PasteHelper } from "./paste/pasteHelper.ts";
import type { Pasted, PastePlatform, Wait } from "./paste/pastePlatform.ts";
import { WindowsPaste } from "./paste/windowsPaste.ts";

/** An application that is busy for longer has lost the text; the user's clipboard must not stay away for ever. */
const FETCH_LIMIT_MS = 5000;
/** While the next text is waiting. What a page has fetched is only known to have arrived a good half second later. */
const SHORT_FETCH_LIMIT_MS = 1600;
const FETCH_POLL_MS = 200;
/** A page that is busy for longer doesn't hold the words back. */
const PAGE_LIMIT_MS = 500;
/** People choose an input method's word from a list. */
const WORD_LIMIT_MS = 10_000;

export interface PasteTextOptions {
	/** The text came from a streaming engine: the target is ready sooner. */
	fromStreaming?: boolean;
	/** Only false leaves the text on the clipboard. */
	restoreClipboard?: boolean;
	/** Without permission to paste, leaving the text on the clipboard counts as done. */
	allowClipboardFallback?: boolean;
	/** The window that was in front when the text was spoken, 0 for none: it goes into no other one. */
	target?: number | null;
	/** The window that asked; under Wayland it can write the clipboard where we can't. */
	senderPage?: ShellPage;
}
export interface ClipboardNeeds {
	/** Its clipboard and input are others once the desktop is open, so nobody keeps them. */
	shell: Pick<Shell, "clipboard" | "input" | "system"> & { windows: Pick<Shell["windows"], "all"> };
	app: AppFolders;
	platform?: string;
	env?: NodeJS.ProcessEnv;
	log?: Log;
	run?: RunTool;
	wait?: Wait;
}

/** Puts text into whichever application has the keyboard, by way of the clipboard, which then gets back what it held. */
export class ClipboardManager {
	private readonly clipboard: DesktopClipboard;
	private readonly platform: PastePlatform;
	private readonly wait: Wait;
	private readonly log: Log;
	private readonly shell: ClipboardNeeds["shell"];
	/** Resolves once the clipboard holds the user's own content again. */
	private returned: Promise<unknown> = Promise.resolve();
	/** Texts that wait for it. */
	private waiting = 0;
	private last = { text: "", window: null as number | null };
	private readonly caret: CaretWatch;
	/** Of our own window, when the last dictation ended there. */
	private noteInFront: Promise<unknown> = Promise.resolve();

	constructor(needs: ClipboardNeeds) {
		const { shell, app, env = process.env, log = debugLogger, wait = sleep } = needs;
		const platform = toPlatform(needs.platform ?? process.platform);
		const run = needs.run ?? createRunTool(env);
		const commands = new Commands(env);
		const session = getLinuxSessionInfo(platform === "linux" ? env : {});
		this.shell = shell;
		this.caret = new CaretWatch(() => shell.input);
		this.wait = wait;
		this.log = log;
		this.clipboard = session.isWayland
			? new WaylandClipboard(shell, run, commands, session.isKde)
			: new SystemClipboard(shell);
		const helper = (...names: string[]) => new PasteHelper(names, app);
		const platforms: Record<Platform, () => PastePlatform> = {
			darwin: () =>
				new MacPaste({ run, wait, log, helper: helper("macos-fast-paste"), system: () => shell.system }),
			win32: () => new WindowsPaste({ run, wait, log, helper: helper("windows-fast-paste.exe") }),
			linux: () => {
				const names = [`linux-fast-paste-${process.arch}`, "linux-fast-paste"];
				return new LinuxPaste({ shell, session, run, commands, wait, log, env, helper: helper(...names) });
			},
		};
		this.platform = platforms[platform]();
	}

	/**
	 * Resolves once it is known where the text is. Rejects with a message for the user; the text then stays on the
	 * clipboard. One paste at a time: the next one begins when the clipboard is the user's again, or it would
	 * replace a text that its application has yet to fetch.
	 */
	pasteText(text: string, options: PasteTextOptions = {}): Promise<PasteOutcome> {
		this.waiting++;
		const pasting = this.returned.then(() => {
			this.waiting--;
			return this._paste(text, options);
		});
		this.returned = pasting.catch(() => {});
		return pasting;
	}

	/**
	 * Somebody begins to speak, or has ended: what they had copied is fetched meanwhile. Large pictures and spreadsheets
	 * take seconds, and what isn't here when the text comes is lost.
	 */
	prepare(): void {
		this.excuseLastPress();
		inBackground(this.log, "Reading the clipboard ahead", () => this.clipboard.read("clipboard", true));
	}

	/** The next text is meant for it, if one of our own windows is in front. */
	rememberNote(): void {
		this.noteInFront = this._askOwnWindow("window.openNoteId?.()");
	}

	/** It began, ended or discarded a dictation: the next text still follows the last one. */
	excuseLastPress(): void {
		this.caret.excuseLastPress();
	}

	readClipboard(): Promise<string> {
		return this.clipboard.readText();
	}

	async writeClipboard(text: string, senderPage?: ShellPage): Promise<Outcome> {
		try {
			await this.clipboard.writeText(text, "clipboard", senderPage);
			return { success: true };
		} catch (error) {
			return { success: false, error: errorMessage(error) };
		}
	}

	checkPasteTools(): Promise<PasteToolsResult> {
		return this.platform.checkPasteTools();
	}

	/** True where the system asks for no such permission. */
	checkAccessibilityPermissions(silent = false): boolean {
		return this.platform.checkAccessibilityPermissions?.(silent) ?? true;
	}

	preWarmAccessibility(): void {
		this.platform.preWarm();
	}

	private async _paste(said: string, options: PasteTextOptions): Promise<PasteOutcome> {
		const startedAt = performance.now();
		await this._askOwnWindow("window.afterWord?.()", WORD_LIMIT_MS);
		const window = await this.activeWindow();
		const { target = null } = options;
		if (target !== null && target !== window) return "elsewhere";
		if (target && (await this._hasOtherNote())) return "missed";
		const text = partTexts(await this._textBefore(window), said);
		const borrowing = { isReturned: options.restoreClipboard !== false, page: options.senderPage };
		const clipboard = new BorrowedSelection(this.clipboard, "clipboard", text, borrowing);
		const primary = new BorrowedSelection(this.clipboard, "primary", text, borrowing);
		const report = (result: object) => {
			const details = {
				...result,
				elapsedMs: Math.round(performance.now() - startedAt),
				length: text.length,
			};
			this.log.debug("Paste", details, "clipboard");
		};
		try {
			await clipboard.fill();
			const pasted = await this.platform.paste({
				text,
				target,
				clipboard,
				primary,
				fromStreaming: options.fromStreaming === true,
				allowClipboardFallback: options.allowClipboardFallback === true,
			});
			const selections = [clipboard, primary];
			if (pasted === "elsewhere") {
				await this._giveBack(selections);
				return "elsewhere";
			}
			report({ method: pasted?.method ?? "copied only" });
			if (!pasted || !(await this._isTaken(selections, pasted)))
				return (await clipboard.leave()) ? "copied" : "missed";
			this.last = { text, window };
			this.caret.begin();
			await this._giveBack(selections);
			return "pasted";
		} catch (error) {
			report({ error: errorMessage(error) });
			inBackground(this.log, "Leaving the text on the clipboard", clipboard.leave());
			throw error;
		}
	}

	/** As far as anybody knows: our own windows tell, and elsewhere the last text may still be there. */
	private async _textBefore(window: number | null): Promise<string> {
		if (!this._ownWindow) return this.last.window === window && this.caret.isUnmoved() ? this.last.text : "";
		const before = await this._askOwnWindow("window.textBeforeCaret?.()");
		return typeof before === "string" ? before : "";
	}
	/** Words that were spoken into one note go into no other that was opened since. */
	private async _hasOtherNote(): Promise<boolean> {
		const noteId = await this.noteInFront;
		if (typeof noteId !== "number") return false;
		const now = await this._askOwnWindow("window.openNoteId?.()");
		return typeof now === "number" && now !== noteId;
	}
	private get _ownWindow() {
		return this.shell.windows.all().find(({ isFocused }) => isFocused);
	}
	private async _askOwnWindow(question: string, limitMs = PAGE_LIMIT_MS): Promise<unknown> {
		const asked = this._ownWindow?.page.run(question).catch(() => {});
		return asked && Promise.race([asked, this.wait(limitMs)]);
	}

	/** 0 while none is in front. Null where the system doesn't tell: all windows then count as one. */
	async activeWindow(): Promise<number | null> {
		const { input } = this.shell;
		if (!input.isAvailable()) return null;
		return input.activeWindow().then(
			(active) => active?.id ?? 0,
			() => null,
		);
	}

	/**
	 * Whether the text has arrived, as far as the clipboard tells. Browsers first look at it when the keys come, and fetch
	 * it again when the page pastes, which may be seconds later.
	 */
	private async _isTaken(selections: BorrowedSelection[], pasted: Pasted): Promise<boolean> {
		const { isFetchSeen, windowId, restoreDelayMs } = pasted;
		if (isFetchSeen && !windowId) return false; // a clipboard history has fetched it, perhaps nobody else
		// Which of the two an application reads depends on the keys that it got.
		const isFetched = (timeoutMs: number) =>
			Promise.race(selections.map((selection) => selection.fetched(timeoutMs, windowId)));
		const limit = () => (this.waiting > 0 ? SHORT_FETCH_LIMIT_MS : FETCH_LIMIT_MS);
		do {
			let waited = 0;
			while (isFetchSeen && !(await isFetched(FETCH_POLL_MS))) {
				waited += FETCH_POLL_MS;
				if (waited >= limit()) return false;
			}
			await this.wait(restoreDelayMs);
		} while (isFetchSeen && !(await isFetched(0)));
		return true;
	}

	private async _giveBack(selections: BorrowedSelection[]): Promise<void> {
		try {
			for (const selection of selections) await selection.giveBack();
		} catch (error) {
			this.log.warn("The clipboard could not be restored", { error: errorMessage(error) }, "clipboard");
		}
	}
}
