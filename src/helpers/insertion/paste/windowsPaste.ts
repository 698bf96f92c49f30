/*
 * Pastes on Windows with the helper program when it is found, and with a PowerShell script that
 * sends Ctrl+V when it is missing or fails. Helper failures are merely logged, because PowerShell
 * still follows; a PowerShell failure rejects with a translated message for the user. Both ways
 * wait briefly before they press the keys and report the same restore delay.
 */
import { i18nMain } from "#helpers/app/i18nMain.ts";
import { type RunTool, ToolTimeout } from "#shell/processes/runTool.ts";
import type { PasteToolsResult } from "#types/platform.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import type { PasteHelper } from "./pasteHelper.ts";
import type { Pasted, PastePlatform, Wait } from "./pastePlatform.ts";

const HELPER_DELAY_MS = 10;
/**
 * A stuck helper holds up the fallback for this long: PowerShell starts after about 10 + 2000 + 40
 * = 2050 ms.
 */
const HELPER_LIMIT_MS = 2000;
const POWERSHELL_DELAY_MS = 40;
const POWERSHELL_LIMIT_MS = 5000;
const RESTORE_DELAY_MS = 80;
const PRESS_CONTROL_V =
	"Add-Type -AssemblyName System.Windows.Forms; [System.Windows.Forms.SendKeys]::SendWait('^v')";
const POWERSHELL_OPTIONS = "-NoProfile -NonInteractive -WindowStyle Hidden -ExecutionPolicy Bypass -Command";

interface WindowsNeeds {
	run: RunTool;
	helper: PasteHelper;
	wait: Wait;
	log: Log;
}

/** Our program knows the keys of each terminal; PowerShell, which every Windows has, presses Ctrl+V. */
export class WindowsPaste implements PastePlatform {
	constructor(private readonly needs: WindowsNeeds) {}

	async paste(): Promise<Pasted> {
		const path = this.needs.helper.find();
		if (path && (await this.pasteWithFastPaste(path)))
			return { method: "sendinput", restoreDelayMs: RESTORE_DELAY_MS };
		await this.pasteWithPowerShell();
		return { method: "powershell", restoreDelayMs: RESTORE_DELAY_MS };
	}

	/**
	 * Resolves to false for a bad exit code, a timeout or a failed start, and doesn't reject for
	 * them. The helper isn't dropped, so the next paste tries it again.
	 */
	async pasteWithFastPaste(path: string): Promise<boolean> {
		const { run, wait, log } = this.needs;
		await wait(HELPER_DELAY_MS);
		try {
			const { code, stderr } = await run(path, [], { timeoutMs: HELPER_LIMIT_MS });
			if (code === 0) return true;
			log.warn("The paste program failed", { code, stderr: stderr.trim() }, "clipboard");
		} catch (error) {
			log.warn("The paste program failed", { error: errorMessage(error) }, "clipboard");
		}
		return false;
	}

	async pasteWithPowerShell(): Promise<void> {
		const { run, wait } = this.needs;
		await wait(POWERSHELL_DELAY_MS);
		const limit = { timeoutMs: POWERSHELL_LIMIT_MS };
		// The options are split at their spaces, but the script has spaces of its own and must
		// stay one argument. It comes last because `-Command` takes what follows it.
		const args = [...POWERSHELL_OPTIONS.split(" "), PRESS_CONTROL_V];
		// Catches runs that ended without a result, by timeout or because PowerShell couldn't be
		// started. A result with a bad exit code is handled below.
		const { code } = await run("powershell.exe", args, limit).catch((error: unknown) => {
			if (error instanceof ToolTimeout) throw new Error(i18nMain.t("pasting.windows.timedOut"));
			throw new Error(i18nMain.t("pasting.windows.notStarted", { error: errorMessage(error) }));
		});
		if (code !== 0) throw new Error(i18nMain.t("pasting.windows.failed", { code }));
	}

	async checkPasteTools(): Promise<PasteToolsResult> {
		// Decides two answers at once: without the helper, every window gets the same Ctrl+V, so
		// the paste isn't aware of terminals.
		const hasHelper = this.needs.helper.find() !== null;
		return {
			platform: "win32",
			available: true,
			method: hasHelper ? "sendinput" : "powershell",
			requiresPermission: false,
			terminalAware: hasHelper,
			tools: [],
		};
	}

	/**
	 * Nothing is prepared here; `paste` looks for the helper itself.
	 */
	preWarm(): void {}
}
