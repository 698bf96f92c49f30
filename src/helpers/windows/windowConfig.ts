/*
 * Turns the platform and the session's environment into the options for each window, and holds the
 * sizes they start from. Two sets of shared options, one for floating windows and one for ordinary
 * ones, are spread first, and each window then adds or replaces its own keys. The function that
 * raises a window closes over the same findings about the desktop, so types and levels come from
 * one reading of the environment.
 */
import { isGnome, isKDE, isWayland } from "#helpers/hotkeys/desktopSession.ts";
import type { ShellWindow, WindowOptions, WindowType } from "#types/shell.ts";
import type { PopoutSize } from "#utils/windows/chatPopoutBounds.ts";

/** Of the overlay, by name. */
export const WINDOW_SIZES = {
	BASE: { width: 144, height: 144 },
	WITH_NOTE_LABEL: { width: 144, height: 176 },
	WITH_MENU: { width: 320, height: 220 },
	WITH_TOAST: { width: 400, height: 500 },
	EXPANDED: { width: 400, height: 500 },
};
/**
 * Pairs of smallest and largest. The sizes in WINDOW_SIZES all fit: widths run from 144 to 400,
 * heights from 144 to 500.
 */
export const MAIN_WINDOW_SIZE_LIMITS = { width: [96, 520], height: [96, 720] } as const;
export const CONTROL_PANEL_SIZE = { width: 1280, height: 800 };
export const CONTROL_PANEL_MINIMUM = { width: 1024, height: 640 };
export const SPLASH_WINDOW_SIZE = { width: 520, height: 400 };
export const NOTICE_SIZE = { width: 392, height: 92 };
export const RECORDING_NOTICE_HEIGHT = 132;
export const RECORDING_NOTICE_LIVE_ROW_HEIGHT = 30;
export const TRANSCRIPTION_PREVIEW_SIZE = { width: 460, height: 132 };
export const TRANSCRIPTION_PREVIEW_SIZE_LIMITS = { width: [400, 640], height: [96, 520] } as const;
export const NOTE_PICKER_SIZE = { width: 300, height: 400 };
const MODEL_WIZARD_SIZE = { width: 720, height: 640 };
/**
 * Brings its minimum along, so spreading it into the options sets minWidth and minHeight too.
 */
export const CHAT_POPOUT_SIZE: PopoutSize = { width: 420, height: 560, minWidth: 340, minHeight: 420 };

/** Painted before the page is, so that a light window never flashes dark. */
const BACKGROUND = "#f4f1fb";
const MAC_BUTTONS = { x: 16, y: 18 };

export type WindowConfig = ReturnType<typeof createWindowConfig>;

/** How each kind of window is made on this desktop. All are frameless and created hidden. */
export function createWindowConfig(platform: string, environment: NodeJS.ProcessEnv) {
	// The platform is tested first, so that leftover session variables on macOS or Windows have no
	// effect on the flags below.
	const isLinuxWayland = platform === "linux" && isWayland(environment);
	const isGnomeWayland = isLinuxWayland && isGnome(environment);
	const isKDEWayland = isLinuxWayland && isKDE(environment);
	const devTools = environment.CORVALEN_DEVTOOLS === "true" || environment.NODE_ENV === "development";

	// X11 and the Wayland desktops other than KDE end up with "toolbar". GNOME under Wayland gets
	// it too, but the overlay replaces it further down.
	const floatingType: WindowType =
		platform === "darwin" ? "panel" : platform === "win32" || isKDEWayland ? "normal" : "toolbar";
	const floating = {
		transparent: true,
		alwaysOnTop: true,
		resizable: false,
		skipTaskbar: true,
		hasShadow: false,
		allWorkspaces: platform !== "win32",
		type: floatingType,
		devTools,
	} satisfies Partial<WindowOptions>;
	const ordinary = { backgroundColor: BACKGROUND, type: "normal", devTools } satisfies Partial<WindowOptions>;

	// Later keys win, so the order of the spreads matters. On GNOME under Wayland, floating brings
	// "toolbar" and the overlay's own type turns it into "normal", while the notices keep
	// "toolbar".
	return {
		MAIN_WINDOW_CONFIG: {
			...floating,
			...WINDOW_SIZES.BASE,
			title: "Voice Recorder",
			focusable: false,
			fullscreenable: false,
			acceptFirstMouse: true,
			type: isGnomeWayland ? "normal" : floatingType,
		},
		CONTROL_PANEL_CONFIG: {
			...ordinary,
			...CONTROL_PANEL_SIZE,
			minWidth: CONTROL_PANEL_MINIMUM.width,
			minHeight: CONTROL_PANEL_MINIMUM.height,
			title: "Corvalen",
			titleBarButtons: MAC_BUTTONS,
			spellcheck: false,
		},
		NOTIFICATION_WINDOW_CONFIG: { ...floating, ...NOTICE_SIZE, focusable: false },
		TRANSCRIPTION_PREVIEW_CONFIG: {
			...floating,
			...TRANSCRIPTION_PREVIEW_SIZE,
			focusable: false,
			acceptFirstMouse: true,
		},
		NOTE_PICKER_WINDOW_CONFIG: { ...floating, ...NOTE_PICKER_SIZE, focusable: true, acceptFirstMouse: true },
		MODEL_WIZARD_WINDOW_CONFIG: {
			...ordinary,
			...MODEL_WIZARD_SIZE,
			minWidth: 640,
			minHeight: 520,
			title: "Set up models",
			titleBarButtons: MAC_BUTTONS,
			maximizable: false,
			fullscreenable: false,
			spellcheck: false,
		},
		CHAT_POPOUT_WINDOW_CONFIG: {
			...ordinary,
			...CHAT_POPOUT_SIZE,
			maximizable: false,
			fullscreenable: false,
			spellcheck: true,
		},

		/** Raises a floating window above all others, also above another program's full screen. */
		setupAlwaysOnTop(window: ShellWindow): void {
			// On Linux the level depends on GNOME under Wayland alone: "floating" there,
			// "screen-saver" on KDE, sway and X11.
			if (platform === "darwin") {
				window.setAlwaysOnTop(true, "floating", 1);
				window.setAllWorkspaces(true);
				window.setFullscreenable(false);
				if (window.isVisible) window.setAlwaysOnTop(true, "floating", 1); // the change of workspaces lowered it
			} else if (platform === "win32") window.setAlwaysOnTop(true, "pop-up-menu");
			else window.setAlwaysOnTop(true, isGnomeWayland ? "floating" : "screen-saver");
		},
	} satisfies Record<string, WindowOptions | ((window: ShellWindow) => void)>;
}
