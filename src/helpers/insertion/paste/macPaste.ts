/*
 * Pastes on macOS by pressing Command+V, with the helper program where there is one and with
 * AppleScript through `osascript` otherwise. `paste` first checks the Accessibility permission,
 * then makes up to two attempts. A missing permission either leaves the text on the clipboard or
 * fails with a message while a dialog offers to open the system settings. The last answer about
 * the permission is shared between checks for a few seconds, and a failed AppleScript paste clears
 * it.
 */
import { i18nMain } from "#helpers/app/i18nMain.ts";
import { type RunTool, ToolTimeout } from "#shell/processes/runTool.ts";
import type { PasteToolsResult } from "#types/platform.ts";
import type { ShellSystem } from "#types/shell.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import type { PasteHelper } from "./pasteHelper.ts";
import type { Pasted, PastePlatform, PasteRequest, Wait } from "./pastePlatform.ts";

const KEYSTROKE_LIMIT_MS = 3000;
const RETRY_DELAY_MS = 200;
const RESTORE_DELAY_MS = 450;
/** So that the explanation isn't shown again at once. */
const ANSWER_KEPT_MS = 5000;
/** A dialog stays open while the user thinks. */
const DIALOG_LIMIT_MS = 3_600_000;
const SETTINGS_LIMIT_MS = 30_000;
const PRESS_COMMAND_V = 'tell application "System Events" to key code 9 using command down';

/**
 * Tried from top to bottom until `open` exits with 0, so the entry that leads straight to the page
 * comes before those that merely open the settings.
 */
const SETTINGS_COMMANDS = [
	["x-apple.systempreferences:com.apple.preference.security?Privacy_Accessibility"],
	["-b", "com.apple.systempreferences"],
	["/System/Library/PreferencePanes/Security.prefPane"],
	["-a", "System Preferences"],
	["-a", "System Settings"],
];

interface MacNeeds {
	run: RunTool;
	helper: PasteHelper;
	wait: Wait;
	log: Log;
	system: () => Pick<ShellSystem, "trustedForAccessibility">;
	now?: () => number;
}

/** macOS lets a program press keys only when the user has allowed it under Accessibility. */
export class MacPaste implements PastePlatform {
	/**
	 * Written by the checks that aren't silent, and read by them alone. Null makes the next one
	 * ask the system.
	 */
	private lastAnswer: { isTrusted: boolean; expiresAt: number } | null = null;

	constructor(private readonly needs: MacNeeds) {}

	async paste(request: PasteRequest): Promise<Pasted | null> {
		const { helper, wait } = this.needs;
		const method = helper.find() ? "cgevent" : "applescript";
		// With the fallback allowed the check is silent: no dialog appears, and null tells the
		// caller that the text was only copied. Otherwise the user gets the dialog as well as the
		// error.
		if (!this.checkAccessibilityPermissions(request.allowClipboardFallback)) {
			if (request.allowClipboardFallback) return null;
			throw new Error(i18nMain.t("pasting.mac.notAllowed"));
		}
		try {
			await this.pasteMacOS(request);
		} catch {
			// The clipboard is filled again before the second and last attempt, whose error goes
			// to the caller.
			await request.clipboard.fill();
			await wait(RETRY_DELAY_MS);
			await this.pasteMacOS(request);
		}
		return { method, restoreDelayMs: RESTORE_DELAY_MS };
	}

	async pasteMacOS({ fromStreaming }: Pick<PasteRequest, "fromStreaming">): Promise<void> {
		const { helper, run, wait, log } = this.needs;
		const path = helper.find();
		// With the helper 15 ms are enough after streaming, with AppleScript 50 ms; without
		// streaming it is 120 ms for both.
		await wait(fromStreaming ? (path ? 15 : 50) : 120);
		if (!path) return this.pasteMacOSWithOsascript();
		try {
			const { code } = await run(path, [], { timeoutMs: KEYSTROKE_LIMIT_MS });
			if (code === 0) return;
			log.warn("The paste program failed; AppleScript takes its place", { code }, "clipboard");
		} catch (error) {
			if (error instanceof ToolTimeout) throw timedOut(); // it may have pasted already
			log.warn("The paste program can't be started", { error: errorMessage(error) }, "clipboard");
		}
		// From here on `find` returns null, so later attempts go straight to AppleScript and don't
		// wait for a program that failed.
		helper.drop();
		await this.pasteMacOSWithOsascript();
	}

	async pasteMacOSWithOsascript(): Promise<void> {
		const limit = { timeoutMs: KEYSTROKE_LIMIT_MS };
		const { code } = await this.needs
			.run("osascript", ["-e", PRESS_COMMAND_V], limit)
			.catch((error: unknown) => {
				if (error instanceof ToolTimeout) throw timedOut();
				throw new Error(i18nMain.t("pasting.mac.notStarted", { error: errorMessage(error) }));
			});
		if (code === 0) return;
		this.lastAnswer = null; // the permission may have been taken away
		throw new Error(i18nMain.t("pasting.mac.failed", { code }));
	}

	/** `silent` always asks the system, and explains nothing. */
	checkAccessibilityPermissions(silent = false): boolean {
		const { system, log, now = Date.now } = this.needs;
		// An answer given at 1000 ms is repeated up to 5999 ms; at 6000 ms the system is asked
		// again. This holds for a yes as well as a no.
		if (!silent && this.lastAnswer && now() < this.lastAnswer.expiresAt) return this.lastAnswer.isTrusted;
		const isTrusted = system().trustedForAccessibility(false);
		if (silent) return isTrusted;
		this.lastAnswer = { isTrusted, expiresAt: now() + ANSWER_KEPT_MS };
		// Not awaited, since the dialog may stay open for an hour and the paste has to fail now.
		if (!isTrusted) inBackground(log, "Explaining the missing permission", this.showAccessibilityDialog());
		return isTrusted;
	}

	async showAccessibilityDialog(): Promise<void> {
		const { t } = i18nMain;
		// Backslashes are doubled before quotes are escaped. The other way round, the backslash
		// added for a quote would be doubled too and the quote would end the AppleScript string
		// early. The text say "hi" becomes "say \"hi\"".
		const [text, cancel, open] = [
			t("pasting.mac.explanation"),
			t("common.cancel"),
			t("pasting.mac.openSettings"),
		].map((words) => `"${words.replaceAll("\\", "\\\\").replaceAll('"', '\\"')}"`);
		// Choosing the cancel button makes `osascript` exit with an error, so code 0 below means
		// that the user wants the settings.
		const script = `display dialog ${text} buttons {${cancel}, ${open}} default button 2 cancel button 1`;
		const { code } = await this.needs.run("osascript", ["-e", script], { timeoutMs: DIALOG_LIMIT_MS });
		if (code === 0) await this.openSystemSettings();
	}

	/** The name of the settings, and the address of their page, differ between versions of macOS. */
	async openSystemSettings(): Promise<void> {
		for (const args of SETTINGS_COMMANDS) {
			const opening = this.needs.run("open", args, { timeoutMs: SETTINGS_LIMIT_MS });
			// A command that can't be started or times out counts like one that failed: the next
			// is tried. When none works, the method ends without an error.
			if ((await opening.catch(() => null))?.code === 0) return;
		}
	}

	async checkPasteTools(): Promise<PasteToolsResult> {
		const method = this.needs.helper.find() ? "cgevent" : "applescript";
		return { platform: "darwin", available: true, method, requiresPermission: true, tools: [] };
	}

	/**
	 * Silent, so that warming up never brings up the dialog. Looking for the helper now lets the
	 * first paste use the remembered path.
	 */
	preWarm(): void {
		this.checkAccessibilityPermissions(true);
		this.needs.helper.find();
	}
}

const timedOut = () => new Error(i18nMain.t("pasting.mac.timedOut"));
