/*
 * Turns a hotkey into GNOME's notation and keeps it as a custom shortcut by running gsettings.
 * Each slot has a fixed settings path; a bind reads the shared list of paths, looks for another
 * entry with the same keys, writes the slot's entry and then adds its path if it isn't listed. The
 * stored command reaches ToggleBusService, which holds the callback for the slot. Changes to the
 * list are a read followed by a write of the whole, so they must not overlap. Errors in binding
 * and unbinding are logged and come back as false.
 */
import type { KeptSlot } from "#config/hotkeys.ts";
import { ToggleBusService, toggleCommand } from "#helpers/hotkeys/toggleBusService.ts";
import { createRunTool, readTool } from "#shell/processes/runTool.ts";
import type { HotkeySlot, HotkeyString } from "#types/hotkeys.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import type { BindAnswer, HotkeyBackend } from "./hotkeyBackend.ts";

/**
 * Handed over for one run of gsettings, so a bind, which makes several in turn, can take longer in
 * total.
 */
const TIMEOUT_MS = 5000;
const LIST = ["org.gnome.settings-daemon.plugins.media-keys", "custom-keybindings"] as const;
/**
 * Has no fixed path: it is used as "schema:path", with one path for each shortcut.
 */
const BINDING_SCHEMA = "org.gnome.settings-daemon.plugins.media-keys.custom-keybinding";
const FOLDER = "/org/gnome/settings-daemon/plugins/media-keys/custom-keybindings";
/** GNOME's own list of shortcuts shows these names. */
const SLOTS: Record<KeptSlot, { path: string; name: string }> = {
	dictation: { path: `${FOLDER}/orvasi/`, name: "Corvalen Toggle" },
	agent: { path: `${FOLDER}/orvasi-agent/`, name: "Corvalen Agent" },
	meeting: { path: `${FOLDER}/orvasi-meeting/`, name: "Corvalen Meeting" },
	record: { path: `${FOLDER}/orvasi-record/`, name: "Corvalen Recording" },
};
/**
 * Looks at own properties only, so a name inherited from Object isn't taken for a slot.
 */
const isKept = (slot: HotkeySlot): slot is KeptSlot => Object.hasOwn(SLOTS, slot);

const MODIFIERS: Record<string, string> = {
	commandorcontrol: "<Control>",
	control: "<Control>",
	ctrl: "<Control>",
	alt: "<Alt>",
	shift: "<Shift>",
	super: "<Super>",
	meta: "<Super>",
};
/**
 * The left side is in lower case because the input is lowered first. The right side holds key
 * names whose case matters to GNOME.
 */
const KEYS: Record<string, string> = {
	"`": "grave",
	backquote: "grave",
	space: "space",
	tab: "Tab",
	escape: "Escape",
	backspace: "BackSpace",
	delete: "Delete",
	return: "Return",
	enter: "Return",
	home: "Home",
	end: "End",
	insert: "Insert",
	pause: "Pause",
	print: "Print",
	printscreen: "Print",
	pageup: "Page_Up",
	pagedown: "Page_Down",
	scrolllock: "Scroll_Lock",
	arrowup: "Up",
	up: "Up",
	arrowdown: "Down",
	down: "Down",
	arrowleft: "Left",
	left: "Left",
	arrowright: "Right",
	right: "Right",
};
/**
 * The whole text must fit: any number of the four modifiers, then exactly one known key. "F24"
 * passes and "F25" doesn't. A new value in KEYS is accepted here without further change.
 */
const VALID = new RegExp(
	`^(?:<(?:Control|Alt|Shift|Super)>)*(?:F[1-9]|F1\\d|F2[0-4]|[a-z0-9]|${[...new Set(Object.values(KEYS))].join("|")})$`,
);

/** "<Control><Shift>r"; empty for what GNOME can't bind, modifiers alone above all. */
export function convertToGnomeFormat(hotkey: HotkeyString): string {
	const parts = hotkey
		.split("+")
		.map((part) => part.trim().toLowerCase())
		.filter(Boolean);
	// The last part is the key and the rest must be modifiers: "Control+Shift+R" leaves "r" here
	// and gives "<Control><Shift>r".
	const key = parts.pop() ?? "";
	const modifiers = parts.map((part) => MODIFIERS[part]);
	if (modifiers.includes(undefined)) return ""; // with a modifier less it would be another shortcut
	const shortcut = modifiers.join("") + (KEYS[key] ?? (/^f\d+$/.test(key) ? key.toUpperCase() : key));
	return VALID.test(shortcut) ? shortcut : "";
}

/** "<Primary><Alt>t" and "<Alt><Control>t" are the same keys. */
function comparable(shortcut: string): string {
	// For "<Primary><Alt>t" this collects "control" and "alt", leaves "t" as the key and gives
	// "alt+control+t" after sorting.
	const modifiers: string[] = [];
	const key = shortcut.replaceAll(/<(\w+)>/g, (_all, name: string) => {
		modifiers.push(name.toLowerCase().replace("primary", "control"));
		return "";
	});
	return [...modifiers.sort(), key.toLowerCase()].join("+");
}

/**
 * Hotkeys as custom shortcuts in GNOME's settings; their command calls us back over the session bus.
 * The list holds the user's own shortcuts as well, so it is written only when it could be read.
 */
export class GnomeShortcutManager implements HotkeyBackend {
	readonly name = "GNOME";
	readonly means = "GNOME native shortcut";
	readonly yieldsToCapture = true;
	/**
	 * Slots bound by this object. It decides whether name and command still have to be written,
	 * and which slots close removes.
	 */
	private readonly registeredSlots = new Set<KeptSlot>();
	private readonly service: ToggleBusService;
	private readonly gsettings: (...args: string[]) => Promise<string>;

	constructor(
		env: NodeJS.ProcessEnv,
		private readonly log: Log,
	) {
		this.service = new ToggleBusService(env, log);
		const run = createRunTool(env);
		this.gsettings = (...args) => readTool(run, "gsettings", args, { timeoutMs: TIMEOUT_MS });
	}

	init(): Promise<boolean> {
		return this.service.init();
	}
	serves(slot: HotkeySlot): boolean {
		return isKept(slot);
	}

	registerKeybinding(hotkey: HotkeyString, slot: HotkeySlot, onPress: () => void): Promise<BindAnswer> {
		return this._orFalse("bind", slot, async () => {
			const shortcut = convertToGnomeFormat(hotkey);
			if (!shortcut || !isKept(slot)) return false;
			const { path, name } = SLOTS[slot];
			// Read before anything is written: if this throws, the settings stay as they were and
			// the former key goes on working.
			const paths = await this._listPaths();
			const owner = await this._findConflictingBinding(shortcut, paths, path);
			if (owner) {
				this.log.info("Another GNOME shortcut has this key", { shortcut, owner }, "hotkey");
				return "conflict";
			}
			// A change of key needs the binding alone, since name and command are the same for the
			// slot's whole life.
			const isNew = !this.registeredSlots.has(slot);
			if (isNew) await this._set(path, "name", name);
			await this._set(path, "binding", shortcut);
			if (isNew) await this._set(path, "command", toggleCommand(slot));
			// A new path joins the list after its entry is filled in, so GNOME isn't pointed at an
			// empty shortcut. One left in the list by an earlier run isn't added twice.
			if (!paths.includes(path)) await this._writePaths([...paths, path]);
			this.service.setCallback(slot, onPress);
			this.registeredSlots.add(slot);
			return true;
		});
	}

	unregisterKeybinding(slot: HotkeySlot): Promise<boolean> {
		return this._orFalse("unbind", slot, async () => {
			if (!isKept(slot)) return false;
			const { path } = SLOTS[slot];
			const paths = await this._listPaths();
			// The path leaves the list before its values are reset, the reverse of the order in
			// registerKeybinding.
			if (paths.includes(path)) await this._writePaths(paths.filter((other) => other !== path));
			for (const key of ["name", "binding", "command"])
				await this.gsettings("reset", `${BINDING_SCHEMA}:${path}`, key);
			// Not reached when a step above throws, so the slot stays known and close tries it
			// once more.
			this.registeredSlots.delete(slot);
			return true;
		});
	}

	async close(): Promise<void> {
		// One after the other, because each removal rewrites the whole list; run side by side, one
		// could put back a path that another had just taken out.
		for (const slot of this.registeredSlots) await this.unregisterKeybinding(slot);
		this.service.close();
	}

	private async _findConflictingBinding(
		shortcut: string,
		paths: string[],
		ownPath: string,
	): Promise<string | null> {
		for (const path of paths) {
			if (path === ownPath) continue;
			// An entry that can't be read counts as having no key, so it doesn't keep the other
			// entries from being compared.
			const binding = await this.gsettings("get", `${BINDING_SCHEMA}:${path}`, "binding").catch(() => "");
			if (comparable(binding.trim().replaceAll(/^'|'$/g, "")) === comparable(shortcut)) return path;
		}
		return null;
	}

	private async _listPaths(): Promise<string[]> {
		const printed = await this.gsettings("get", ...LIST);
		const list = /\[([^\]]*)\]/.exec(printed)?.[1];
		if (list === undefined) throw new Error(`gsettings printed no list: ${printed}`);
		return list
			.split(",")
			.map((path) => path.trim().replaceAll("'", ""))
			.filter(Boolean);
	}
	private async _writePaths(paths: string[]): Promise<void> {
		await this.gsettings("set", ...LIST, `[${paths.map((path) => `'${path}'`).join(", ")}]`);
	}
	private async _set(path: string, key: string, value: string): Promise<void> {
		// The value is put between single quotes without escaping, so it must not contain one
		// itself.
		await this.gsettings("set", `${BINDING_SCHEMA}:${path}`, key, `'${value}'`);
	}

	/**
	 * Awaits the work inside the try, so a rejected gsettings call also ends as false instead of
	 * reaching the caller.
	 */
	private async _orFalse<T>(what: string, slot: HotkeySlot, work: () => Promise<T>): Promise<T | false> {
		try {
			return await work();
		} catch (error) {
			this.log.warn(`GNOME could not ${what} a shortcut`, { slot, error: errorMessage(error) }, "hotkey");
			return false;
		}
	}
}
