import { isWayland } from "#helpers/hotkeys/desktopSession.ts";
import { SessionBus, sessionBusAddress } from "#shell/services/sessionBus.ts";
import type { HotkeySlot, HotkeyString } from "#types/hotkeys.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import type { BindAnswer, HotkeyBackend } from "./hotkeyBackend.ts";

const SERVICE = { destination: "org.kde.kglobalaccel", path: "/kglobalaccel" };
const COMPONENT_NAME = "orvasi";
const FRIENDLY_NAME = "Corvalen";
/** The key given becomes the active one, whatever the desktop remembers of an earlier run. */
const SET_ACTIVE = 0x02;

const SHIFT = 0x02000000;
const QT_MODIFIERS: Record<string, number> = {
	shift: SHIFT,
	control: 0x04000000,
	ctrl: 0x04000000,
	commandorcontrol: 0x04000000,
	alt: 0x08000000,
	super: 0x10000000,
	meta: 0x10000000,
};
const QT_KEY_MASK = 0x01ffffff;
const QT_KEYS: Record<string, number> = {
	space: 0x20,
	"`": 0x60,
	grave: 0x60,
	escape: 0x01000000,
	esc: 0x01000000,
	tab: 0x01000001,
	backspace: 0x01000003,
	return: 0x01000004,
	enter: 0x01000004, // the one of the keypad has a number of its own
	insert: 0x01000006,
	delete: 0x01000007,
	pause: 0x01000008,
	print: 0x01000009,
	printscreen: 0x01000009,
	home: 0x01000010,
	end: 0x01000011,
	left: 0x01000012,
	up: 0x01000013,
	right: 0x01000014,
	down: 0x01000015,
	pageup: 0x01000016,
	pagedown: 0x01000017,
	scrolllock: 0x01000026,
};
const QT_F1 = 0x01000030;

function qtKey(name: string): number | null {
	if (/^[a-z\d]$/.test(name)) return name.toUpperCase().charCodeAt(0);
	const number = Number(/^f(\d|1[0-2])$/.exec(name)?.[1] ?? 0);
	if (number > 0) return QT_F1 + number - 1;
	return QT_KEYS[name.replace("arrow", "")] ?? null;
}

/** Qt's number for a hotkey; null when it names a key that Qt's table doesn't hold, or two keys. */
export function convertToQtKeyCode(hotkey: HotkeyString): number | null {
	let modifiers = 0;
	let key: number | null = 0;
	for (const part of hotkey.split("+").map((text) => text.trim().toLowerCase())) {
		const modifier = QT_MODIFIERS[part];
		if (modifier !== undefined) modifiers |= modifier;
		else key = key === 0 ? qtKey(part) : null;
		if (key === null) return null;
	}
	// With Shift these give other characters, which is what the desktop then waits for in vain.
	const isChangedByShift = (key >= 0x30 && key <= 0x39) || key === QT_KEYS["`"];
	return isChangedByShift && modifiers & SHIFT ? null : modifiers | key;
}

const actionId = (slot: HotkeySlot) => [COMPONENT_NAME, slot, FRIENDLY_NAME, `${FRIENDLY_NAME} ${slot}`];

/** Hotkeys in KDE's own shortcut service, where the user sees and changes them. It reports presses only. */
export class KDEShortcutManager implements HotkeyBackend {
	readonly name = "KDE";
	readonly means = "KDE D-Bus shortcut";
	readonly yieldsToCapture = false;
	private readonly bus: SessionBus;
	private readonly bound = new Map<HotkeySlot, { code: number; onPress: () => void }>();

	constructor(
		private readonly env: NodeJS.ProcessEnv,
		private readonly log: Log,
	) {
		this.bus = new SessionBus(sessionBusAddress(env), log);
	}

	async init(): Promise<boolean> {
		this.bus.onSignal(
			{
				path: `/component/${COMPONENT_NAME}`,
				interface: "org.kde.kglobalaccel.Component",
				member: "globalShortcutPressed",
			},
			([, shortcut]) => this._press(String(shortcut)),
		);
		// One that has started anew knows none of our keys.
		this.bus.watchName(SERVICE.destination, (isThere) => {
			if (!isThere) return;
			for (const [slot, { code }] of this.bound)
				inBackground(this.log, "Binding a hotkey again", this._assign(slot, code));
		});
		try {
			await this.bus.connect();
			await this.bus.call({
				...SERVICE,
				interface: "org.freedesktop.DBus.Introspectable",
				member: "Introspect",
			});
			return true;
		} catch (error) {
			this.log.warn("KDE's shortcut service doesn't answer", errorMessage(error), "hotkey");
			this.bus.close();
			return false;
		}
	}
	/** A cancel key that outlived a crash would stay taken from every program. */
	serves(slot: HotkeySlot): boolean {
		return slot !== "cancel";
	}

	async registerKeybinding(hotkey: HotkeyString, slot: HotkeySlot, onPress: () => void): Promise<BindAnswer> {
		const code = convertToQtKeyCode(hotkey);
		if (code === null) return false;
		if ((code & QT_KEY_MASK) === 0 && !this._holdsModifiersAlone()) return "modifier-only";
		const former = this.bound.get(slot);
		const answer = await this._assign(slot, code);
		if (answer === true) this.bound.set(slot, { code, onPress });
		else if (former) await this._assign(slot, former.code);
		return answer;
	}

	async unregisterKeybinding(slot: HotkeySlot): Promise<boolean> {
		try {
			await this._call("unRegister", "as", [actionId(slot)]);
			this.bound.delete(slot);
			return true;
		} catch (error) {
			this.log.warn("KDE keeps a shortcut", { slot, error: errorMessage(error) }, "hotkey");
			return false;
		}
	}

	async close(): Promise<void> {
		await Promise.all([...this.bound.keys()].map((slot) => this.unregisterKeybinding(slot)));
		this.bus.close();
	}

	/** Plasma 5 accepts them on Wayland, too, and never reports a press. */
	private _holdsModifiersAlone(): boolean {
		return isWayland(this.env) && Number(this.env.KDE_SESSION_VERSION) >= 6;
	}

	private async _assign(slot: HotkeySlot, code: number): Promise<BindAnswer> {
		const id = actionId(slot);
		const forget = () => this._call("unRegister", "as", [id]).catch(() => {}); // there may be nothing to forget
		try {
			await forget();
			await this._call("doRegister", "as", [id]);
			const [assigned] = await this._call("setShortcut", "asaiu", [id, [code], SET_ACTIVE]);
			const isOther = Array.isArray(assigned) && assigned.length > 0 && assigned[0] !== code;
			if (!isOther) return true;
			await forget();
			return "conflict";
		} catch (error) {
			this.log.warn("KDE refused a shortcut", { slot, error: errorMessage(error) }, "hotkey");
			return false;
		}
	}

	/** Some versions report the slot's name, others the one that people read. */
	private _press(shortcut: string): void {
		const named = [...this.bound].find(([slot]) => [slot, `${FRIENDLY_NAME} ${slot}`].includes(shortcut));
		const binding = named?.[1] ?? (shortcut === FRIENDLY_NAME ? this.bound.get("dictation") : undefined);
		if (binding) binding.onPress();
		else this.log.warn("KDE reported an unknown shortcut", shortcut, "hotkey");
	}

	private _call(member: string, signature: string, body: unknown[]): Promise<unknown[]> {
		return this.bus.call({ ...SERVICE, interface: "org.kde.KGlobalAccel", member, signature, body });
	}
}
