import type { HotkeyModeInfo } from "./hotkeys.ts";

export type Platform = "darwin" | "win32" | "linux";

/**
 * "native" and "portal-helper" are captured by the main process;
 * "loopback" and "browser-portal" need a window that asks for display capture.
 */
export type SystemAudioStrategy = "native" | "loopback" | "browser-portal" | "portal-helper" | "unsupported";
export type SystemAudioMode = "native" | "loopback" | "portal" | "unsupported";

/** Whether the computer's own audio can be recorded. */
export interface SystemAudioAccessResult {
	granted: boolean;
	status: "granted" | "denied" | "not-determined" | "restricted" | "unknown" | "unsupported";
	mode: SystemAudioMode;
	supportsPersistentGrant?: boolean;
	supportsPersistentPortalGrant?: boolean;
	supportsNativeCapture?: boolean;
	/** A grant can be asked for ahead of time. */
	supportsOnboardingGrant?: boolean;
	requiresRuntimeSharePrompt?: boolean;
	strategy?: SystemAudioStrategy;
	restoreTokenAvailable?: boolean;
	portalVersion?: number | null;
	error?: string;
}

export type ShowInFolderKey = "macos" | "windows" | "linux";

export interface PlatformCapabilities {
	platform: Platform;
	hotkeys: HotkeyModeInfo & {
		supportsGlobeKey: boolean;
		supportsMouseButtonHotkeys: boolean;
	};
	permissions: {
		showAccessibility: boolean;
		showMicPrivacyButton: boolean;
		showPasteToolsDiagnostics: boolean;
		showSystemAudioGrant: boolean;
		showWaylandPasteSetup: boolean;
	};
	ui: {
		showGpuVulkanBanner: boolean;
		useMacTitleBarLayout: boolean;
		showInFolderKey: ShowInFolderKey;
		primaryModifier: "meta" | "ctrl";
	};
	audio: { systemAudioStrategy: SystemAudioStrategy };
}

/** How text reaches other applications on this machine. */
export interface PasteToolsResult {
	platform: Platform;
	available: boolean;
	method: string | null;
	requiresPermission: boolean;
	terminalAware?: boolean;
	isWayland?: boolean;
	xwaylandAvailable?: boolean;
	hasNativeBinary?: boolean;
	hasUinput?: boolean;
	tools: string[];
	recommendedInstall?: string;
}

export interface MachineProfile {
	platform: string;
	arch: string;
	/** The GPU draws on the same memory as the CPU. */
	unifiedMemory: boolean;
	totalRamBytes: number;
	freeRamBytes: number;
	/** Of the one NVIDIA GPU with the most; null: unknown. */
	vramBytes: number | null;
	/** Infinity: unknown. */
	freeDiskBytes: number;
	cpuCount: number;
}
