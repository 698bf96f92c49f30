/*
 * Converts a hotkey to Hyprland's notation and binds it in the running compositor through hyprctl,
 * with a command that calls back over the session bus. A single binding is held at a time; to
 * change it, the former is removed, the new one bound, and the former restored if that fails.
 * Requests go out first as a keyword and then as Lua, and the printed answer decides whether one
 * worked. init has to succeed before keys are registered, since it starts the bus service that
 * receives the presses.
 */
import { ToggleBusService, toggleCommand } from "#helpers/hotkeys/toggleBusService.ts";
import { createRunTool, type RunTool, readTool } from "#shell/processes/runTool.ts";
import type { HotkeySlot, HotkeyString } from "#types/hotkeys.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import type { HotkeyBackend } from "./hotkeyBackend.ts";

const TIMEOUT_MS = 5000;
const VERSION_TIMEOUT_MS = 3000;

const MODIFIERS: Record<string, string> = {
	commandorcontrol: "CTRL",
	cmdorctrl: "CTRL",
	control: "CTRL",
	ctrl: "CTRL",
	alt: "ALT",
	option: "ALT",
	shift: "SHIFT",
	super: "SUPER",
	meta: "SUPER",
	win: "SUPER",
	command: "SUPER",
	cmd: "SUPER",
};
/** The key that completes a hotkey of modifiers alone. */
const TRIGGERS: Record<string, string> = {
	CTRL: "Control_L",
	ALT: "Alt_L",
	SHIFT: "Shift_L",
	SUPER: "Super_L",
};
/**
 * Only names that differ from the ones Hyprland takes are listed; the rest are matched by
 * PLAIN_KEY and passed on as typed.
 */
const KEYS: Record<string, string> = {
	pageup: "Page_Up",
	pagedown: "Page_Down",
	scrolllock: "Scroll_Lock",
	printscreen: "Print",
	enter: "Return",
	arrowup: "Up",
	arrowdown: "Down",
	arrowleft: "Left",
	arrowright: "Right",
	backquote: "grave",
	"`": "grave",
};
const PLAIN_KEY =
	/^(?:F[1-9]|F1\d|F2[0-4]|[a-z\d]|Space|Escape|Tab|Backspace|Delete|Insert|Home|End|Pause)$/i;

/** "CTRL SHIFT, Space"; null for what Hyprland can't bind. */
export function convertToHyprlandFormat(hotkey: HotkeyString): string | null {
	const parts = hotkey
		.split("+")
		.map((part) => part.trim())
		.filter(Boolean);
	const last = parts.at(-1) ?? "";
	// Null means that the last part is no known key. It may still be a modifier, so all parts are
	// then looked up as modifiers.
	const key = KEYS[last.toLowerCase()] ?? (PLAIN_KEY.test(last) ? last : null);
	const names = key === null ? parts : parts.slice(0, -1);
	const modifiers = names.map((part) => MODIFIERS[part.toLowerCase()]);
	if (modifiers.includes(undefined)) return null;
	// A single modifier, or nothing at all, isn't enough for a hotkey without a key.
	if (key === null && modifiers.length < 2) return null;
	// Without a key the last modifier is taken off the list and becomes the trigger:
	// "Control+Super" gives "CTRL, Super_L".
	const trigger = key ?? TRIGGERS[modifiers.pop() ?? ""];
	// The set drops a modifier named twice, as in "Ctrl+Control+A". With no modifiers the text
	// starts with the comma, as in ", F9".
	return `${[...new Set(modifiers)].join(" ")}, ${trigger}`;
}

/** "CTRL + SHIFT + Space" */
const inLua = (binding: string): string => binding.split(/[ ,]+/).filter(Boolean).join(" + ");

/** The dictation key as a binding in the running compositor. Nothing is written to its configuration. */
export class HyprlandShortcutManager implements HotkeyBackend {
	readonly name = "Hyprland";
	readonly means = "Hyprland native shortcut";
	readonly yieldsToCapture = true;
	/**
	 * The exact text that was bound, because the same text is needed to unbind it. Null while
	 * nothing is held.
	 */
	private currentBinding: string | null = null;
	private readonly service: ToggleBusService;
	private readonly run: RunTool;

	constructor(
		env: NodeJS.ProcessEnv,
		private readonly log: Log,
	) {
		this.service = new ToggleBusService(env, log);
		this.run = createRunTool(env);
	}

	async init(): Promise<boolean> {
		// The bus service is started only after hyprctl has answered, so a session without a
		// reachable compositor doesn't open it.
		return (await this._hyprctl(["version"], VERSION_TIMEOUT_MS)) !== null && (await this.service.init());
	}
	serves(slot: HotkeySlot): boolean {
		return slot === "dictation";
	}

	async registerKeybinding(hotkey: HotkeyString, _slot: HotkeySlot, onPress: () => void): Promise<boolean> {
		const binding = convertToHyprlandFormat(hotkey);
		// Checked before the former binding is touched, so a hotkey that can't be converted costs
		// the user nothing.
		if (!binding) return false;
		// Has to be kept here, since unregisterKeybinding clears the field.
		const former = this.currentBinding;
		await this.unregisterKeybinding();
		if (!(await this._bind(binding))) {
			// Puts the former key back and, on success, its text into currentBinding. The callback
			// hasn't been replaced yet, so that key still does what it did.
			if (former) await this._bind(former);
			return false;
		}
		this.service.setCallback("dictation", onPress);
		return true;
	}

	async unregisterKeybinding(): Promise<boolean> {
		const binding = this.currentBinding;
		this.currentBinding = null; // a removal that failed isn't tried again
		// Having nothing to remove counts as success.
		return binding === null || this._change(["unbind", binding], `hl.unbind("${inLua(binding)}")`);
	}

	async close(): Promise<void> {
		await this.unregisterKeybinding();
		this.service.close();
	}

	private async _bind(binding: string): Promise<boolean> {
		const command = toggleCommand("dictation");
		const isBound = await this._change(
			["bind", `${binding}, exec, ${command}`],
			`hl.bind("${inLua(binding)}", hl.dsp.exec_cmd("${command}"))`,
		);
		// Set only on success, so close never tries to remove a binding that was refused.
		if (isBound) this.currentBinding = binding;
		return isBound;
	}
	/** Who has the configuration in Lua, as is usual since 0.55, can be asked in Lua only. A refusal ends with 0, too. */
	private async _change(keyword: string[], lua: string): Promise<boolean> {
		for (const args of [
			["keyword", ...keyword],
			["eval", lua],
		]) {
			const answer = await this._hyprctl(args);
			// Anything but this exact word, null from a failed run included, leads on to the Lua
			// form and, after that, to false.
			if (answer === "ok") return true;
			this.log.info("Hyprland refused a change", { args, answer }, "hotkey");
		}
		return false;
	}
	/** What it prints; null when it fails. */
	private async _hyprctl(args: string[], timeoutMs = TIMEOUT_MS): Promise<string | null> {
		try {
			// The answer is compared as a whole, and a line break at its end would make "ok" look
			// like a refusal.
			return (await readTool(this.run, "hyprctl", args, { timeoutMs })).trim();
		} catch (error) {
			this.log.warn("hyprctl failed", errorMessage(error), "hotkey");
			return null;
		}
	}
}
