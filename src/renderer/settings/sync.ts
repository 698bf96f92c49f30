import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { isChosenTogether } from "#utils/account/mergeSettings.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { guarded, tellMain } from "./mainPushes.ts";
import { neighbours } from "./neighbours.ts";
import { readSecrets, SECRET_KEYS, SECRETS_SAVED_AT } from "./secretHandOff.ts";
import {
	calendarValues,
	PROMPT_KINDS,
	type PromptKind,
	type SettingsValues,
	STORED_KEYS,
	type StoredKey,
	storedRow,
} from "./settingsState.ts";
import { useSettingsStore } from "./settingsStore.ts";
import { SETTINGS } from "./settingsTable.ts";

/** What follows the user's account. */
export const SETTINGS_KEYS_TO_SYNC: readonly StoredKey[] = STORED_KEYS.filter((key) => storedRow(key).backup);

const { getState, setState } = useSettingsStore;
const isToldAtStart = (key: StoredKey): boolean => storedRow(key).isToldAtStart === true;
const isStoredKey = (key: string): key is StoredKey => (STORED_KEYS as readonly string[]).includes(key);

const readAgain = (key: StoredKey, stored: string): unknown => {
	const row = storedRow(key);
	return (row.readAgain ?? row.read)(stored);
};
const isSame = (a: unknown, b: unknown): boolean =>
	Array.isArray(a) && Array.isArray(b)
		? a.length === b.length && a.every((entry, index) => Object.is(entry, b[index]))
		: Object.is(a, b);

/** Takes values over that are in the storage already. */
function adopt(values: Partial<SettingsValues>): void {
	setState({ ...values, ...(values.gcalAccounts && calendarValues(values.gcalAccounts)) });
	for (const [key, value] of Object.entries(values)) storedRow(key as StoredKey).apply?.(value);
}

/**
 * Reads settings again from the shared storage. After a restore from the account the main process is told as well:
 * at the next start its own copy of some of them would win over what was restored.
 */
export function hydrateFromLocalStorage(
	keys: readonly StoredKey[] = SETTINGS_KEYS_TO_SYNC,
	{ isRestore = false } = {},
): void {
	const changed: Partial<Record<StoredKey, unknown>> = {};
	for (const key of keys) {
		if (key === "dictationKey") continue; // shown is the key in force, perhaps not the chosen one
		const stored = isStoredKey(key) ? localStorage.getItem(key) : null;
		if (stored === null) continue;
		const value = readAgain(key, stored);
		if (!isSame(value, getState()[key])) changed[key] = value;
	}
	if (isRestore && keys.includes("dictationKey"))
		void guarded("Failed to take over the dictation key", takeDictationKeyOver);
	const changedKeys = Object.keys(changed) as StoredKey[];
	if (changedKeys.length === 0) return;
	adopt(changed as Partial<SettingsValues>);
	if (isRestore) void tellMain(changedKeys, getState());
}

/** It works from now on. Where this computer can't have it, the one before goes on. */
async function takeDictationKeyOver(): Promise<void> {
	const dictationKey = localStorage.getItem("dictationKey");
	if (!dictationKey || dictationKey === getState().dictationKey) return;
	const { success, message } = await bridge.updateHotkey(dictationKey);
	if (!success) throw new Error(message);
	adopt({ dictationKey });
	await tellMain(["dictationKey"], getState());
}

const ARRIVAL_MS = 50;
const arriving = new Set<StoredKey>();
let arrival: ReturnType<typeof setTimeout> | undefined;
/**
 * Rows of the storage come one by one, and half of a choice names somebody whom nobody has chosen. The main process hears
 * of the whole from each window: else one that still knew the former choice could have the last word.
 */
function adoptTogether(key: StoredKey): void {
	arriving.add(key);
	clearTimeout(arrival);
	arrival = setTimeout(() => {
		const keys = [...arriving];
		arriving.clear();
		hydrateFromLocalStorage(keys);
		void tellMain(keys.filter(isToldAtStart), getState());
	}, ARRIVAL_MS);
}

/** Another window wrote to the shared storage. Removals are not followed. */
export function applyStorageChange({ key, newValue, storageArea }: StorageEvent): void {
	if (key === null || newValue === null || storageArea !== localStorage) return;
	if (key === "dictationKey") return; // the main process says which one is in force
	if (key === SECRETS_SAVED_AT) void reloadSecureApiKeys();
	const kind = key.startsWith("customPrompt.") ? key.slice("customPrompt.".length) : "";
	if (PROMPT_KINDS.includes(kind as PromptKind)) {
		setState({ customPrompts: { ...getState().customPrompts, [kind]: newValue } });
	} else if (isStoredKey(key)) {
		if (isChosenTogether(key) || isToldAtStart(key)) return adoptTogether(key);
		// This window may have written since: what the storage holds counts, not what it once held.
		adopt({ [key]: readAgain(key, localStorage.getItem(key) ?? newValue) });
	}
}

/** The main process relays a change of another window or of the tray. Nothing of it is told back. */
export function applySettingUpdate({
	key,
	value,
	source,
}: {
	key: string;
	value: unknown;
	source?: string;
}): void {
	if (!isStoredKey(key)) return; // a secret must never get into the shared storage
	const previous = getState().dictationTargetNoteId;
	const given = value ?? "";
	const stored = typeof given === "string" ? given : JSON.stringify(given);
	const next = readAgain(key, stored);
	if (next === null) localStorage.removeItem(key);
	else localStorage.setItem(key, storedRow(key).write(next));
	adopt({ [key]: next });
	if (key !== "dictationTargetNoteId") return;
	const { dictationTargetNoteId, dictationTargetPinned, setDictationTargetPinned } = getState();
	if (source === "explicit") neighbours.dictationNotes?.followTarget(dictationTargetNoteId, previous);
	// The window in which the pin was taken away doesn't know the open note.
	if (source === "pin" && !dictationTargetPinned) setDictationTargetPinned(false);
}

/** Fetches the secrets again: they are the one thing that other windows can't share through the storage. */
export async function reloadSecureApiKeys(): Promise<void> {
	try {
		const secrets = await readSecrets();
		const changed = SECRET_KEYS.filter((key) => secrets[key] !== getState()[key]);
		setState(secrets);
		for (const key of changed) neighbours.reasoning?.clearApiKeyCache(SETTINGS[key].id);
	} catch (error) {
		const details = { error: errorMessage(error) };
		logger.warn("Failed to reload secrets from main process", details, "settings");
	}
}

/** Keeps a value that the main process holds, without telling it back. */
export const keep = <K extends StoredKey>(key: K, value: SettingsValues[K]): void => {
	localStorage.setItem(key, storedRow(key).write(value));
	adopt({ [key]: value });
};
