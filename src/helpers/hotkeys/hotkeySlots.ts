import { i18nMain } from "#helpers/app/i18nMain.ts";
import type { HotkeyRegistrationResult, HotkeySlot, HotkeyString } from "#types/hotkeys.ts";
import type { Platform } from "#types/platform.ts";
import type { ShellShortcuts } from "#types/shell.ts";
import { getDefaultHotkeyForPlatform, getSuggestions } from "#utils/hotkeys/hotkeyDefaults.ts";
import {
	hasListener,
	isGlobeLikeHotkey,
	isListenerHotkey,
	isMouseButtonHotkey,
	normalizeToAccelerator,
} from "#utils/hotkeys/hotkeyForms.ts";
import { normalizeHotkey } from "#utils/hotkeys/hotkeyValidator.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import type { BindAnswer, HotkeyBackend } from "./backends/hotkeyBackend.ts";

/** Who holds a slot's key at this moment. */
type Holder =
	| { by: "shortcuts"; accelerator: string }
	| { by: "desktop"; backend: HotkeyBackend }
	/** A listener program reports it; nothing is registered. */
	| { by: "listener" };

interface HotkeySlotBinding {
	hotkey: HotkeyString | null;
	callback: (() => void) | null;
	holder: Holder | null;
	/** Of the last key that was tried. */
	refusal: string | null;
}

type Refusal = HotkeyRegistrationResult & { success: false };
const t = i18nMain.t;
const refused = (reason: Refusal["reason"], error: string): Refusal => ({ success: false, error, reason });

/**
 * The table of hotkeys: each slot has at most one, held by whoever can hold it here.
 * Changes happen one after the other, and a refused one leaves the former key in force.
 */
export class HotkeySlots {
	private readonly bindings = new Map<HotkeySlot, HotkeySlotBinding>();
	private turn: Promise<unknown> = Promise.resolve();
	private backend: HotkeyBackend | null = null;

	constructor(
		private readonly shortcuts: ShellShortcuts,
		private readonly platform: string,
		private readonly log: Log,
	) {
		const hotkey = getDefaultHotkeyForPlatform(platform);
		this.bindings.set("dictation", { hotkey, callback: null, holder: null, refusal: null });
	}

	hotkeyOf(slot: HotkeySlot): HotkeyString | null {
		return this.bindings.get(slot)?.hotkey ?? null;
	}
	press(slot: HotkeySlot): void {
		this.bindings.get(slot)?.callback?.();
	}
	isHeld(slot: HotkeySlot): boolean {
		return Boolean(this.bindings.get(slot)?.holder);
	}
	/** Of slots whose key does nothing. */
	refusals(): Partial<Record<HotkeySlot, string>> {
		const unheld = [...this.bindings].filter(([, { holder, refusal }]) => !holder && refusal);
		return Object.fromEntries(unheld.map(([slot, { refusal }]) => [slot, refusal]));
	}
	/** The desktop that holds this slot's key, if one does. */
	desktopOf(slot: HotkeySlot): HotkeyBackend | null {
		const holder = this.bindings.get(slot)?.holder;
		return holder?.by === "desktop" ? holder.backend : null;
	}
	/** What runs at the next press, whoever holds the key. */
	setCallback(slot: HotkeySlot, callback: () => void): void {
		this._bindingOf(slot).callback = callback;
	}
	/** Names a key that nothing holds. */
	setUnheld(slot: HotkeySlot, hotkey: HotkeyString): void {
		this._bindingOf(slot).hotkey = hotkey;
	}
	/** From now on this desktop holds new keys; null: the shell does. What is held stays where it is. */
	useBackend(backend: HotkeyBackend | null): void {
		this.backend = backend;
	}

	bind(slot: HotkeySlot, hotkey: HotkeyString, callback: () => void): Promise<HotkeyRegistrationResult> {
		return this._inTurn(() => this._bind(slot, hotkey, callback));
	}
	release(slot: HotkeySlot): Promise<void> {
		return this._inTurn(() => this._clear(slot));
	}
	releaseAll(): Promise<void> {
		return this._inTurn(async () => {
			for (const slot of this.bindings.keys()) await this._clear(slot);
			await this.shortcuts.unregisterAll();
		});
	}

	/** Lets the keys through to the window that records a new hotkey. */
	suspend(): Promise<void> {
		return this._inTurn(async () => {
			for (const [slot, binding] of this.bindings) {
				const { holder } = binding;
				if (!holder || holder.by === "listener") continue;
				if (holder.by === "desktop" && !holder.backend.yieldsToCapture) continue;
				await this._letGo(slot, holder);
				binding.holder = null;
				if (slot === "cancel") binding.hotkey = null; // the next dictation binds it again
			}
		});
	}
	/** The newly recorded key is tried first; where it is refused, dictation keeps the one it had. */
	resume(newDictationHotkey: HotkeyString | null): Promise<void> {
		return this._inTurn(async () => {
			for (const [slot, { hotkey, callback }] of this.bindings) {
				if (!callback) continue;
				const isRecorded = slot === "dictation" && newDictationHotkey !== null;
				if (isRecorded && (await this._restore(slot, newDictationHotkey, callback))) continue;
				if (hotkey) await this._restore(slot, hotkey, callback);
			}
		});
	}
	private async _restore(slot: HotkeySlot, hotkey: HotkeyString, callback: () => void): Promise<boolean> {
		const binding = this._bindingOf(slot);
		if (binding.holder && binding.hotkey === hotkey) return true;
		const result = await this._bind(slot, hotkey, callback);
		if (!result.success) this.log.warn("Hotkey not restored", { slot, hotkey, ...result }, "hotkey");
		return result.success;
	}

	private async _bind(
		slot: HotkeySlot,
		hotkey: HotkeyString,
		callback: () => void,
	): Promise<HotkeyRegistrationResult> {
		const binding = this._bindingOf(slot);
		const former = binding.holder;
		const holder = this._findSlotConflict(slot, hotkey) ?? (await this._hold(slot, hotkey, former));
		if ("success" in holder) {
			this.log.warn("Failed to register hotkey", { slot, hotkey, ...holder }, "hotkey");
			binding.refusal = holder.error ?? null;
			return holder;
		}
		if (former && former.by !== holder.by) await this._letGo(slot, former);
		Object.assign(binding, { hotkey, callback, holder, refusal: null });
		return { success: true, hotkey };
	}

	/**
	 * Compared as written: the desktop knows better which two texts are the same key.
	 * It can't tell for keys that were let go, as all are while a hotkey is recorded.
	 */
	private _findSlotConflict(slot: HotkeySlot, hotkey: HotkeyString): Refusal | null {
		const accelerator = isListenerHotkey(hotkey, this.platform) ? null : normalizeToAccelerator(hotkey);
		const meaningOf = (text: HotkeyString) => normalizeHotkey(text, this.platform as Platform);
		for (const [other, { hotkey: taken, holder }] of this.bindings) {
			if (other === slot || taken === null) continue;
			const isSameKey = holder
				? holder.by === "shortcuts" && holder.accelerator === accelerator
				: meaningOf(taken) === meaningOf(hotkey);
			if (taken === hotkey || isSameKey) {
				const refusal = refused("slot_conflict", t("hotkey.errors.slotConflict", { slot: other }));
				return { ...refusal, conflictSlot: other };
			}
		}
		return null;
	}

	private async _hold(
		slot: HotkeySlot,
		hotkey: HotkeyString,
		former: Holder | null,
	): Promise<Holder | Refusal> {
		const isMac = this.platform === "darwin";
		if (isMouseButtonHotkey(hotkey) && !isMac)
			return { success: false, error: t("hotkey.errors.mouseButtonOnlyMac") };
		if (isGlobeLikeHotkey(hotkey) && !isMac)
			return { success: false, error: t("hotkey.errors.globeOnlyMac") };
		if (isListenerHotkey(hotkey, this.platform)) {
			if (hasListener(slot, this.platform)) return { by: "listener" };
			return refused("registration_failed", t("hotkey.errors.registrationFailed", { hotkey }));
		}
		const press = () => this.press(slot);
		const { backend } = this;
		if (!backend?.serves(slot)) return this._holdShortcut(hotkey, press, former);
		const answer = await backend.registerKeybinding(hotkey, slot, press);
		return answer === true ? { by: "desktop", backend } : explain(answer, hotkey);
	}

	private async _holdShortcut(
		hotkey: HotkeyString,
		press: () => void,
		former: Holder | null,
	): Promise<Holder | Refusal> {
		const accelerator = normalizeToAccelerator(hotkey);
		const formerKey = former?.by === "shortcuts" ? former.accelerator : null;
		if (formerKey === accelerator && this.shortcuts.isRegistered(accelerator))
			return { by: "shortcuts", accelerator };
		// The new text may name the key that the slot holds already, so that one goes first.
		if (formerKey) await this._unregister(formerKey);
		if (await this._register(accelerator, press)) return { by: "shortcuts", accelerator };
		const refusal = this.getFailureReason(accelerator);
		if (formerKey && !(await this._register(formerKey, press)))
			this.log.warn("The former hotkey is lost as well", formerKey, "hotkey");
		return refusal;
	}

	private getFailureReason(hotkey: string): Refusal {
		const suggestions = getSuggestions(hotkey, this.platform);
		const isReserved = this.platform === "linux" && /Super|Meta/.test(hotkey);
		const refusal = this.shortcuts.isRegistered(hotkey)
			? refused("already_registered", t("hotkey.errors.alreadyRegistered", { hotkey }))
			: isReserved
				? refused("os_reserved", t("hotkey.errors.osReserved", { hotkey }))
				: refused("registration_failed", t("hotkey.errors.registrationFailed", { hotkey }));
		const proposal = t("hotkey.errors.trySuggestions", { suggestions: suggestions.join(", ") });
		return { ...refusal, error: `${refusal.error} ${proposal}`, suggestions };
	}

	/** A text that the desktop can't read as a key is refused like one that is taken. */
	private async _register(accelerator: string, press: () => void): Promise<boolean> {
		try {
			return await this.shortcuts.register(accelerator, press);
		} catch (error) {
			this.log.warn("Not a key for this desktop", { accelerator, error: errorMessage(error) }, "hotkey");
			return false;
		}
	}
	private async _unregister(accelerator: string): Promise<void> {
		try {
			await this.shortcuts.unregister(accelerator);
		} catch (error) {
			this.log.warn("Shortcut not released", { accelerator, error: errorMessage(error) }, "hotkey");
		}
	}

	private async _letGo(slot: HotkeySlot, holder: Holder): Promise<void> {
		if (holder.by === "shortcuts") await this._unregister(holder.accelerator);
		if (holder.by === "desktop" && !(await holder.backend.unregisterKeybinding(slot)))
			this.log.warn("The desktop kept a hotkey", { slot }, "hotkey");
	}
	private async _clear(slot: HotkeySlot): Promise<void> {
		const binding = this._bindingOf(slot);
		if (binding.holder) await this._letGo(slot, binding.holder);
		binding.hotkey = null;
		binding.holder = null;
		binding.refusal = null;
	}
	private _bindingOf(slot: HotkeySlot): HotkeySlotBinding {
		const found = this.bindings.get(slot);
		if (found) return found;
		const added: HotkeySlotBinding = { hotkey: null, callback: null, holder: null, refusal: null };
		this.bindings.set(slot, added);
		return added;
	}
	private _inTurn<T>(work: () => Promise<T>): Promise<T> {
		const done = this.turn.then(work);
		this.turn = done.catch(() => {}); // the caller hears of it
		return done;
	}
}

function explain(answer: Exclude<BindAnswer, true>, hotkey: HotkeyString): Refusal {
	if (answer === "conflict")
		return refused("already_registered", t("hotkey.errors.alreadyRegistered", { hotkey }));
	if (answer === "modifier-only") return refused("os_reserved", t("hotkey.errors.osReserved", { hotkey }));
	return refused("registration_failed", t("hotkey.errors.registrationFailed", { hotkey }));
}
