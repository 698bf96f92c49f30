import { EventEmitter } from "node:events";
import type { BridgeEvents } from "#bridge/appBridge.ts";
import { HOTKEYS, type KeptSlot } from "#config/hotkeys.ts";
import type { SaveResult } from "#helpers/app/configuration/environmentKeys.ts";
import type { EnvironmentManager } from "#helpers/app/configuration/environmentManager.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { i18nMain } from "#helpers/app/i18nMain.ts";
import { tellOthers } from "#helpers/windows/broadcast.ts";
import { type EventValue, sendEvent } from "#helpers/windows/sendEvent.ts";
import type {
	HotkeyRegistrationResult,
	HotkeySlot,
	HotkeyString,
	HotkeyUpdateResult,
} from "#types/hotkeys.ts";
import type { ActivationMode } from "#types/settings.ts";
import type { ShellShortcuts, ShellWindow, ShellWindows } from "#types/shell.ts";
import {
	DEFAULT_HOTKEY,
	FALLBACK_HOTKEYS,
	getDefaultHotkeyForPlatform,
	toStoredHotkey,
} from "#utils/hotkeys/hotkeyDefaults.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import type { HotkeyBackend } from "./backends/hotkeyBackend.ts";
import { createHotkeyBackend } from "./createHotkeyBackend.ts";
import { isGnome, isWayland } from "./desktopSession.ts";
import { HotkeySlots } from "./hotkeySlots.ts";

/** Until then the overlay's page has its storage open, which holds the key that the user chose. */
const HOTKEY_REGISTRATION_DELAY_MS = 1000;

interface HotkeyNeeds {
	shortcuts: ShellShortcuts;
	windows: Pick<ShellWindows, "broadcast">;
	environmentManager: Pick<EnvironmentManager, "getDictationKey" | "saveDictationKey">;
	platform?: string;
	env?: NodeJS.ProcessEnv;
	log?: Log;
}
/** Where a slot's key outlives the application. */
export interface HotkeyStore {
	read(): string;
	write(hotkey: string): SaveResult;
}
interface HotkeyEvents {
	/** The dictation key is settled; null when none could be had. */
	"hotkey-loaded": [hotkey: HotkeyString | null];
	/** Windows changed these two. */
	"hotkey-changed": [hotkey: HotkeyString];
	"activation-mode-changed": [mode: ActivationMode];
	/** Before the keys are let go, and after they are held again. */
	"listening-mode-changed": [isListening: boolean];
}

/**
 * Every global hotkey, and above all dictation's: the key the user chose comes into force at start-up,
 * or else a default or a fallback. What is put in force is stored, what the user prefers stays with the windows.
 */
export class HotkeyManager extends EventEmitter<HotkeyEvents> {
	private readonly slots: HotkeySlots;
	private readonly platform: string;
	private readonly env: NodeJS.ProcessEnv;
	private readonly log: Log;
	/** Undefined until the first overlay; null when no desktop holds hotkeys here. */
	private backend: HotkeyBackend | null | undefined;
	private isBackendInUse = false;
	private overlay: ShellWindow | null = null;
	private firstBinding: NodeJS.Timeout | undefined;
	private isListening = false;

	constructor(private readonly needs: HotkeyNeeds) {
		super();
		this.platform = needs.platform ?? process.platform;
		this.env = needs.env ?? process.env;
		this.log = needs.log ?? debugLogger;
		this.slots = new HotkeySlots(needs.shortcuts, this.platform, this.log);
	}

	// ---- any slot

	/** A refused key leaves the slot's former one in force. */
	registerSlot(
		slot: HotkeySlot,
		hotkey: HotkeyString,
		callback: () => void,
	): Promise<HotkeyRegistrationResult> {
		return this.slots.bind(slot, hotkey, callback);
	}
	unregisterSlot(slot: HotkeySlot): Promise<void> {
		return this.slots.release(slot);
	}
	/** Held and stored, or neither: the next start would bring the former key back. An empty one lets the slot's key go. */
	async changeSlot(
		slot: KeptSlot,
		hotkey: HotkeyString,
		callback: () => void,
		store: HotkeyStore,
	): Promise<HotkeyRegistrationResult> {
		const hold = async (key: HotkeyString | null): Promise<HotkeyRegistrationResult> => {
			if (key) return this.slots.bind(slot, key, callback);
			await this.slots.release(slot);
			return { success: true };
		};
		const former = { hotkey: this.slots.hotkeyOf(slot), stored: store.read() };
		const result = await hold(hotkey);
		if (!result.success) return result;
		const saved = store.write(HOTKEYS[slot].standard ? toStoredHotkey(hotkey) : hotkey);
		if (saved.success) return result;
		store.write(former.stored); // the running application would still answer with the new one
		if (!(await hold(former.hotkey)).success) await this.slots.release(slot);
		return { success: false, error: i18nMain.t("hotkey.errors.notStored", { hotkey, error: saved.error }) };
	}
	getSlotHotkey(slot: HotkeySlot): HotkeyString | null {
		return this.slots.hotkeyOf(slot);
	}
	/** For keys that a listener program reports. */
	press(slot: HotkeySlot): void {
		this.slots.press(slot);
	}
	getCurrentHotkey(): HotkeyString | null {
		return this.slots.hotkeyOf("dictation");
	}

	/** The dictation key that works now; null while none is held, as before the first one is settled. */
	getActiveHotkey(): HotkeyString | null {
		return this.slots.isHeld("dictation") ? this.getCurrentHotkey() : null;
	}

	isUsingNativeShortcut(): boolean {
		return this.isBackendInUse;
	}
	isUsingGnome(): boolean {
		return this._isUsing("GNOME");
	}
	isUsingHyprland(): boolean {
		return this._isUsing("Hyprland");
	}
	isUsingKDE(): boolean {
		return this._isUsing("KDE");
	}
	/** Then a tap of the dictation key comes from the desktop, whatever a listener program sees. */
	isDictationHeldByDesktop(): boolean {
		return this.slots.desktopOf("dictation") !== null;
	}

	// ---- recording a new hotkey

	/** While a window records a hotkey, presses do nothing here and reach that window. */
	isInListeningMode(): boolean {
		return this.isListening;
	}
	async setListeningMode(isListening: boolean, newHotkey: HotkeyString | null = null): Promise<void> {
		if (isListening === this.isListening) return;
		this.isListening = isListening;
		this.log.debug("Hotkey listening mode", isListening, "hotkey");
		if (isListening) {
			this.emit("listening-mode-changed", true);
			await this.slots.suspend();
		} else {
			await this.slots.resume(newHotkey);
			this.emit("listening-mode-changed", this.isListening); // another window may have begun meanwhile
		}
	}

	// ---- dictation

	/** For each overlay window: one that was created anew takes over the keys as they are. */
	async initializeHotkey(mainWindow: ShellWindow, callback: () => void): Promise<void> {
		this.overlay = mainWindow;
		this.slots.setCallback("dictation", callback);
		if (this.slots.isHeld("dictation")) return;
		if (this.backend === undefined) {
			this.backend = this.platform === "linux" ? await createHotkeyBackend(this.env, this.log) : null;
			this._useDesktop(this.backend !== null);
		}
		if (this.isBackendInUse) {
			clearTimeout(this.firstBinding);
			this.firstBinding = setTimeout(
				() => inBackground(this.log, "The dictation hotkey", this._bindOnDesktop(callback)),
				HOTKEY_REGISTRATION_DELAY_MS,
			);
			return;
		}
		const stored = this._storedHotkey();
		if (stored && (await this.slots.bind("dictation", stored, callback)).success) return;
		inBackground(this.log, "The dictation hotkey", this.loadSavedHotkeyOrDefault(callback));
	}

	async loadSavedHotkeyOrDefault(callback: () => void): Promise<void> {
		try {
			await this._loadSavedOrDefault(callback);
		} catch (error) {
			this.log.error("Failed to initialize hotkey", errorMessage(error), "hotkey");
		}
		this.emit("hotkey-loaded", this.getCurrentHotkey());
	}

	/** Why the keys of slots do nothing, where that is so. */
	getRefusals() {
		return this.slots.refusals();
	}

	getEffectiveDefaultHotkey(): HotkeyString {
		if (this.platform === "darwin") return "GLOBE";
		// X11 and GNOME can't hold modifiers alone.
		const needsKey = this.platform === "linux" && (!isWayland(this.env) || isGnome(this.env));
		return needsKey ? "F8" : DEFAULT_HOTKEY;
	}

	async updateHotkey(hotkey: HotkeyString, callback: () => void): Promise<HotkeyUpdateResult> {
		const result = await this.changeSlot("dictation", hotkey, callback, {
			read: () => this._storedHotkey(),
			write: (key) => this.needs.environmentManager.saveDictationKey(key),
		});
		if (!result.success) {
			const { reason, suggestions } = result;
			const isUnfit = reason === "registration_failed" && (this.isUsingGnome() || this.isUsingHyprland());
			const message = isUnfit
				? i18nMain.t("hotkey.errors.notUnderstood", { desktop: this.backend?.name, hotkey })
				: (result.error ?? "");
			return {
				success: false,
				message,
				...(reason === "slot_conflict" && { reason }),
				...(suggestions && { suggestions }),
			};
		}
		clearTimeout(this.firstBinding);
		this._notifyActiveHotkey(hotkey);
		this._tellOverlay("setting-updated", { key: "dictationKey", value: hotkey });
		const desktop = this.slots.desktopOf("dictation");
		const means = desktop ? ` (via ${desktop.means})` : "";
		return { success: true, message: `Hotkey updated to: ${hotkey}${means}` };
	}

	/** At the end of the application; a desktop would keep our keys otherwise. */
	async unregisterAll(): Promise<void> {
		clearTimeout(this.firstBinding);
		const backend = this.backend;
		this.backend = null;
		this._useDesktop(false);
		await this.slots.releaseAll();
		await backend?.close();
	}

	private async _loadSavedOrDefault(callback: () => void): Promise<void> {
		const saved = this._storedHotkey() || (await this._preferredHotkey());
		if (saved) {
			if (!this._storedHotkey()) this.needs.environmentManager.saveDictationKey(saved);
			if ((await this.slots.bind("dictation", saved, callback)).success)
				return this._notifyActiveHotkey(saved);
		}
		const standard = this.getEffectiveDefaultHotkey();
		const result = await this.slots.bind("dictation", standard, callback);
		if (result.success) {
			if (standard === "GLOBE") this.needs.environmentManager.saveDictationKey(standard);
			// Windows assume the platform's usual key and would show one that does nothing.
			if (saved || standard !== getDefaultHotkeyForPlatform(this.platform))
				this._notifyActiveHotkey(standard);
			if (saved) this._tellOverlay("hotkey-fallback-used", { original: saved, fallback: standard });
			return;
		}
		const expected = saved || standard;
		if (!(await this._useFallback(expected, callback))) this._notifyHotkeyFailure(expected, result);
	}

	private async _bindOnDesktop(callback: () => void): Promise<void> {
		const chosen = (await this._preferredHotkey()) || this._storedHotkey();
		const wanted = chosen || DEFAULT_HOTKEY;
		const result = await this.slots.bind("dictation", wanted, callback);
		if (result.success) return this._notifyActiveHotkey(wanted);
		const isUnknownToKDE = this.isUsingKDE() && result.reason === "registration_failed";
		if (!isUnknownToKDE && (await this._useFallback(chosen || FALLBACK_HOTKEYS[0], callback))) return;
		if (this.isUsingKDE() && !isUnknownToKDE) {
			this.slots.setUnheld("dictation", wanted);
			return this._notifyHotkeyFailure(wanted, { success: false });
		}
		this._useDesktop(false);
		await this.loadSavedHotkeyOrDefault(callback);
	}

	/** `expected` is what people press. Stored only where nothing was chosen: the next start tries the chosen key again. */
	private async _useFallback(expected: HotkeyString, callback: () => void): Promise<boolean> {
		for (const fallback of FALLBACK_HOTKEYS) {
			if (!(await this.slots.bind("dictation", fallback, callback)).success) continue;
			if (!this._storedHotkey()) this.needs.environmentManager.saveDictationKey(fallback);
			this._notifyActiveHotkey(fallback);
			if (fallback !== expected) this._tellOverlay("hotkey-fallback-used", { original: expected, fallback });
			return true;
		}
		this.log.warn("No fallback hotkey could be registered", { expected }, "hotkey");
		return false;
	}

	private _storedHotkey(): HotkeyString {
		return this.needs.environmentManager.getDictationKey().trim();
	}
	/** What the user chose, from the storage that the windows share. */
	private async _preferredHotkey(): Promise<HotkeyString> {
		if (!this.overlay || this.overlay.isDestroyed) return "";
		try {
			const chosen = await this.overlay.page.run('localStorage.getItem("dictationKey")');
			return typeof chosen === "string" ? chosen.trim() : "";
		} catch (error) {
			this.log.warn("The chosen hotkey can't be read", errorMessage(error), "hotkey");
			return "";
		}
	}

	private _isUsing(name: HotkeyBackend["name"]): boolean {
		return this.isBackendInUse && this.backend?.name === name;
	}
	private _useDesktop(isInUse: boolean): void {
		this.isBackendInUse = isInUse;
		this.slots.useBackend(isInUse ? (this.backend ?? null) : null);
	}

	private _notifyActiveHotkey(hotkey: HotkeyString): void {
		tellOthers(this.needs.windows, undefined, "dictation-key-active", hotkey);
	}
	private _notifyHotkeyFailure(hotkey: HotkeyString, result: HotkeyRegistrationResult): void {
		this._tellOverlay("hotkey-registration-failed", {
			hotkey,
			error: result.error ?? i18nMain.t("hotkey.errors.registrationFailed", { hotkey }),
			suggestions: result.suggestions ?? [...FALLBACK_HOTKEYS],
		});
	}
	private _tellOverlay<C extends keyof BridgeEvents>(channel: C, ...value: EventValue<C>): void {
		if (!this.overlay || this.overlay.isDestroyed) {
			this.log.warn("No overlay window to tell", { channel }, "hotkey");
			return;
		}
		sendEvent(this.overlay.page, channel, ...value);
	}
}
