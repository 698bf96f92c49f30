/** Which surfaces exist at all. Fixed when the application is built; no setting reaches them. */
export const MEETINGS_ENABLED: boolean = false;
export const CALENDAR_MEETING_CAPTURE_ENABLED: boolean = true;
/** Offers to record when a known call application opens the microphone. */
export const CALL_DETECTION_ENABLED: boolean = true;
/** The capture pipeline that the three above share. */
export const MEETING_CAPTURE_ENABLED: boolean =
	MEETINGS_ENABLED || CALENDAR_MEETING_CAPTURE_ENABLED || CALL_DETECTION_ENABLED;
export const UPLOAD_NAV_ENABLED: boolean = false;
export const CHAT_POPOUT_ENABLED: boolean = true;
export const NOTE_INSPECTOR_ENABLED: boolean = false;
export const LOCAL_MCP_SERVER_ENABLED: boolean = true;
export const LIVE_CALL_CHAT_ENABLED: boolean = true;
/** The maker's cloud as a place for speech and text. It is shown, and can't be chosen yet. */
export const CORVALEN_CLOUD_ROUTE_ENABLED: boolean = false;
/** Teams that share notes through the account's cloud. */
export const WORKSPACES_ENABLED: boolean = false;
/** On macOS updates come as instructions, not as a download. */
export const MACOS_MANUAL_UPDATE_ENABLED: boolean = true;

export const IN_APP_UPDATE_DOWNLOAD_PLATFORMS: Readonly<Record<string, boolean>> = {
	win32: true,
	darwin: false,
	linux: false,
};
export const isInAppUpdateDownloadEnabled = (platform: string): boolean =>
	Object.hasOwn(IN_APP_UPDATE_DOWNLOAD_PLATFORMS, platform) &&
	IN_APP_UPDATE_DOWNLOAD_PLATFORMS[platform] === true;
