import type { BridgeEvents } from "#bridge/appBridge.ts";
import { i18nMain } from "#helpers/app/i18nMain.ts";
import type { MeetingNoteNavigation } from "#types/meetings.ts";
import type { Rect, ShellWindow, Size } from "#types/shell.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { ControlPanelSurface } from "#utils/windows/decideNotificationDelivery.ts";
import { meetingModeBounds, shrinkInto } from "#utils/windows/placement.ts";
import { bringIntoReach } from "./keepOnScreen.ts";
import type { Pages } from "./pages.ts";
import { pending } from "./pending.ts";
import { type EventValue, isStillWanted } from "./sendEvent.ts";
import { CONTROL_PANEL_MINIMUM, CONTROL_PANEL_SIZE, SPLASH_WINDOW_SIZE } from "./windowConfig.ts";
import type { WindowsContext } from "./windowsContext.ts";

/** The page may never report that it can be shown, or that its splash is over. */
const SHOW_FALLBACK_MS = 10_000;
const SPLASH_LIMIT_MS = 15_000;
const CRASH_PAUSE_MS = 1000;
const CRASHES = new Set(["crashed", "killed", "oom"]);

interface ControlPanelNeeds {
	refreshAppMenu(): void;
	/** It is in sight, or stands elsewhere. */
	onPlaced(): void;
}
export type ControlPanel = ReturnType<typeof controlPanel>;

/** A planned meeting is recorded for as long as it goes on. */
const isStillOn = (navigation: MeetingNoteNavigation | null): boolean =>
	navigation?.trigger === "calendar-auto" && Date.parse(navigation.event.end_time) > Date.now();
const smallestWithin = (area: Size): Size => shrinkInto(area, CONTROL_PANEL_MINIMUM);

/** The main window: made once, then shown and hidden until the application quits. */
export const controlPanel = (ctx: WindowsContext, pages: Pages, needs: ControlPanelNeeds) => {
	const { shell, config, manager, platform, log } = ctx;
	const isMac = platform === "darwin";
	/** The window is as small as the splash that its page begins with. */
	let splashWindowMode = false;
	/** The window is there, and its page has nothing to show yet. */
	let isEmpty = false;
	/** It opens by itself, to work unseen: whoever types elsewhere keeps the keyboard and sees what is written. */
	let isUnasked = false;
	let splashTimer: NodeJS.Timeout | undefined;
	/** When the page's splash was over: until then it is only loading, which takes long on a busy computer. */
	let begunAt = Number.POSITIVE_INFINITY;
	const isExpected = (channel: keyof BridgeEvents, askedAt: number) =>
		isStillWanted(channel, Math.max(askedAt, begunAt));
	let preMeeting: { bounds: Rect; isMaximized: boolean } | null = null;
	const noteNavigation = pending<MeetingNoteNavigation | null>(
		null,
		(navigation, askedAt) => isExpected("meeting-note-navigation-pending", askedAt) || isStillOn(navigation),
	);
	const recordingToggle = pending(false, (_isPressed, askedAt) =>
		isExpected("note-recording-toggle-pending", askedAt),
	);

	const loadControlPanel = async () => {
		const window = manager.controlPanelWindow;
		if (!window) return;
		clearTimeout(splashTimer);
		splashTimer = setTimeout(growToPanel, SPLASH_LIMIT_MS);
		await pages.loadWindowContent(window, true);
	};

	const enterSplashWindowMode = (window: ShellWindow) => {
		splashWindowMode = true;
		setWorkspaceButtons(window, false);
		window.setMinimumSize(SPLASH_WINDOW_SIZE); // first: a smaller size would be refused
		window.setBounds(SPLASH_WINDOW_SIZE);
		window.center();
	};
	/** The model setup may have been opened while this window was loading, and would be covered. */
	const comeForward = (window: ShellWindow) => {
		const wizard = manager.modelWizardWindow;
		(wizard?.isVisible ? wizard : window).focus();
	};
	/** The page's splash is over. */
	const exitSplashWindowMode = () => {
		begunAt = Date.now();
		growToPanel();
	};
	const growToPanel = () => {
		clearTimeout(splashTimer);
		const window = manager.controlPanelWindow;
		if (!window || !splashWindowMode) return;
		splashWindowMode = false;
		if (isUnasked) window.hide();
		setWorkspaceButtons(window, true);
		window.setBounds(shrinkInto(shell.screen.matching(window.bounds).workArea, CONTROL_PANEL_SIZE));
		window.setMinimumSize(smallestSize(window.bounds)); // first it would give the window a size of its own
		window.center(); // there it stands when it is no longer maximised
		window.maximize();
		// Else the user has closed it meanwhile, or types in another program.
		if (window.isVisible && !window.isMinimized && shell.windows.focused()) comeForward(window);
	};
	/** Scaled, a small display has less room than the window would like to have. */
	const smallestSize = (bounds: Rect) => smallestWithin(shell.screen.matching(bounds).workArea);
	/** Else it would reach beyond a smaller display that it has come to, its buttons first. */
	const fitDisplay = () => {
		const window = manager.controlPanelWindow;
		if (window && !splashWindowMode && !preMeeting) window.setMinimumSize(smallestSize(window.bounds));
	};
	const setWorkspaceButtons = (window: ShellWindow, on: boolean) => {
		window.setResizable(on);
		window.setMinimizable(on);
		window.setMaximizable(on);
		window.setFullscreenable(on);
		if (isMac) window.setWindowButtonsVisible(on);
	};

	const hideControlPanelToTray = () => {
		const window = manager.controlPanelWindow;
		if (isMac || manager.hasTrayIcon()) window?.hide();
		else window?.minimize();
		if (isMac) shell.app.hideDock();
	};

	const watch = (window: ShellWindow) => {
		const { page } = window;
		const appear = () => {
			isEmpty = false;
			if (isMac) shell.app.showDock();
			if (isUnasked) window.showWithoutFocus();
			else window.show();
			if (!splashWindowMode) window.maximize();
			if (!isUnasked) comeForward(window);
		};
		const fallback = setTimeout(() => {
			if (!window.isVisible) appear();
		}, SHOW_FALLBACK_MS);
		const reload = () => inBackground(log, "Loading the control panel again", loadControlPanel);
		let crashTimer: NodeJS.Timeout | undefined;

		window.once("ready-to-show", () => {
			clearTimeout(fallback);
			appear();
		});
		for (const event of ["show", "restore", "moved", "resized"] as const) window.on(event, needs.onPlaced);
		window.on("close", (event) => {
			if (manager.isQuitting) return;
			event.preventDefault();
			hideControlPanelToTray();
		});
		for (const event of ["moved", "resized"] as const) window.on(event, fitDisplay);
		const stopFollowing = shell.screen.onChange(fitDisplay);
		window.on("closed", () => {
			stopFollowing();
			for (const timer of [fallback, crashTimer, splashTimer]) clearTimeout(timer);
			splashWindowMode = false;
			isEmpty = false;
			isUnasked = false;
		});
		window.on("show", () => {
			if (!page.isCrashed) return;
			log.error("Control panel crashed, reloading on show", undefined, "window");
			reload();
		});
		page.on("loaded", () => {
			begunAt = Number.POSITIVE_INFINITY;
			window.setTitle(i18nMain.t("window.controlPanelTitle"));
		});
		page.on("load-failed", ({ code, description, url, isMainFrame }) => {
			if (!isMainFrame || manager.isQuitting) return;
			clearTimeout(fallback);
			isEmpty = false;
			if (ctx.devServer.getAppFilePath(shell.app.appPath))
				pages.showLoadFailureDialog("Control panel", code, description, url);
			if (!window.isVisible) window.show();
		});
		page.on("process-gone", (details) => {
			if (!CRASHES.has(details.reason)) return;
			log.error("Control panel renderer process gone", details, "window");
			crashTimer = setTimeout(reload, CRASH_PAUSE_MS);
		});
	};

	const createControlPanelWindow = async () => {
		const open = manager.controlPanelWindow;
		isUnasked = false;
		if (open) {
			if (isEmpty) return; // it appears by itself
			if (open.isMinimized) open.restore();
			bringIntoReach(open, shell.screen);
			open.show();
			open.focus();
			return;
		}
		await openNew();
	};
	const openNew = async () => {
		const window = shell.windows.create(config.CONTROL_PANEL_CONFIG);
		ctx.hold("controlPanelWindow", window);
		isEmpty = true;
		enterSplashWindowMode(window);
		watch(window);
		needs.refreshAppMenu();
		await loadControlPanel();
	};

	/** False when there is no control panel to hear it. */
	const sendToControlPanel = <C extends keyof BridgeEvents>(channel: C, ...value: EventValue<C>): boolean => {
		const page = manager.controlPanelWindow?.page;
		if (!page) return false;
		const askedAt = Date.now();
		page.send(channel, value[0], () => isExpected(channel, askedAt));
		return true;
	};

	return {
		createControlPanelWindow,
		loadControlPanel,
		exitSplashWindowMode,
		hideControlPanelToTray,
		sendToControlPanel,

		getControlPanelSurface(): ControlPanelSurface {
			const window = manager.controlPanelWindow;
			return {
				exists: window !== null,
				visible: window?.isVisible ?? false,
				minimized: window?.isMinimized ?? false,
				focused: window?.isFocused ?? false,
			};
		},

		/** Beside the call; narrower than the window may otherwise become. */
		snapControlPanelToMeetingMode(): void {
			const window = manager.controlPanelWindow;
			if (!window) return;
			growToPanel(); // else the splash's end would maximise the window again
			preMeeting ??= { bounds: window.bounds, isMaximized: window.isMaximized };
			const bounds = meetingModeBounds(shell.screen.primary().workArea);
			window.unmaximize();
			window.setMinimumSize(smallestWithin(bounds));
			window.setBounds(bounds);
			window.focus();
		},
		restoreControlPanelFromMeetingMode(): void {
			const window = manager.controlPanelWindow;
			if (!window) return;
			window.unmaximize();
			window.setMinimumSize(smallestSize(window.bounds));
			window.setBounds(preMeeting?.bounds ?? CONTROL_PANEL_SIZE);
			if (!preMeeting) window.center();
			else if (preMeeting.isMaximized) window.maximize();
			preMeeting = null;
		},

		/** The page takes what is pending when it begins and at each such message, so nothing is lost or done twice. */
		async queueMeetingNoteNavigation(navigation: MeetingNoteNavigation): Promise<void> {
			noteNavigation.put(navigation);
			if (navigation.trigger !== "calendar-auto") await createControlPanelWindow();
			else if (!manager.controlPanelWindow) {
				isUnasked = true;
				await openNew();
			}
			sendToControlPanel("meeting-note-navigation-pending");
		},
		consumePendingMeetingNoteNavigation: noteNavigation.take,
		/** An open control panel stays where it is: the hotkey is usually pressed during a call in another program. */
		async queueNoteRecordingToggle(): Promise<void> {
			recordingToggle.put(true);
			if (!manager.controlPanelWindow) await createControlPanelWindow();
			sendToControlPanel("note-recording-toggle-pending");
		},
		consumePendingNoteRecordingToggle: recordingToggle.take,

		async openSettings(): Promise<void> {
			await createControlPanelWindow();
			sendToControlPanel("show-settings");
		},
		async openTranscriptionSettings(): Promise<void> {
			await createControlPanelWindow();
			sendToControlPanel("show-settings", "transcription");
		},
	};
};
