import { KEYED_PROVIDERS, keySettingOf } from "#config/providers.ts";
import type { GoogleCalendarAccount } from "#types/calendarAccounts.ts";
import type { HotkeyString } from "#types/hotkeys.ts";
import type { DictationDestination } from "#types/settings.ts";
import type { TargetSource } from "./neighbours.ts";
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

/** Fields that callers change together, each through its own setter and in this order. */
export const TRANSCRIPTION_FIELDS = [
	"useLocalWhisper",
	"uiLanguage",
	"whisperModel",
	"localTranscriptionProvider",
	"parakeetModel",
	"allowOpenAIFallback",
	"allowLocalFallback",
	"fallbackWhisperModel",
	"preferredLanguage",
	"cloudTranscriptionProvider",
	"cloudTranscriptionModel",
	"cloudTranscriptionBaseUrl",
	"cloudTranscriptionMode",
	"customDictionary",
	"assemblyAiStreaming",
	"showTranscriptionPreview",
] as const;
export const CLEANUP_FIELDS = [
	"useCleanupModel",
	"useDictationAgent",
	"cleanupModel",
	"cleanupProvider",
	"cleanupCloudBaseUrl",
	"cleanupCloudMode",
] as const;
export const API_KEY_FIELDS = [
	...KEYED_PROVIDERS.map(keySettingOf),
	"customTranscriptionApiKey",
	"cleanupCustomApiKey",
] as const;
export const CHAT_AGENT_FIELDS = [
	"chatAgentModel",
	"chatAgentProvider",
	"chatAgentKey",
	"chatAgentCloudMode",
] as const;
type Some<K extends readonly SettingKey[]> = Partial<Pick<SettingsValues, K[number]>>;

/** Actions that do more than keep a value. */
export interface OwnActions {
	setCustomPrompt(kind: PromptKind, prompt: string): void;
	setGcalAccounts(accounts: GoogleCalendarAccount[]): void;
	setDictationTargetPinned(isPinned: boolean, options?: { silent?: boolean }): void;
	setDictationTargetNoteId(noteId: number | null, options?: { source?: TargetSource }): void;
	setDictationDestination(destination: DictationDestination): void;
	setIsSignedIn(isSignedIn: boolean): void;
	setChatAgentKey(hotkey: HotkeyString): void;
	setCloudBackupEnabled(isOn: boolean): void;
	setDataRetentionEnabled(isOn: boolean): void;
	updateTranscriptionSettings(settings: Some<typeof TRANSCRIPTION_FIELDS>): void;
	updateCleanupSettings(settings: Some<typeof CLEANUP_FIELDS>): void;
	updateApiKeys(keys: Some<typeof API_KEY_FIELDS>): void;
	updateChatAgentSettings(settings: Some<typeof CHAT_AGENT_FIELDS>): void;
}
type Setters = { [K in SettingKey as `set${Capitalize<K>}`]: (value: SettingsValues[K]) => void };
export type SettingsActions = Omit<Setters, keyof OwnActions> & OwnActions;
export type SettingsState = SettingsValues & SettingsActions;

export const setterName = <K extends string>(key: K) =>
	`set${key.charAt(0).toUpperCase()}${key.slice(1)}` as `set${Capitalize<K>}`;
