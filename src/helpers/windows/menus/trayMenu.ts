/*
 * Turns a snapshot of the application's state into the entries of the tray's menu. trayMenu fixes
 * the order and leaves the two submenus to dictationNote and microphones, while each click goes to
 * an action the caller passed in. No state is kept and no mark is moved here, so a choice becomes
 * visible only when the caller builds the menu again.
 */
import { CHAT_POPOUT_ENABLED, LIVE_CALL_CHAT_ENABLED } from "#config/productFeatures.ts";
import { i18nMain } from "#helpers/app/i18nMain.ts";
import type { AudioDevice, DictationDestination, MicrophoneChoice } from "#types/settings.ts";
import type { MenuItem } from "#types/shell.ts";
import { isSystemDefault } from "#utils/dictation/builtInMicrophone.ts";

interface TrayState {
	isOverlayVisible: boolean;
	isForceUpdateLocked: boolean;
	/** Drawn only: the hotkey itself is registered elsewhere. */
	chatAccelerator: string | undefined;
	isLiveCallRecording: boolean;
	destination: DictationDestination;
	/** Speakers are told apart, so the device's own sound is recorded too. */
	recordsDeviceAudio: boolean;
	/**
	 * Null stands for no chosen note.
	 */
	targetNoteId: number | null;
	recentNotes: { id: number; title: string }[];
	microphone: MicrophoneChoice;
	audioDevices: AudioDevice[];
}
interface TrayActions {
	toggleOverlay(): void;
	openControlPanel(): void;
	openChat(): void;
	openLiveTranscript(): void;
	selectDictationNote(noteId: number | null): void;
	selectMicrophone(choice: MicrophoneChoice): void;
	quit(): void;
}

const SEPARATOR: MenuItem = { type: "separator" };
const choice = (label: string, isChecked: boolean, click: () => void): MenuItem => ({
	type: "radio",
	label,
	isChecked,
	click,
});

/** The whole menu, made anew for each change of what it shows. */
export function trayMenu(state: TrayState, actions: TrayActions): MenuItem[] {
	const t = i18nMain.t;
	// The lock greys out the chat entries and keeps their place. The other entries don't depend on
	// it.
	const isEnabled = !state.isForceUpdateLocked;
	// Without a hotkey both accelerator keys are left out. With one, registersAccelerator is false
	// so that the menu doesn't claim the combination a second time.
	const chat: MenuItem[] = [
		{
			label: t("tray.openChat"),
			isEnabled,
			click: actions.openChat,
			...(state.chatAccelerator && { accelerator: state.chatAccelerator, registersAccelerator: false }),
		},
	];
	// Joins the chat list, so it also disappears when CHAT_POPOUT_ENABLED is off.
	if (LIVE_CALL_CHAT_ENABLED && state.isLiveCallRecording) {
		chat.push({ label: t("tray.openLiveTranscript"), isEnabled, click: actions.openLiveTranscript });
	}
	const isShown = state.isOverlayVisible;
	return [
		{
			label: isShown ? t("tray.toggleDictation.hide") : t("tray.toggleDictation.show"),
			click: actions.toggleOverlay,
		},
		{ label: t("tray.openControlPanel"), click: actions.openControlPanel },
		...(CHAT_POPOUT_ENABLED ? chat : []),
		SEPARATOR,
		state.destination === "paste"
			? { label: t("tray.dictationNote.pasteMode"), isEnabled: false }
			: dictationNote(state, actions),
		SEPARATOR,
		{ label: t("tray.microphone.title"), submenu: microphones(state, actions) },
		SEPARATOR,
		{ label: t("tray.quit"), click: actions.quit },
	];
}

/**
 * The target may be missing from the recent notes. With target 40 and notes 7 and 8, no entry is
 * checked, not even the one for no note. An empty title gets the untitled label.
 */
function dictationNote(state: TrayState, { selectDictationNote }: TrayActions): MenuItem {
	const { recordsDeviceAudio, targetNoteId, recentNotes } = state;
	const t = i18nMain.t;
	return {
		label: recordsDeviceAudio ? t("tray.dictationNote.titleWithSpeakers") : t("tray.dictationNote.title"),
		submenu: [
			choice(t("tray.dictationNote.none"), targetNoteId === null, () => selectDictationNote(null)),
			SEPARATOR,
			...recentNotes.map(({ id, title }) =>
				choice(title || t("dictationNotePicker.untitled"), id === targetNoteId, () =>
					selectDictationNote(id),
				),
			),
		],
	};
}

function microphones({ microphone, audioDevices }: TrayState, { selectMicrophone }: TrayActions): MenuItem[] {
	const t = i18nMain.t;
	const { preferBuiltInMic, selectedMicDeviceId } = microphone;
	// Brings the different ways to name the system default down to one value, the one its entry
	// below compares with.
	const selected = isSystemDefault(selectedMicDeviceId) ? "" : selectedMicDeviceId;
	// The built-in preference wins over a selected device. With the preference on and "usb"
	// selected, only the first entry is checked; with it off, "usb" is. A selected device that is
	// not in the list leaves everything unchecked.
	const choose = (label: string, deviceId: string) =>
		choice(label, !preferBuiltInMic && selected === deviceId, () =>
			selectMicrophone({ preferBuiltInMic: false, selectedMicDeviceId: deviceId }),
		);
	// The system default has an entry of its own and would otherwise stand there twice.
	const others = audioDevices.filter(({ deviceId }) => !isSystemDefault(deviceId));
	// Preferring the built-in microphone passes the selected device along unchanged, so that
	// choice isn't lost. Choosing a device or the default turns the preference off.
	return [
		choice(t("tray.microphone.preferBuiltIn"), preferBuiltInMic, () =>
			selectMicrophone({ preferBuiltInMic: true, selectedMicDeviceId }),
		),
		choose(t("tray.microphone.systemDefault"), ""),
		...others.map(({ deviceId, label, isBuiltIn }) =>
			choose(isBuiltIn ? `${label} ${t("tray.microphone.builtInBadge")}` : label, deviceId),
		),
	];
}
