import { as, domain, local, request } from "#bridge/define.ts";
import type { Outcome } from "#types/result.ts";
import type { OverlayHitRect } from "#types/settings.ts";
import type { Rect } from "#types/shell.ts";

interface WindowOutcome {
	success: boolean;
	message?: string;
}
type Resized = WindowOutcome & { bounds?: Rect };

/** Windows that steer themselves, the overlay and the control panel. */
export const windows = domain({
	/** Its screen stands. What was sent to this window alone, and isn't heard yet, comes now. Answers how to say that the screen has gone. */
	listens: local(as<() => () => void>()),

	// On the window that asks.
	windowMinimize: request("window-minimize", as<() => void>()),
	windowMaximize: request("window-maximize", as<() => void>()),
	windowClose: request("window-close", as<() => void>()),
	windowIsMaximized: request("window-is-maximized", as<() => boolean>()),

	/** It says nothing of windows that never have the keyboard: they speak for themselves. */
	hasScreenReader: request("has-screen-reader", as<() => boolean>()),
	openControlPanel: request("open-control-panel", as<() => Outcome>()),
	splashSequenceFinished: request("splash-sequence-finished", as<() => void>()),
	snapToMeetingMode: request("snap-to-meeting-mode", as<() => void>()),
	restoreFromMeetingMode: request("restore-from-meeting-mode", as<() => void>()),
	appQuit: request("app-quit", as<() => void>()),

	hideWindow: request("hide-window", as<() => void>()),
	showDictationPanel: request("show-dictation-panel", as<() => void>()),
	/** Takes the mouse or lets clicks pass through. */
	setMainWindowInteractivity: request(
		"set-main-window-interactivity",
		as<(interactive: boolean, focusable?: boolean) => Outcome>(),
	),
	setMainWindowFocusable: request("set-main-window-focusable", as<(focusable: boolean) => WindowOutcome>()),
	setNotificationInteractivity: request(
		"set-notification-interactivity",
		as<(interactive: boolean) => Outcome>(),
	),
	/** By name; an unknown one gives the base size. */
	resizeMainWindow: request("resize-main-window", as<(sizeKey: string) => Resized>()),
	resizeMainWindowBounds: request(
		"resize-main-window-bounds",
		as<(width: number, height: number) => Resized>(),
	),
	startWindowDrag: request("start-window-drag", as<(pressed: OverlayHitRect) => WindowOutcome>()),
	stopWindowDrag: request("stop-window-drag", as<() => WindowOutcome>()),
});
