/*
 * Lines up a window's settings with the main process when the window starts. Listeners are
 * attached first, then local storage is read again and a snapshot taken; secrets follow, then the
 * values where the main process wins, one after another. Only then is the main process told of
 * this window's settings, since telling it earlier could overwrite the copies that were to be
 * taken over. Following the calendar accounts and the backup begins after that, and readiness is
 * announced last. A failing step is logged and the rest goes on.
 */
import { ACTION_SLOTS, HOTKEYS } from "#config/hotkeys.ts";
import { normalizeUiLanguage } from "#locales/uiLanguages.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { i18n } from "#renderer/app/i18n.ts";
import { guarded, tellMainAtStart } from "./mainPushes.ts";
import { neighbours, settingsAreReady } from "./neighbours.ts";
import { nameServersOfKeys, readSecrets, takeOverStoredSecrets } from "./secretHandOff.ts";
import { type SettingsState, STORED_KEYS } from "./settingsState.ts";
import { useSettingsStore } from "./settingsStore.ts";
import {
	applySettingUpdate,
	applyStorageChange,
	hydrateFromLocalStorage,
	keep,
	SETTINGS_KEYS_TO_SYNC,
} from "./sync.ts";

const { getState, setState } = useSettingsStore;

type Step = [failure: string, take: () => Promise<unknown>];
/** Where the main process's copy wins. The comparisons are with the values of the moment before. */
const takeFromMain = (before: SettingsState): Step[] => [
	[
		"Failed to sync dictation key on startup",
		async () => {
			// A key already stored here wins, and the main process isn't even asked.
			const hotkey = before.dictationKey ? "" : await bridge.getDictationKey();
			if (hotkey) keep("dictationKey", hotkey);
		},
	],
	[
		"Failed to sync active dictation key on startup",
		async () => {
			// Only shown: the user's own choice stays stored and is tried again at the next start.
			const dictationKey = await bridge.getActiveDictationKey();
			if (dictationKey) setState({ dictationKey });
		},
	],
	// The meeting's key comes from the account.
	...ACTION_SLOTS.filter((slot) => slot !== "meeting").map((slot): Step => {
		const { setting, kept } = HOTKEYS[slot];
		const take = async () => {
			const hotkey = await bridge[`get${kept.member}` as const]();
			// An empty string passes the type check, so a key cleared in the main process is
			// cleared here too.
			if (typeof hotkey === "string" && hotkey !== before[setting]) keep(setting, hotkey);
		};
		return [`Failed to sync ${slot} hotkey on startup`, take];
	}),
	[
		"Failed to sync activation mode on startup",
		async () => {
			const mode = await bridge.getActivationMode();
			if (mode && mode !== before.activationMode) keep("activationMode", mode);
		},
	],
	[
		"Failed to sync UI language on startup",
		async () => {
			const own = normalizeUiLanguage(before.uiLanguage);
			try {
				const language = normalizeUiLanguage((await bridge.getUiLanguage()) || own);
				// Compared with the stored spelling, not the normalized one, so a value that only
				// normalizing changes is written back as well.
				if (language !== before.uiLanguage) keep("uiLanguage", language);
				await i18n.changeLanguage(language);
			} catch (error) {
				// The interface still gets the user's own language when the main process can't be
				// reached. The error is thrown on so that it is logged.
				await i18n.changeLanguage(own);
				throw error;
			}
		},
	],
	[
		"Failed to sync dictionary on startup",
		async () => {
			const theirs = await bridge.getDictionary();
			// Read after the wait, so that words changed here in the meantime are counted.
			const ours = getState().customDictionary;
			if (!theirs) return;
			if (theirs.length === 0 && ours.length > 0) await bridge.setDictionary(ours);
			// The store may be a copy that was put back. What another window takes out just now isn't news.
			const known = [...ours, ...before.customDictionary];
			// With a, b in the snapshot, only a in the store now and a, b, c in the main process,
			// just c is new and the store becomes a, c. Checking against the store alone would
			// bring back b, which was taken out meanwhile.
			const others = theirs.filter((word) => !known.includes(word));
			if (others.length > 0) getState().setCustomDictionary([...ours, ...others]);
		},
	],
];

function followCalendarAccounts(): void {
	void guarded("Failed to get Google Calendar connection status on startup", async () => {
		const status = await bridge.gcalGetConnectionStatus();
		if (Array.isArray(status?.accounts)) getState().setGcalAccounts(status.accounts);
	});
	bridge.onGcalConnectionChanged(({ accounts, needsReconnect, email }) => {
		if (!Array.isArray(accounts)) return;
		// Only the account named by the event is marked; the others pass through as they came.
		const marked = accounts.map((account) =>
			needsReconnect && email && account.email === email ? { ...account, needsReconnect: true } : account,
		);
		getState().setGcalAccounts(marked);
	});
}

function followForBackup(): void {
	useSettingsStore.subscribe((state, before) => {
		// Object.is compares by identity, so a list replaced by an equal copy counts as a change
		// and asks for a push.
		if (SETTINGS_KEYS_TO_SYNC.some((key) => !Object.is(state[key], before[key])))
			neighbours.accountBackup?.debouncedPush();
	});
}

let isInitialized = false;

/** Brings this window and the main process in line, once; a second call returns at once. */
export async function initializeSettings(): Promise<void> {
	if (isInitialized) return;
	// Set before the first wait, so a call made during the run returns too. Such a caller doesn't
	// wait for the first run to finish.
	isInitialized = true;
	window.addEventListener("storage", applyStorageChange);
	bridge.onDictationKeyActive((dictationKey) => setState({ dictationKey }));
	bridge.onSettingUpdated(applySettingUpdate);
	hydrateFromLocalStorage(STORED_KEYS); // another window may have written since the first read
	// Taken after the fresh read of storage and before any wait: the steps below need to know what
	// stood here before the main process answered.
	const before = getState();
	await guarded("Failed to hydrate secrets from main process", async () => {
		const secrets = await takeOverStoredSecrets(await readSecrets());
		setState(secrets);
		await nameServersOfKeys(secrets);
	});
	for (const [failure, step] of takeFromMain(before)) await guarded(failure, step);
	await tellMainAtStart(getState());
	followCalendarAccounts();
	followForBackup();
	if (getState().cloudBackupEnabled) neighbours.accountBackup?.startAutoSync();
	settingsAreReady();
}
