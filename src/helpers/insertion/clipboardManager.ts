import { setTimeout as sleep } from "node:timers/promises";
import type { PasteOptions } from "#bridge/contract/dictation.ts";
import { dictation, type PasteOutcome } from "#bridge/contract/dictation.ts";
import { notes } from "#bridge/contract/notes.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { AppFolders } from "#helpers/app/processes/helperPrograms.ts";
import { askPage } from "#helpers/windows/sendEvent.ts";
import { createRunTool, type RunTool } from "#shell/processes/runTool.ts";
import type { PasteToolsResult, Platform } from "#types/platform.ts";
import type { Outcome } from "#types/result.ts";
import type { Remover, Shell, ShellPage } from "#types/shell.ts";
import { toPlatform } from "#utils/app/staticCapabilities.ts";
import { type DictationPlace, findMove } from "#utils/insertion/dictationPlace.ts";
import { getLinuxSessionInfo } from "#utils/insertion/linuxSession.ts";
import { partTexts } from "#utils/insertion/partTexts.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import { BorrowedSelection } from "./borrowedSelection.ts";
import { CaretWatch } from "./caretWatch.ts";
import { type DesktopClipboard, SystemClipboard, WaylandClipboard } from "./desktopClipboard.ts";
import { FocusedField } from "./focusedField.ts";
import { Commands } from "./paste/commands.ts";
import { LinuxPaste } from "./paste/linuxPaste.ts";
import { MacPaste } from "./paste/macPaste.ts";
import { PasteHelper } from "./paste/pasteHelper.ts";
import type { Pasted, PastePlatform, Wait } from "./paste/pastePlatform.ts";
import { WindowsPaste } from "./paste/windowsPaste.ts";

/** Who hasn't fetched the text by then takes none; the user's clipboard must not stay away for ever. */
const FETCH_LIMIT_MS = 5000;
/** Keys that we have pressed still wait in a busy application, and paste whatever is on the clipboard by then. So do words for a note. */
const BUSY_LIMIT_MS = 15_000;
/** While the next text is waiting. What a page has fetched is only known to have arrived a good half second later. */
const SHORT_FETCH_LIMIT_MS = 1600;
const FETCH_POLL_MS = 200;
/** Some window that isn't ours, where the system doesn't tell which. */
const ANY_OTHER = -1;

export interface PasteTextOptions extends PasteOptions {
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
	/** Windows whose program was busy, with the end of their last text. */
	private readonly hanging = new Map<number, Promise<void>>();
	private readonly caret: CaretWatch;
	private readonly field: FocusedField | null;
	/** Open windows that words may be meant for, each with a count of its own: the system gives their numbers to later ones. */
	private readonly counted = new Map<number, number>();
	private lastCount = 0;

	constructor(needs: ClipboardNeeds) {
		const { shell, app, env = process.env, log = debugLogger, wait = sleep } = needs;
		const platform = toPlatform(needs.platform ?? process.platform);
		const run = needs.run ?? createRunTool(env);
		const commands = new Commands(env);
		const session = getLinuxSessionInfo(platform === "linux" ? env : {});
		this.shell = shell;
		this.caret = new CaretWatch(() => shell.input);
		this.field = platform === "linux" ? new FocusedField(app, env) : null;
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
		let letOthersPass = () => {};
		const isPassed = new Promise<void>((resolve) => {
			letOthersPass = resolve;
		});
		const pasting = this.returned.then(() => {
			this.waiting--;
			return this._paste(text, options, (window) => {
				this.hanging.set(window, isOver);
				letOthersPass();
			});
		});
		const isOver = pasting.then(
			() => {},
			() => {},
		);
		this.returned = Promise.race([isOver, isPassed]);
		return pasting;
	}

	/**
	 * Somebody begins to speak, has ended, or may begin soon: what they had copied is fetched meanwhile. Large pictures and spreadsheets
	 * take seconds, and what isn't here when the text comes is lost.
	 */
	prepare(): void {
		inBackground(this.log, "Reading the clipboard ahead", () => this.clipboard.read("clipboard", true));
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

	/** `onHanging`: that window's program gets its text later, and others needn't wait for it. */
	private async _paste(
		said: string,
		options: PasteTextOptions,
		onHanging: (window: number) => void,
	): Promise<PasteOutcome> {
		const startedAt = performance.now();
		await this.shell.input.whenUnlocked?.(); // the lock would get the keys
		await askPage(this.ownWindow?.page, dictation.answerAfterWord);
		const { place } = options;
		const now = await (place ? this.place(place) : this.placeOfStop());
		const move = place && findMove(place, now);
		if (move) return move;
		const { window, noteId } = now;
		await this.hanging.get(window ?? 0); // its keys would paste this text in place of the last
		const put = typeof noteId === "number" ? await this._putIntoNote(said, noteId) : null;
		if (put === "pasted" && options.restoreClipboard === false)
			await this.writeClipboard(said, options.senderPage);
		if (put) return put;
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
		this.caret.follow();
		try {
			await clipboard.fill();
			const pasted = await this.platform.paste({
				text,
				target: place?.window ?? null,
				clipboard,
				primary,
				fromStreaming: options.fromStreaming === true,
				allowClipboardFallback: options.allowClipboardFallback === true,
				isAnswer: options.isAnswer === true,
			});
			const pastedAt = await this.caret.now();
			const selections = [clipboard, primary];
			if (pasted === "elsewhere") {
				await this._giveBack(selections);
				return "elsewhere";
			}
			report({ method: pasted?.method ?? "copied only" });
			if (!pasted || !(await this._isTaken(selections, pasted, onHanging)))
				return (await clipboard.leave()) ? "copied" : "missed";
			if (window && this.counted.get(window) === now.count) this.caret.begin(window, text, pastedAt);
			await this._giveBack(selections);
			return "pasted";
		} catch (error) {
			report({ error: errorMessage(error) });
			inBackground(this.log, "Leaving the text on the clipboard", clipboard.leave());
			throw error;
		} finally {
			this.caret.rest();
		}
	}

	/** Who moves a line of it by the clipboard finds that line there, not these words. Null where they have to go by keys. */
	private async _putIntoNote(text: string, noteId: number): Promise<"pasted" | "missed" | null> {
		const until = Date.now() + BUSY_LIMIT_MS;
		const put = await askPage(this.ownWindow?.page, dictation.answerSpokenWords, text, noteId, until);
		return put === undefined ? "missed" : put;
	}

	/** As far as anybody knows: our own windows tell, and elsewhere the last text may still be there. */
	private async _textBefore(window: number | null): Promise<string> {
		const { ownWindow: own } = this;
		if (own) return (await askPage(own.page, dictation.answerTextBeforeCaret)) ?? "";
		return window ? this.caret.textBefore(window) : "";
	}
	private get ownWindow() {
		return this.shell.windows.all().find(({ isFocused }) => isFocused);
	}

	/** Somebody has just said something: its words go where they are now, also in the text of an open note. */
	placeOfStop(): Promise<DictationPlace> {
		return this.place(null, true);
	}
	/** Where the user is now. `said`: to compare it with that place, of which no field may be known. */
	async place(said?: DictationPlace | null, isStop = false): Promise<DictationPlace> {
		const { ownWindow } = this;
		const openNote = askPage(ownWindow?.page, notes.answerOpenNoteId, isStop);
		const focused = ownWindow || (said && !said.field) ? null : this.field?.find();
		const [window, noteId = null, field] = await Promise.all([this._activeWindow(), openNote, focused]);
		return { window, noteId, ...(field && { field }), ...(window && { count: this._count(window) }) };
	}
	private _count(window: number): number {
		const known = this.counted.get(window);
		if (known) return known;
		this.counted.set(window, ++this.lastCount);
		const stopWaiting = this.shell.input.onClosed?.(window, () => {
			this.counted.delete(window);
			stopWaiting?.();
		});
		return this.lastCount;
	}
	private async _activeWindow(): Promise<number | null> {
		const { input } = this.shell;
		if (!input.isAvailable()) return this.ownWindow?.id ?? ANY_OTHER;
		return input.activeWindow().then(
			(active) => active?.id ?? 0,
			() => null,
		);
	}

	/**
	 * Whether the text has arrived, as far as the clipboard tells. Browsers first look at it when the keys come, and fetch
	 * it again when the page pastes, which may be seconds later.
	 */
	private async _isTaken(
		selections: BorrowedSelection[],
		pasted: Pasted,
		onHanging: (window: number) => void,
	): Promise<boolean> {
		const { isFetchSeen, windowId, restoreDelayMs } = pasted;
		if (isFetchSeen && !windowId) return false; // a clipboard history has fetched it, perhaps nobody else
		// Which of the two an application reads depends on the keys that it got.
		const isFetched = (timeoutMs: number) =>
			Promise.race(selections.map((selection) => selection.fetched(timeoutMs, windowId)));
		const limit = () => (this.waiting > 0 ? SHORT_FETCH_LIMIT_MS : FETCH_LIMIT_MS);
		const kept: Remover[] = [];
		let busyMs = 0;
		let isBusy = true;
		const caughtUp = windowId && this.shell.input.caughtUp?.(windowId, BUSY_LIMIT_MS);
		void Promise.resolve(caughtUp)
			.catch(() => {}) // there is no X server any more
			.finally(() => {
				isBusy = false;
			});
		try {
			do {
				let waited = 0;
				while (isFetchSeen && !(await isFetched(FETCH_POLL_MS))) {
					if (!isBusy) waited += FETCH_POLL_MS;
					if (waited >= limit()) return false;
					busyMs += FETCH_POLL_MS;
					if (!windowId || this.waiting === 0 || busyMs < SHORT_FETCH_LIMIT_MS || kept.length > 0) continue;
					for (const selection of selections) kept.push(...(await selection.keepFor(windowId)));
					if (kept.length > 0) onHanging(windowId);
				}
				await this.wait(restoreDelayMs);
			} while (isFetchSeen && !(await isFetched(0)));
			return true;
		} finally {
			for (const end of kept) end();
		}
	}
	private async _giveBack(selections: BorrowedSelection[]): Promise<void> {
		try {
			for (const selection of selections) await selection.giveBack();
		} catch (error) {
			this.log.warn("The clipboard could not be restored", { error: errorMessage(error) }, "clipboard");
		}
	}
}
