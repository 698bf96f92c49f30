import type { HotkeySlot, HotkeyString } from "#types/hotkeys.ts";
import { CHAT_POPOUT_ENABLED, MEETINGS_ENABLED } from "./productFeatures.ts";

export interface HotkeyRow {
	/** Where the windows keep it. */
	setting: string;
	/** What that setting says until the main process has told which key it holds; else the standard key. */
	initial?: HotkeyString;
	/** Follows the user's account to other machines. */
	backup?: true;
	/** Where the main process keeps it: `EnvironmentManager` gets two methods, `get` and `save` before this name. */
	kept?: { member: string; variable: string; former?: string };
	/** Held while nobody has chosen one. */
	standard: HotkeyString;
	/** Its texts stand under this name in `settingsPage.general`. */
	text: string;
	/** Nobody can choose it. */
	isHidden?: true;
	/** Of those that open or start something: whether this build has it. */
	isBuilt?: boolean;
}

const DEFAULT_CHAT_HOTKEY = "CommandOrControl+Shift+Space";
const DEFAULT_RECORD_HOTKEY = "CommandOrControl+Shift+R";
const DEFAULT_CANCEL_HOTKEY = "Shift+Escape";

/** The global hotkeys. Configuration, settings, conflicts and the start all follow from these rows. */
export const HOTKEYS = {
	dictation: {
		setting: "dictationKey",
		kept: { member: "DictationKey", variable: "DICTATION_KEY" },
		standard: "", // depends on the desktop, which `HotkeyManager` knows
		text: "hotkey",
	},
	agent: {
		setting: "chatAgentKey",
		initial: "",
		kept: { member: "AgentKey", variable: "CHAT_AGENT_KEY", former: "AGENT_KEY" },
		standard: DEFAULT_CHAT_HOTKEY,
		text: "chatHotkey",
		isBuilt: CHAT_POPOUT_ENABLED,
	},
	meeting: {
		setting: "meetingKey",
		backup: true,
		kept: { member: "MeetingKey", variable: "MEETING_KEY" },
		standard: "",
		text: "meetingHotkey",
		isHidden: true,
		isBuilt: MEETINGS_ENABLED,
	},
	record: {
		setting: "recordKey",
		kept: { member: "RecordKey", variable: "RECORD_KEY" },
		standard: DEFAULT_RECORD_HOTKEY,
		text: "recordHotkey",
		isBuilt: true,
	},
	/** Held only while something is being dictated. */
	cancel: { setting: "cancelKey", standard: DEFAULT_CANCEL_HOTKEY, text: "cancelHotkey" },
} as const satisfies Record<HotkeySlot, HotkeyRow>;

type Rows = typeof HOTKEYS;
export const HOTKEY_SLOTS = Object.keys(HOTKEYS) as HotkeySlot[];

export type OfferedSlot = { [S in HotkeySlot]: Rows[S] extends { isHidden: true } ? never : S }[HotkeySlot];
/** The main process holds them from its start on. */
export type KeptSlot = Exclude<HotkeySlot, "cancel">;
export const KEPT_SLOTS = HOTKEY_SLOTS.filter((slot): slot is KeptSlot => slot !== "cancel");
/** Each does something of its own, and people may go without it. */
export type ActionSlot = Exclude<KeptSlot, "dictation">;
export const isAction = (slot: HotkeySlot): slot is ActionSlot => slot !== "dictation" && slot !== "cancel";
export const ACTION_SLOTS = HOTKEY_SLOTS.filter(isAction);
