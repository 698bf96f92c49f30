import type { GoogleCalendarAccount } from "#types/calendarAccounts.ts";
import type { HotkeyString } from "#types/hotkeys.ts";
import type { DictationDestination } from "#types/settings.ts";
import type { TargetChange } from "#utils/dictation/dictationTargetPolicy.ts";
import type { SecretKey } from "./secretHandOff.ts";
import type { Stored } from "./settingKinds.ts";
import { SETTINGS } from "./settingsTable.ts";

type Table = typeof SETTINGS;
export type SettingKey = keyof Table;
export type StoredKey = Exclude<SettingKey, SecretKey>;
export const STORED_KEYS = (Object.keys(SETTINGS) as SettingKey[]).filter(
	(key): key is StoredKey => SETTINGS[key].kind === "stored",
);
/** The settings whose rows have this shape. */
export type KeyOf<Row> = { [K in SettingKey]: Table[K] extends Row ? K : never }[SettingKey];
/** A row without the type of its value, for code that treats all rows alike. */
export const storedRow = (key: StoredKey): Stored<unknown> => SETTINGS[key];

export const PROMPT_KINDS = ["cleanup", "dictationAgent", "chatAgent"] as const;
export type PromptKind = (typeof PROMPT_KINDS)[number];

export type SettingsValues = { [K in SettingKey]: Table[K]["initial"] } & {
	/** Empty: the built-in prompt. */
	customPrompts: Record<PromptKind, string>;
	/** Both follow from `gcalAccounts`. */
	gcalConnected: boolean;
	gcalEmail: string;
};

/** What a list of accounts means for the values that follow from it. */
export const calendarValues = (gcalAccounts: GoogleCalendarAccount[]) => ({
	gcalAccounts,
	gcalConnected: gcalAccounts.length > 0,
	gcalEmail: gcalAccounts[0]?.email ?? "",
});

/** Actions that do more than keep a value. */
export interface OwnActions {
	setCustomPrompt(kind: PromptKind, prompt: string): void;
	setGcalAccounts(accounts: GoogleCalendarAccount[]): void;
	/** Whatever moves the place of dictated words comes through here. */
	changeDictationTarget(change: TargetChange): void;
	setDictationTargetPinned(isPinned: boolean): void;
	/** Somebody has chosen it from a list. */
	setDictationTargetNoteId(noteId: number | null): void;
	setDictationDestination(destination: DictationDestination): void;
	setIsSignedIn(isSignedIn: boolean): void;
	setChatAgentKey(hotkey: HotkeyString): void;
	setCloudBackupEnabled(isOn: boolean): void;
	setDataRetentionEnabled(isOn: boolean): void;
}
type StoredValues = Partial<Pick<SettingsValues, StoredKey>>;
type Setters = { [K in SettingKey as `set${Capitalize<K>}`]: (value: SettingsValues[K]) => void };
export type SettingsActions = Omit<Setters, keyof OwnActions> &
	OwnActions & {
		/** What belongs together, in one change: nobody sees half of it. */
		setTogether(values: StoredValues): void;
	};
export type SettingsState = SettingsValues & SettingsActions;

export const setterName = <K extends string>(key: K) =>
	`set${key.charAt(0).toUpperCase()}${key.slice(1)}` as `set${Capitalize<K>}`;
