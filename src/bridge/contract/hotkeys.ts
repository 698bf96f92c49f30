import {
	as,
	domain,
	EXPECTED_NOW,
	event,
	OF_THIS_MOMENT,
	pack,
	rawEvent,
	request,
	send,
	signal,
} from "#bridge/define.ts";
import type {
	HotkeyModeInfo,
	HotkeyRegistrationResult,
	HotkeySlot,
	HotkeyString,
	HotkeyUpdateResult,
} from "#types/hotkeys.ts";
import type { Result } from "#types/result.ts";
import type {
	ActivationMode,
	AudioDevice,
	DictationDestination,
	DictationTargetOptions,
	MicrophoneChoice,
	OverlayHitRect,
	OverlaySize,
	PanelStartPosition,
	SettingUpdate,
	TrayChoices,
} from "#types/settings.ts";

/** An empty hotkey turns the slot off. */
const register = as<(hotkey: HotkeyString) => { success: boolean; message?: string }>();

export const hotkeys = domain({
	updateHotkey: request("update-hotkey", as<(hotkey: HotkeyString) => HotkeyUpdateResult>()),
	setHotkeyListeningMode: request(
		"set-hotkey-listening-mode",
		as<(enabled: boolean, newHotkey?: HotkeyString | null) => { success: boolean; skipped?: boolean }>(),
	),
	/** Why the key of a slot does nothing, for slots that have none in force. */
	getHotkeyRefusals: request("get-hotkey-refusals", as<() => Partial<Record<HotkeySlot, string>>>()),
	getHotkeyModeInfo: request("get-hotkey-mode-info", as<() => HotkeyModeInfo>()),
	registerCancelHotkey: request(
		"register-cancel-hotkey",
		as<(hotkey: HotkeyString) => HotkeyRegistrationResult>(),
	),
	unregisterCancelHotkey: request("unregister-cancel-hotkey", as<() => { success: true }>()),
	onCancelHotkeyPressed: signal("cancel-hotkey-pressed"),

	onGlobeKeyPressed: signal("globe-key-pressed", OF_THIS_MOMENT),
	onGlobeKeyReleased: signal("globe-key-released", OF_THIS_MOMENT),
	onHotkeyFallbackUsed: event(
		"hotkey-fallback-used",
		as<{ original: HotkeyString; fallback: HotkeyString }>(),
	),
	onHotkeyRegistrationFailed: event(
		"hotkey-registration-failed",
		as<{ hotkey: HotkeyString; error: string; suggestions: HotkeyString[] }>(),
	),
	onDictationKeyActive: event("dictation-key-active", as<HotkeyString>()),
	onWindowsPushToTalkUnavailable: rawEvent(
		"windows-ptt-unavailable",
		as<{ reason: "error" | "binary_not_found"; message: string }>(),
	),
	onLinuxPttPermissionDenied: signal("linux-ptt-permission-denied"),
	onAccessibilityMissing: signal("accessibility-missing"),
	/** Answered on macOS only; elsewhere the request fails. */
	checkAccessibilityTrusted: request("check-accessibility-trusted", as<() => boolean>()),
	onSettingUpdated: event("setting-updated", as<SettingUpdate>()),
	/** The section to open at, if any. */
	onShowSettings: event("show-settings", as<string | undefined>(), EXPECTED_NOW),

	notifyActivationModeChanged: send("activation-mode-changed", as<(mode: ActivationMode) => void>()),
	notifyHotkeyChanged: send("hotkey-changed", as<(hotkey: HotkeyString) => void>()),
	registerMeetingHotkey: request("register-meeting-hotkey", register),
	registerRecordHotkey: request("register-record-hotkey", register),
	/** The key in force, as `getAgentKey`: the default when none was ever stored, empty when off. */
	getRecordKey: request("get-record-key", as<() => HotkeyString>()),
	updateAgentHotkey: request(
		"update-agent-hotkey",
		as<(hotkey: HotkeyString) => { success: boolean; message: string }>(),
	),
	getAgentKey: request("get-agent-key", as<() => HotkeyString>()),
	saveAgentKey: request("save-agent-key", as<(key: HotkeyString) => Result>()),

	notifyDictationTargetChanged: pack(
		send("dictation-target-changed", as<(noteId: number | null, options?: DictationTargetOptions) => void>()),
		(noteId, options): [number | null, DictationTargetOptions] => [noteId, options ?? {}],
	),
	notifyDictationDestinationChanged: send(
		"dictation-destination-changed",
		as<(mode: DictationDestination) => void>(),
	),
	/** All microphones, and whether there is anything at all that plays or records. */
	notifyAudioDevicesChanged: send(
		"audio-devices-changed",
		as<(microphones: AudioDevice[], hasSound: boolean) => void>(),
	),
	/** Another one may have begun, or a recording may hear another source: the browser doesn't know yet. */
	onSoundServerChanged: signal("sound-server-changed"),
	notifyMicDeviceChanged: send("mic-device-changed", as<(choice: MicrophoneChoice) => void>()),
	/** How things stand, which no other window has to hear: one that has just begun may know older choices. */
	syncTray: send("sync-tray", as<(choices: TrayChoices) => void>()),
	/** Shares its channel with the event below, which relays it to the overlay. */
	notifyFloatingIconAutoHideChanged: send(
		"floating-icon-auto-hide-changed",
		as<(enabled: boolean) => void>(),
	),
	onFloatingIconAutoHideChanged: event("floating-icon-auto-hide-changed", as<boolean>()),
	notifyPanelStartPositionChanged: send(
		"panel-start-position-changed",
		as<(position: PanelStartPosition) => void>(),
	),
	notifyOverlaySizeChanged: send("overlay-size-changed", as<(size: OverlaySize) => void>()),
	notifyStartMinimizedChanged: send("start-minimized-changed", as<(enabled: boolean) => void>()),
	getAutoStartEnabled: request("get-auto-start-enabled", as<() => boolean>()),
	setAutoStartEnabled: request("set-auto-start-enabled", as<(enabled: boolean) => Result>()),
	reportOverlayHitRect: send("overlay-hit-rect", as<(report: OverlayHitRect) => void>()),
	onOverlayPointer: event("overlay-pointer", as<{ inside: boolean }>()),
});
