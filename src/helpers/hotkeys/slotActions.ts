import { ACTION_SLOTS, type ActionSlot, HOTKEYS } from "#config/hotkeys.ts";
import type { EnvironmentManager } from "#helpers/app/configuration/environmentManager.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { resolveDefaultedHotkey } from "#utils/hotkeys/hotkeyDefaults.ts";
import type { HotkeyManager, HotkeyStore } from "./hotkeyManager.ts";

export type SlotActions = Record<ActionSlot, () => void>;

/** A second press sooner than this belongs to the first: who ends a recording with both would begin the next one. */
const DOUBLE_PRESS_MS = 500;

/** What the keys beside dictation do. Not while a hotkey is recorded, nor what an update is required for. */
export function createSlotActions(
	hotkeys: Pick<HotkeyManager, "isInListeningMode">,
	isLocked: (slot: ActionSlot) => boolean,
	actions: SlotActions,
): SlotActions {
	const guarded = (slot: ActionSlot) => {
		let pressedAt = Number.NEGATIVE_INFINITY;
		return () => {
			if (hotkeys.isInListeningMode() || isLocked(slot)) return;
			const now = performance.now();
			if (now - pressedAt < DOUBLE_PRESS_MS) return;
			pressedAt = now;
			debugLogger.info("Hotkey triggered", { slot }, "hotkey");
			actions[slot]();
		};
	};
	return Object.fromEntries(ACTION_SLOTS.map((slot) => [slot, guarded(slot)])) as SlotActions;
}

type Member = (typeof HOTKEYS)[ActionSlot]["kept"]["member"];
export type KeptHotkeys = Pick<EnvironmentManager, `get${Member}` | `save${Member}`>;
export const storeOf = (environment: KeptHotkeys, slot: ActionSlot): HotkeyStore => {
	const { member } = HOTKEYS[slot].kept;
	return {
		read: () => environment[`get${member}` as const](),
		write: (hotkey) => environment[`save${member}` as const](hotkey),
	};
};

/** At start-up. A key that can't be had is only logged: nobody asked for it just now. */
export async function registerStoredHotkeys(
	hotkeys: Pick<HotkeyManager, "registerSlot">,
	environment: KeptHotkeys,
	actions: SlotActions,
): Promise<void> {
	for (const slot of ACTION_SLOTS) {
		const { isBuilt, standard } = HOTKEYS[slot];
		const hotkey = isBuilt && resolveDefaultedHotkey(storeOf(environment, slot).read(), standard);
		if (!hotkey) continue;
		const result = await hotkeys.registerSlot(slot, hotkey, actions[slot]);
		debugLogger.info("Hotkey startup registration", { slot, ...result }, "hotkey");
	}
}
