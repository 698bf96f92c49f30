import { CORVALEN_CLOUD_ROUTE_ENABLED } from "#config/productFeatures.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import type { HotkeyString } from "#types/hotkeys.ts";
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
	const keep = <K extends SettingKey>(key: K, value: SettingsValues[K] & (string | boolean)) => {
		localStorage.setItem(key, String(value));
		set({ [key]: value });
	};

	return {
		setCustomPrompt: (kind, prompt) => {
			localStorage.setItem(`customPrompt.${kind}`, prompt);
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
			keep("dataRetentionEnabled", isOn);
			const message = isOn
				? "Data retention enabled — transcriptions and audio will be saved"
				: "Data retention disabled — transcriptions and audio will not be saved";
			logger.info(message, undefined, "settings");
		},

		setDictationTargetPinned: (isPinned, { silent = false } = {}) => {
			if (isPinned === get().dictationTargetPinned) return;
			keep("dictationTargetPinned", isPinned);
			// Without a source the main process takes it as a change of the pin alone.
			if (!silent) bridge.notifyDictationTargetChanged(get().dictationTargetNoteId, { pinned: isPinned });
		},
		setDictationTargetNoteId: (noteId, { source = "explicit" } = {}) => {
			const previous = get().dictationTargetNoteId;
			const isExplicit = source === "explicit";
			if (noteId === previous) {
				if (isExplicit) get().setDictationTargetPinned(noteId !== null);
			} else {
				if (noteId === null) localStorage.removeItem("dictationTargetNoteId");
				else localStorage.setItem("dictationTargetNoteId", String(noteId));
				set({ dictationTargetNoteId: noteId });
				if (isExplicit) get().setDictationTargetPinned(noteId !== null, { silent: true });
				if (source !== "remote") {
					const pinned = get().dictationTargetPinned;
					bridge.notifyDictationTargetChanged(noteId, isExplicit ? { pinned, source } : { pinned });
				}
			}
			neighbours.dictationNotes?.followTarget(noteId, previous, source);
		},
		setDictationDestination: (destination) => {
			keep("dictationDestination", destination);
			bridge.notifyDictationDestinationChanged(destination);
			const openNote = neighbours.dictationNotes?.openNoteId() ?? null;
			if (destination === "note" && openNote !== null && !get().dictationTargetPinned) {
				get().setDictationTargetNoteId(openNote, { source: "browse" });
			}
		},

		setIsSignedIn: (isSignedIn) => {
			keep("isSignedIn", isSignedIn);
			const changed: Partial<SettingsValues> = {};
			for (const key of CLOUD_MODES) {
				const stored = localStorage.getItem(key);
				const isLeftAlone = isSignedIn ? stored || !CORVALEN_CLOUD_ROUTE_ENABLED : stored !== "orvasi";
				if (isLeftAlone) continue;
				changed[key] = isSignedIn ? "orvasi" : "byok";
				localStorage.setItem(key, changed[key]);
			}
			if (isSignedIn) {
				normalizeOwnKeyModes(localStorage);
				for (const key of ["cloudTranscriptionMode", "textAgentCloudMode"] as const) {
					const stored = localStorage.getItem(key);
					if (stored) changed[key] = stored;
				}
			}
			if (Object.keys(changed).length > 0) set(changed);
		},

		setChatAgentKey: (hotkey) => {
			if (!bridge.updateAgentHotkey) {
				keep("chatAgentKey", hotkey);
				void bridge.saveAgentKey(hotkey).catch(logRefusal(hotkey));
				return;
			}
			const previous = get().chatAgentKey;
			bridge.updateAgentHotkey(hotkey).then(({ success, message }) => {
				const held = success ? hotkey : previous;
				keep("chatAgentKey", held);
				if (!success) logger.warn("Failed to update chat agent hotkey", { hotkey, message }, "settings");
			}, logRefusal(hotkey));
		},
	};
}

const logRefusal = (hotkey: HotkeyString) => (error: unknown) =>
	logger.warn("Failed to update chat agent hotkey", { hotkey, error: errorMessage(error) }, "settings");
