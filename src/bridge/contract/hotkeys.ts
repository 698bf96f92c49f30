import { as, domain, event, optional, pack, rawEvent, request, send, signal } from "#bridge/define.ts";
import type {
	HotkeyModeInfo,
	HotkeyRegistrationResult,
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
} from "#types/settings.ts";

/** An empty hotkey turns the slot off. */
const register = as<(hotkey: HotkeyString) => { success: boolean; message?: string }>();

export const hotkeys = domain({
	updateHotkey: request("update-hotkey", as<(hotkey: HotkeyString) => HotkeyUpdateResult>()),
	setHotkeyListeningMode: optional(
		request(
			"set-hotkey-listening-mode",
			as<(enabled: boolean, newHotkey?: HotkeyString | null) => { success: boolean; skipped?: boolean }>(),
		),
	),
	getHotkeyModeInfo: optional(request("get-hotkey-mode-info", as<() => HotkeyModeInfo>())),
	registerCancelHotkey: optional(
		request("register-cancel-hotkey", as<(hotkey: HotkeyString) => HotkeyRegistrationResult>()),
	),
	unregisterCancelHotkey: optional(request("unregister-cancel-hotkey", as<() => { success: true }>())),
	onCancelHotkeyPressed: optional(signal("cancel-hotkey-pressed")),

	onGlobeKeyPressed: optional(signal("globe-key-pressed")),
	onGlobeKeyReleased: optional(signal("globe-key-released")),
	onHotkeyFallbackUsed: optional(
		event("hotkey-fallback-used", as<{ original: HotkeyString; fallback: HotkeyString }>()),
	),
	onHotkeyRegistrationFailed: optional(
		event(
			"hotkey-registration-failed",
			as<{ hotkey: HotkeyString; error: string; suggestions: HotkeyString[] }>(),
		),
	),
	onDictationKeyActive: optional(event("dictation-key-active", as<HotkeyString>())),
	onWindowsPushToTalkUnavailable: rawEvent(
		"windows-ptt-unavailable",
		as<{ reason: "error" | "binary_not_found"; message: string }>(),
	),
	onLinuxPttPermissionDenied: optional(signal("linux-ptt-permission-denied")),
	onAccessibilityMissing: optional(signal("accessibility-missing")),
	/** Answered on macOS only; elsewhere the request fails. */
	checkAccessibilityTrusted: optional(request("check-accessibility-trusted", as<() => boolean>())),
	onSettingUpdated: optional(event("setting-updated", as<SettingUpdate>())),
	/** The section to open at, if any. */
	onShowSettings: optional(event("show-settings", as<string | undefined>())),

	notifyActivationModeChanged: optional(
		send("activation-mode-changed", as<(mode: ActivationMode) => void>()),
	),
	notifyHotkeyChanged: optional(send("hotkey-changed", as<(hotkey: HotkeyString) => void>())),
	registerMeetingHotkey: optional(request("register-meeting-hotkey", register)),
	registerRecordHotkey: optional(request("register-record-hotkey", register)),
	/** The key in force, as `getAgentKey`: the default when none was ever stored, empty when off. */
	getRecordKey: optional(request("get-record-key", as<() => HotkeyString>())),
	updateAgentHotkey: optional(
		request("update-agent-hotkey", as<(hotkey: HotkeyString) => { success: boolean; message: string }>()),
	),
	getAgentKey: optional(request("get-agent-key", as<() => HotkeyString>())),
	saveAgentKey: optional(request("save-agent-key", as<(key: HotkeyString) => Result>())),

	notifyDictationTargetChanged: optional(
		pack(
			send(
				"dictation-target-changed",
				as<(noteId: number | null, options?: DictationTargetOptions) => void>(),
			),
			(noteId, options): [number | null, DictationTargetOptions] => [noteId, options ?? {}],
		),
	),
	notifyDictationDestinationChanged: optional(
		send("dictation-destination-changed", as<(mode: DictationDestination) => void>()),
	),
	notifyAudioDevicesChanged: optional(send("audio-devices-changed", as<(devices: AudioDevice[]) => void>())),
	notifyMicDeviceChanged: optional(send("mic-device-changed", as<(choice: MicrophoneChoice) => void>())),
	/** Shares its channel with the event below, which relays it to the overlay. */
	notifyFloatingIconAutoHideChanged: optional(
		send("floating-icon-auto-hide-changed", as<(enabled: boolean) => void>()),
	),
	onFloatingIconAutoHideChanged: optional(event("floating-icon-auto-hide-changed", as<boolean>())),
	notifyPanelStartPositionChanged: optional(
		send("panel-start-position-changed", as<(position: PanelStartPosition) => void>()),
	),
	notifyOverlaySizeChanged: optional(send("overlay-size-changed", as<(size: OverlaySize) => void>())),
	notifyStartMinimizedChanged: optional(send("start-minimized-changed", as<(enabled: boolean) => void>())),
	getAutoStartEnabled: optional(request("get-auto-start-enabled", as<() => boolean>())),
	setAutoStartEnabled: optional(request("set-auto-start-enabled", as<(enabled: boolean) => Result>())),
	reportOverlayHitRect: optional(send("overlay-hit-rect", as<(report: OverlayHitRect) => void>())),
	onOverlayPointer: optional(event("overlay-pointer", as<{ inside: boolean }>())),
});
