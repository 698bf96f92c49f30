import { constants } from "node:fs";
import { i18nMain } from "#helpers/app/i18nMain.ts";
import { ToolTimeout } from "#shell/processes/runTool.ts";
import type { PasteToolsResult } from "#types/platform.ts";
import type { LinuxPasteTarget, PasteKeys } from "#utils/insertion/linuxPasteTarget.ts";
import {
	describePasteFailure,
	describePasteTools,
	type FailedAttempt,
	focusArguments,
	orderPasteTools,
	pasteToolArguments,
	type UsableTools,
} from "#utils/insertion/linuxPasteTools.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { hasAccess } from "./commands.ts";
import { detectLinuxTarget, type TargetNeeds } from "./linuxTarget.ts";
import type { PasteHelper } from "./pasteHelper.ts";
import type { Pasted, PastePlatform, PasteRequest } from "./pastePlatform.ts";
import { PortalPaste } from "./portalPaste.ts";
import { Ydotool } from "./ydotool.ts";

const TOOL_DELAY_MS = 50;
const TOOL_LIMIT_MS = 2000;
const RESTORE_DELAY_MS = 200;
const KDE_RESTORE_DELAY_MS = 600;
/** With the hotkey still down, "Ctrl+V" would reach the application as another key. */
const MODIFIERS_LIMIT_MS = 1000;
const MODIFIERS_PRESSED: Record<PasteKeys, string[]> = {
	"shift+Insert": ["Shift"],
	"ctrl+shift+v": ["Control", "Shift"],
	"ctrl+v": ["Control"],
};
const MODIFIERS_POLL_MS = 15;
/** When Alt is let go after Alt+Tab, the next window comes to the front a moment later. */
const SWITCH_MS = 100;
const MODE_FLAGS: Record<PasteKeys, string[]> = {
	"shift+Insert": ["--shift-insert"],
	"ctrl+shift+v": ["--terminal"],
	"ctrl+v": [],
};

/** Carries the attempts, so that a report says more than that nothing worked. */
export class PasteSimulationError extends Error {
	readonly code = "PASTE_SIMULATION_FAILED";

	constructor(
		message: string,
		readonly failedAttempts: readonly FailedAttempt[],
	) {
		super(message);
	}
}

interface LinuxNeeds extends TargetNeeds {
	env: NodeJS.ProcessEnv;
	helper: PasteHelper;
}
interface Rung {
	method: string;
	press: () => Promise<unknown>;
}

/** Linux has no one way to press keys in other applications: the ways are tried in turn until one works. */
export class LinuxPaste implements PastePlatform {
	private readonly portal: PortalPaste;
	private readonly ydotool: Ydotool;

	constructor(private readonly needs: LinuxNeeds) {
		this.portal = new PortalPaste(needs);
		this.ydotool = new Ydotool(needs);
	}

	async paste(request: PasteRequest): Promise<Pasted | "elsewhere" | null> {
		const { text, target: wanted, clipboard, primary, isAnswer } = request;
		const { isWayland, isKde } = this.needs.session;
		const held = await this._waitForModifiers(); // Alt+Tab is over then, too
		const found = await detectLinuxTarget(this.needs);
		if (wanted !== null && found.windowId && found.windowId !== wanted) return "elsewhere";
		// Many programs in terminals take a line break for Return, and would run what was said.
		const line = found.inTerminal ? text.replace(/\p{Cc}+/gu, " ") : text;
		if (line !== text) {
			if (isAnswer) return null; // two commands in one line could do something else
			await clipboard.fill(line);
		}
		const isOther = held.some((name) => !MODIFIERS_PRESSED[found.pasteKeys].includes(name));
		if (isOther && !isWayland) return null; // under Wayland, X11 doesn't hear when a key is let go elsewhere
		const target = await this._fillPrimary(found, primary, line);
		const method = await this._climb(target, line);
		return {
			method,
			restoreDelayMs: isKde ? KDE_RESTORE_DELAY_MS : RESTORE_DELAY_MS,
			isFetchSeen: !isWayland && method !== "xdotool-type",
			windowId: target.windowId ?? undefined,
		};
	}

	/** Terminals paste from the other selection on Shift+Insert: without our text it holds what was selected before. */
	private async _fillPrimary(
		target: LinuxPasteTarget,
		primary: PasteRequest["primary"],
		text: string,
	): Promise<LinuxPasteTarget> {
		const { inTerminal, pasteKeys } = target;
		const isInsert = pasteKeys === "shift+Insert";
		if (!inTerminal && !isInsert) return target;
		try {
			await primary.fill(text);
		} catch (error) {
			if (inTerminal && isInsert) throw error;
			if (isInsert) return { ...target, pasteKeys: "ctrl+v" };
		}
		return target;
	}

	async checkPasteTools(): Promise<PasteToolsResult> {
		const { session, helper } = this.needs;
		const { usable } = await this._findTools();
		const hasUinput = hasAccess("/dev/uinput", constants.W_OK);
		return describePasteTools({ session, usable, hasNativeBinary: helper.find() !== null, hasUinput });
	}

	preWarm(): void {
		this.needs.helper.find();
	}

	/** Answers those that are still held. */
	private async _waitForModifiers(): Promise<string[]> {
		const { shell, wait } = this.needs;
		if (!shell.input.isAvailable()) return [];
		let held = await shell.input.heldModifiers();
		if (held.length === 0) return [];
		for (let waited = 0; waited < MODIFIERS_LIMIT_MS && held.length > 0; waited += MODIFIERS_POLL_MS) {
			await wait(MODIFIERS_POLL_MS);
			held = await shell.input.heldModifiers();
		}
		await wait(SWITCH_MS);
		return held;
	}

	private async _findTools(): Promise<{ usable: UsableTools; daemon: NodeJS.ProcessEnv | null }> {
		const { commands } = this.needs;
		const daemon = await this.ydotool.findDaemon();
		const usable = {
			xdotool: commands.commandExists("xdotool"),
			wtype: commands.commandExists("wtype"),
			ydotool: daemon !== null,
		};
		return { usable, daemon };
	}

	/** Answers the name of the way that worked. */
	private async _climb(target: LinuxPasteTarget, text: string): Promise<string> {
		const { session, commands, log } = this.needs;
		for (const { method, press } of this._helperRungs(target)) {
			try {
				await press();
				return method;
			} catch (error) {
				log.warn("linux-fast-paste failed", { method, error: errorMessage(error) }, "clipboard");
				if (this._mayHavePressed(error)) return method;
			}
		}

		const { usable, daemon } = await this._findTools();
		const attempts: FailedAttempt[] = [];
		const attempt = async (name: string, args: string[], press: () => Promise<unknown>) => {
			try {
				await press();
				return true;
			} catch (error) {
				attempts.push({ tool: name, args, error: errorMessage(error) });
				log.warn("Paste tool failed", attempts.at(-1), "clipboard");
				return this._mayHavePressed(error);
			}
		};
		const isInX11 = this._isInX11(target);
		const reachable = { ...usable, xdotool: usable.xdotool && isInX11 };
		for (const tool of orderPasteTools(session, reachable)) {
			const isYdotoolLegacy = tool === "ydotool" && (await this.ydotool.isLegacy());
			const args = pasteToolArguments(tool, target, { isYdotoolLegacy });
			const env = tool === "ydotool" && daemon ? daemon : undefined;
			if (await attempt(tool, args, () => this._runTool(tool, args, { env }))) return tool;
		}

		const canType = target.inTerminal && !session.isWayland && usable.xdotool;
		const typing = [...focusArguments(target.windowId), "type", "--clearmodifiers", "--file", "-"];
		const type = () => this._runTool("xdotool", typing, { input: text });
		if (canType && (await attempt("xdotool type", typing, type))) return "xdotool-type";

		const hasYdotool = commands.commandExists("ydotool");
		const message = describePasteFailure(session, { usable, hasYdotool, isInX11 }, attempts, i18nMain.t);
		log.error("No way to paste worked", { ...session, attempts }, "clipboard");
		throw new PasteSimulationError(message, attempts);
	}

	/** Pressed once more, the text would stand there twice. Whether anybody has fetched it is only known without Wayland. */
	private _mayHavePressed(error: unknown): boolean {
		return error instanceof ToolTimeout && !this.needs.session.isWayland;
	}

	/** Under Wayland, a window that X11 doesn't know never hears of keys that are pressed there, and nobody says so. */
	private _isInX11({ windowId }: LinuxPasteTarget): boolean {
		return !this.needs.session.isWayland || windowId !== null;
	}

	private _helperRungs(target: LinuxPasteTarget): Rung[] {
		const { pasteKeys, windowId, skipsFastPaste } = target;
		const { helper, session } = this.needs;
		const path = helper.find();
		if (!path || skipsFastPaste) return [];
		const flags = MODE_FLAGS[pasteKeys];
		const press = (...args: string[]) => this._run(path, "linux-fast-paste", args, {});
		const aim = windowId === null ? [] : ["--window", String(windowId)];
		const xtest = (method: string): Rung => ({ method, press: () => press(...aim, ...flags) });
		if (!session.isWayland) return [xtest("xtest")];

		const uinput: Rung = { method: "uinput", press: () => press("--uinput", ...flags) };
		const portal: Rung = { method: "portal", press: () => this.portal.paste(path, flags) };
		const mayAsk = !this.portal.isDenied;
		return [
			// KDE hands the clipboard of X11 to its applications; keys of a virtual keyboard come before it.
			...(session.isKde && mayAsk ? [portal] : []),
			uinput,
			// GNOME's portal can stall for ten seconds.
			...(session.isGnome && mayAsk ? [portal] : []),
			...(session.xwaylandAvailable && this._isInX11(target) ? [xtest("xtest-xwayland")] : []),
		];
	}

	private async _runTool(
		tool: string,
		args: readonly string[],
		options: { input?: string; env?: NodeJS.ProcessEnv },
	): Promise<void> {
		if (!this.needs.session.isWayland) await this.needs.wait(TOOL_DELAY_MS);
		await this._run(tool, tool, args, options);
	}

	private async _run(
		program: string,
		name: string,
		args: readonly string[],
		options: { input?: string; env?: NodeJS.ProcessEnv },
	): Promise<void> {
		const running = this.needs.run(program, args, { ...options, timeoutMs: TOOL_LIMIT_MS });
		const { code, stderr } = await running.catch((error: unknown) => {
			throw error instanceof ToolTimeout ? new ToolTimeout(`Paste with ${name} timed out`) : error;
		});
		const details = stderr.trim();
		if (code !== 0) throw new Error(`${name} exited with code ${code}${details && `: ${details}`}`);
	}
}
