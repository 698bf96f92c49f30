/*
 * Builds the setters that have effects outside the store. They write to `localStorage`, patch the
 * store through `set` and, where others depend on the value, tell the main process over `bridge`
 * or other parts of the window through `neighbours`. The three short dictation setters all end in
 * `changeDictationTarget`, so note, pin and destination are decided in one place.
 */
import { CORVALEN_CLOUD_ROUTE_ENABLED } from "#config/productFeatures.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import type { HotkeyString } from "#types/hotkeys.ts";
import { nextTarget } from "#utils/dictation/dictationTargetPolicy.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { normalizeOwnKeyModes } from "./migrations.ts";
import { neighbours } from "./neighbours.ts";
import {
	calendarValues,
	type OwnActions,
	type SettingKey,
	type SettingsState,
	type SettingsValues,
} from "./settingsState.ts";

type Set = (patch: Partial<SettingsValues>) => void;
type Get = () => SettingsState;

/** Where signing in and out changes what an unset choice means. */
const CLOUD_MODES = ["cleanupCloudMode", "textAgentCloudMode", "cloudTranscriptionMode"] as const;

/** The settings whose change does more than store a value. */
export function createOwnActions(set: Set, get: Get): OwnActions {
	// Writes storage and store together, so that the two don't drift apart. Storage holds text:
	// `false` is kept as "false".
	const keep = <K extends SettingKey>(key: K, value: SettingsValues[K] & (string | boolean)) => {
		localStorage.setItem(key, String(value));
		set({ [key]: value });
	};

	return {
		setCustomPrompt: (kind, prompt) => {
			localStorage.setItem(`customPrompt.${kind}`, prompt);
			// The other kinds are copied along, since the patch replaces the whole object.
			set({ customPrompts: { ...get().customPrompts, [kind]: prompt } });
		},
		setGcalAccounts: (accounts) => {
			localStorage.setItem("gcalAccounts", JSON.stringify(accounts));
			set(calendarValues(accounts));
		},
		setCloudBackupEnabled: (isOn) => {
			keep("cloudBackupEnabled", isOn);
			if (isOn) neighbours.accountBackup?.startAutoSync();
			else neighbours.accountBackup?.stopAutoSync();
		},
		setDataRetentionEnabled: (isOn) => {
			get().setTogether({ dataRetentionEnabled: isOn });
			const message = isOn
				? "Data retention enabled — transcriptions and audio will be saved"
				: "Data retention disabled — transcriptions and audio will not be saved";
			logger.info(message, undefined, "settings");
		},

		changeDictationTarget: (change) => {
			const { dictationNotes } = neighbours;
			const { dictationTargetNoteId: previous, dictationTargetPinned: wasPinned } = get();
			// The decision itself is made in `nextTarget`; the open note is `null` when there is
			// none or no notes are at hand.
			const next = nextTarget(get(), change, dictationNotes?.openNoteId() ?? null);
			const { dictationTargetNoteId: noteId, dictationTargetPinned: pinned } = next;
			// The destination is stored and told even if the target stays the same.
			if (change.kind === "redirected") {
				keep("dictationDestination", change.to);
				bridge.notifyDictationDestinationChanged(change.to);
			}
			const isChosen = change.kind === "chosen" || change.kind === "made";
			// Opening the note that is already the target writes nothing and tells nobody.
			if (noteId !== previous || pinned !== wasPinned) {
				keep("dictationTargetPinned", pinned);
				if (noteId === null) localStorage.removeItem("dictationTargetNoteId");
				else localStorage.setItem("dictationTargetNoteId", String(noteId));
				set({ dictationTargetNoteId: noteId });
				const source = isChosen ? "explicit" : change.kind === "unpinned" ? "pin" : "remote";
				bridge.notifyDictationTargetChanged(noteId, { pinned, source });
			}
			// Outside the condition above: choosing the current target once more still makes the
			// notes follow it.
			if (isChosen) dictationNotes?.followTarget(noteId, previous);
		},
		setDictationTargetPinned: (isPinned) =>
			get().changeDictationTarget({ kind: isPinned ? "pinned" : "unpinned" }),
		setDictationTargetNoteId: (noteId) => get().changeDictationTarget({ kind: "chosen", noteId }),
		setDictationDestination: (to) => get().changeDictationTarget({ kind: "redirected", to }),

		setIsSignedIn: (isSignedIn) => {
			keep("isSignedIn", isSignedIn);
			const changed: Partial<SettingsValues> = {};
			for (const key of CLOUD_MODES) {
				const stored = localStorage.getItem(key);
				// Signing in leaves a stored choice alone, and everything if there is no cloud
				// route. Signing out touches only what stands on "orvasi". So an unset mode
				// becomes "orvasi" on the way in and "byok" on the way out, while a stored "byok"
				// survives both.
				const isLeftAlone = isSignedIn ? stored || !CORVALEN_CLOUD_ROUTE_ENABLED : stored !== "orvasi";
				if (isLeftAlone) continue;
				changed[key] = isSignedIn ? "orvasi" : "byok";
				localStorage.setItem(key, changed[key]);
			}
			if (isSignedIn) {
				// Has to come after the loop, as it works on the modes just stored. It knows only
				// storage, so two of them are read back for the store to match.
				normalizeOwnKeyModes(localStorage);
				for (const key of ["cloudTranscriptionMode", "textAgentCloudMode"] as const) {
					const stored = localStorage.getItem(key);
					if (stored) changed[key] = stored;
				}
			}
			if (Object.keys(changed).length > 0) set(changed);
		},

		setChatAgentKey: (hotkey) => {
			// Without a bridge that can register the hotkey there is no answer to wait for, so it
			// is kept at once.
			if (!bridge.updateAgentHotkey) {
				keep("chatAgentKey", hotkey);
				void bridge.saveAgentKey(hotkey).catch(logRefusal(hotkey));
				return;
			}
			// Read before asking, as the value to keep if the registration is refused.
			const previous = get().chatAgentKey;
			// The new key is kept only when the registration succeeded. If the call itself fails,
			// nothing is written and the failure is logged.
			bridge.updateAgentHotkey(hotkey).then(({ success, message }) => {
				const held = success ? hotkey : previous;
				keep("chatAgentKey", held);
				if (!success) logger.warn("Failed to update chat agent hotkey", { hotkey, message }, "settings");
			}, logRefusal(hotkey));
		},
	};
}

/**
 * Takes the hotkey first and the error later, so it can be handed over as a rejection handler.
 */
const logRefusal = (hotkey: HotkeyString) => (error: unknown) =>
	logger.warn("Failed to update chat agent hotkey", { hotkey, error: errorMessage(error) }, "settings");
