import { create } from "zustand";
import { createOwnActions } from "./actions.ts";
import { tellMain } from "./mainPushes.ts";
import { migrateSettings } from "./migrations.ts";
import { notifyApiKeyChanged, scheduleEnvSave, scheduleSecretSave } from "./secretHandOff.ts";
import {
	calendarValues,
	PROMPT_KINDS,
	type SettingKey,
	type SettingsState,
	type SettingsValues,
	STORED_KEYS,
	type StoredKey,
	setterName,
	storedRow,
} from "./settingsState.ts";
import { SETTINGS } from "./settingsTable.ts";

/** All values as the shared storage holds them; secrets come from the main process later. */
function readAll(): SettingsValues {
	const values: Record<string, unknown> = {};
	for (const key of Object.keys(SETTINGS) as SettingKey[]) values[key] = SETTINGS[key].initial;
	for (const key of STORED_KEYS) {
		const stored = localStorage.getItem(key);
		if (stored !== null) values[key] = storedRow(key).read(stored);
	}
	const settings = values as SettingsValues;
	const prompts = PROMPT_KINDS.map((kind) => [kind, localStorage.getItem(`customPrompt.${kind}`) ?? ""]);
	return {
		...settings,
		...calendarValues(settings.gcalAccounts),
		customPrompts: Object.fromEntries(prompts),
	};
}

migrateSettings(localStorage);

/** This window's copy of the settings. Other windows follow through the storage that all of them share. */
export const useSettingsStore = create<SettingsState>()((set, get) => {
	/** The order is fixed: whoever hears of the new state finds it in the storage as well. */
	const setTogether: SettingsState["setTogether"] = (given) => {
		const accepted = Object.entries(given).map(([key, value]) => [
			key,
			storedRow(key as StoredKey).accept(value),
		]);
		const changed = accepted.filter(([key, value]) => {
			const isSame = storedRow(key as StoredKey).onlyIfChanged && value === get()[key as StoredKey];
			return value !== undefined && !isSame;
		}) as [StoredKey, unknown][];
		if (changed.length === 0) return;
		for (const [key, value] of changed) localStorage.setItem(key, storedRow(key).write(value));
		set(Object.fromEntries(changed));
		for (const [key, value] of changed) storedRow(key).apply?.(value);
		void tellMain(
			changed.map(([key]) => key),
			get(),
		);
	};
	const setters = Object.entries(SETTINGS).map(([key, row]) => {
		if (row.kind === "stored") return [setterName(key), (value: unknown) => setTogether({ [key]: value })];
		const setSecret = (value: string) => {
			set({ [key]: value });
			scheduleSecretSave(key as Parameters<typeof scheduleSecretSave>[0], value);
			if (row.provider) notifyApiKeyChanged(row.provider);
			else scheduleEnvSave();
		};
		return [setterName(key), setSecret];
	});
	return { ...readAll(), setTogether, ...Object.fromEntries(setters), ...createOwnActions(set, get) };
});

/** The current state, for code outside screens. */
export const getSettings = (): SettingsState => useSettingsStore.getState();
