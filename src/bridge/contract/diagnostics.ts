/*
 * Declares the requests for logs, permissions, system settings pages and media playback.
 * Everything here is asked by the window and answered once; there are no events, so a changed
 * permission is noticed by checking again. Calls that open something share one signature, as do
 * the three for playback.
 */
import { as, domain, request } from "#bridge/define.ts";
import type { DebugState, LogEntry, LogLevel, YdotoolStatus } from "#types/diagnostics.ts";
import type { SystemAudioAccessResult } from "#types/platform.ts";
import type { Result } from "#types/result.ts";

/** Opens a folder, a file or a page of the system's settings. */
const open = as<() => Result>();
/** False: it failed, or this machine has no way to do it. */
const media = as<() => boolean>();

/**
 * Some answers have gaps that a caller must handle: `logPath` can be null even when
 * `setDebugLogging` succeeds, and `status` may be missing after `requestMicrophoneAccess`, though
 * `checkMicrophoneAccess` has to give it. `log` has no failing answer in its type.
 */
export const diagnostics = domain({
	getLogLevel: request("get-log-level", as<() => LogLevel>()),
	getAppChannel: request("get-app-channel", as<() => "development" | "staging" | "production">()),
	log: request("app-log", as<(entry: LogEntry) => { success: true }>()),
	getDebugState: request("get-debug-state", as<() => DebugState>()),
	setDebugLogging: request(
		"set-debug-logging",
		as<(enabled: boolean) => Result<{ enabled: boolean; logPath: string | null }>>(),
	),
	openLogsFolder: request("open-logs-folder", open),
	openThirdPartyNotices: request("open-third-party-notices", open),
	getYdotoolStatus: request("get-ydotool-status", as<() => YdotoolStatus>()),
	openWhisperModelsFolder: request("open-whisper-models-folder", open),

	requestMicrophoneAccess: request(
		"request-microphone-access",
		as<() => { granted: boolean; status?: string }>(),
	),
	checkMicrophoneAccess: request("check-microphone-access", as<() => { granted: boolean; status: string }>()),
	checkSystemAudioAccess: request("check-system-audio-access", as<() => SystemAudioAccessResult>()),
	requestSystemAudioAccess: request("request-system-audio-access", as<() => SystemAudioAccessResult>()),
	openMicrophoneSettings: request("open-microphone-settings", open),
	openSoundInputSettings: request("open-sound-input-settings", open),
	openAccessibilitySettings: request("open-accessibility-settings", open),
	openSystemAudioSettings: request("open-system-audio-settings", open),

	toggleMediaPlayback: request("toggle-media-playback", media),
	pauseMediaPlayback: request("pause-media-playback", media),
	resumeMediaPlayback: request("resume-media-playback", media),
});
