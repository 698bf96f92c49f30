/*
 * Derives a table of capabilities from a platform's name by comparison alone, without asking the
 * system. toPlatform narrows a value to one of three names, and the builder answers from two
 * flags; Windows is what remains when neither is true.
 */
import type { Platform, PlatformCapabilities } from "#types/platform.ts";

/**
 * Whatever isn't one of the two names, such as "freebsd" or undefined, gets the Linux answers.
 */
export const toPlatform = (value: unknown): Platform =>
	value === "darwin" || value === "win32" ? value : "linux";

/** What follows from the platform alone. Windows start with it; for Linux it promises the least. */
export function buildStaticPlatformCapabilities(platform: Platform): PlatformCapabilities {
	const isMac = platform === "darwin";
	const isLinux = platform === "linux";
	return {
		platform,
		hotkeys: {
			supportsGlobeKey: isMac,
			supportsMouseButtonHotkeys: isMac,
			supportsPushToTalk: !isLinux,
			isUsingNativeShortcut: false,
			isUsingGnome: false,
			isUsingHyprland: false,
			isUsingKDE: false,
		},
		permissions: {
			showAccessibility: isMac,
			showMicPrivacyButton: !isLinux,
			showPasteToolsDiagnostics: false,
			showSystemAudioGrant: isMac,
			showWaylandPasteSetup: false,
		},
		ui: {
			showGpuVulkanBanner: !isMac,
			useMacTitleBarLayout: isMac,
			showInFolderKey: isMac ? "macos" : isLinux ? "linux" : "windows",
			primaryModifier: isMac ? "meta" : "ctrl",
		},
		audio: { systemAudioStrategy: isMac ? "native" : isLinux ? "browser-portal" : "loopback" },
	};
}
