import { as, domain, optional, request } from "#bridge/define.ts";
import type { DebugState, LogEntry, LogLevel, YdotoolStatus } from "#types/diagnostics.ts";
import type { SystemAudioAccessResult } from "#types/platform.ts";
import type { Result } from "#types/result.ts";

/** Opens a folder, a file or a page of the system's settings. */
const open = as<() => Result>();
/** False: it failed, or this machine has no way to do it. */
const media = as<() => boolean>();

export const diagnostics = domain({
	getLogLevel: optional(request("get-log-level", as<() => LogLevel>())),
	getAppChannel: optional(request("get-app-channel", as<() => "development" | "staging" | "production">())),
	log: optional(request("app-log", as<(entry: LogEntry) => { success: true }>())),
	getDebugState: request("get-debug-state", as<() => DebugState>()),
	setDebugLogging: request(
		"set-debug-logging",
		as<(enabled: boolean) => Result<{ enabled: boolean; logPath: string | null }>>(),
	),
	openLogsFolder: request("open-logs-folder", open),
	openThirdPartyNotices: request("open-third-party-notices", open),
	getYdotoolStatus: optional(request("get-ydotool-status", as<() => YdotoolStatus>())),
	openWhisperModelsFolder: optional(request("open-whisper-models-folder", open)),

	requestMicrophoneAccess: optional(
		request("request-microphone-access", as<() => { granted: boolean; status?: string }>()),
	),
	checkMicrophoneAccess: optional(
		request("check-microphone-access", as<() => { granted: boolean; status: string }>()),
	),
	checkSystemAudioAccess: optional(request("check-system-audio-access", as<() => SystemAudioAccessResult>())),
	requestSystemAudioAccess: optional(
		request("request-system-audio-access", as<() => SystemAudioAccessResult>()),
	),
	openMicrophoneSettings: optional(request("open-microphone-settings", open)),
	openSoundInputSettings: optional(request("open-sound-input-settings", open)),
	openAccessibilitySettings: optional(request("open-accessibility-settings", open)),
	openSystemAudioSettings: optional(request("open-system-audio-settings", open)),

	toggleMediaPlayback: optional(request("toggle-media-playback", media)),
	pauseMediaPlayback: optional(request("pause-media-playback", media)),
	resumeMediaPlayback: optional(request("resume-media-playback", media)),
});
