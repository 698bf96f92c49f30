import { CHAT_POPOUT_ENABLED, MEETINGS_ENABLED } from "#config/productFeatures.ts";
import type { EnvironmentManager } from "#helpers/app/configuration/environmentManager.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { HotkeySlot, HotkeyString } from "#types/hotkeys.ts";
import { resolveChatHotkey, resolveRecordHotkey } from "#utils/hotkeys/hotkeyDefaults.ts";
import type { HotkeyManager } from "./hotkeyManager.ts";

type ActionSlot = Extract<HotkeySlot, "agent" | "meeting" | "record">;
export type SlotActions = Record<ActionSlot, () => void>;

/** What the keys beside dictation do. Not while a hotkey is recorded, nor what an update is required for. */
export function createSlotActions(
	hotkeys: Pick<HotkeyManager, "isInListeningMode">,
	isLocked: (slot: ActionSlot) => boolean,
	actions: SlotActions,
): SlotActions {
	const guarded = (slot: ActionSlot) => () => {
		if (hotkeys.isInListeningMode() || isLocked(slot)) return;
		debugLogger.info("Hotkey triggered", { slot }, "hotkey");
		actions[slot]();
	};
	return { agent: guarded("agent"), meeting: guarded("meeting"), record: guarded("record") };
}

/** At start-up. A key that can't be had is only logged: nobody asked for it just now. */
export async function registerStoredHotkeys(
	hotkeys: Pick<HotkeyManager, "registerSlot">,
	stored: Pick<EnvironmentManager, "getAgentKey" | "getMeetingKey" | "getRecordKey">,
	actions: SlotActions,
): Promise<void> {
	const wanted: [ActionSlot, HotkeyString][] = [
		["agent", CHAT_POPOUT_ENABLED ? resolveChatHotkey(stored.getAgentKey()) : ""],
		["meeting", MEETINGS_ENABLED ? stored.getMeetingKey() : ""],
		["record", resolveRecordHotkey(stored.getRecordKey())],
	];
	for (const [slot, hotkey] of wanted) {
		if (!hotkey) continue;
		const result = await hotkeys.registerSlot(slot, hotkey, actions[slot]);
		debugLogger.info("Hotkey startup registration", { slot, ...result }, "hotkey");
	}
}
