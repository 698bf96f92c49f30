/** An application that people hold calls with, and what platforms call it. All in lower case. */
export interface CallDetectionApp {
	key: string;
	appName: string;
	/** macOS. What stands below one of these with a dot belongs to it, too. */
	bundleIds: readonly string[];
	/** Windows. */
	exeNames: readonly string[];
	/** macOS: a part of the name in the list of processes. */
	processName: string;
	/** A browser: which call it is stays unknown. */
	adHoc?: true;
}

/** Nothing else that uses the microphone is taken for a call. */
export const CALL_DETECTION_APPS: readonly CallDetectionApp[] = [
	{
		key: "zoom",
		appName: "Zoom",
		bundleIds: ["us.zoom.xos"],
		exeNames: ["zoom.exe", "cpthost.exe"],
		processName: "zoom.us",
	},
	{
		key: "teams",
		appName: "Microsoft Teams",
		bundleIds: ["com.microsoft.teams2", "com.microsoft.teams"],
		exeNames: ["ms-teams.exe", "teams.exe"],
		processName: "microsoft teams",
	},
	{
		key: "slack",
		appName: "Slack",
		bundleIds: ["com.tinyspeck.slackmacgap"],
		exeNames: ["slack.exe"],
		processName: "slack",
	},
	{
		key: "whatsapp",
		appName: "WhatsApp",
		bundleIds: ["net.whatsapp.whatsapp"],
		exeNames: ["whatsapp.exe"],
		processName: "whatsapp",
	},
	{
		key: "chrome",
		appName: "Google Chrome",
		bundleIds: ["com.google.chrome"],
		exeNames: ["chrome.exe"],
		processName: "google chrome",
		adHoc: true,
	},
];
