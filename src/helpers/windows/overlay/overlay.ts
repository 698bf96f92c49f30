import { setTimeout as pause } from "node:timers/promises";
import { i18nMain } from "#helpers/app/i18nMain.ts";
import { keepOnScreen } from "#helpers/windows/keepOnScreen.ts";
import type { Pages } from "#helpers/windows/pages.ts";
import { sendEvent } from "#helpers/windows/sendEvent.ts";
import { MAIN_WINDOW_SIZE_LIMITS, WINDOW_SIZES } from "#helpers/windows/windowConfig.ts";
import type { WindowsContext } from "#helpers/windows/windowsContext.ts";
import type { OverlayHitRect, OverlaySize, PanelStartPosition } from "#types/settings.ts";
import type { Display, Rect, Remover, ShellWindow, Size } from "#types/shell.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { hitRectOnScreen } from "#utils/windows/overlayPointer.ts";
import { getOverlaySizeScale, isOverlaySize } from "#utils/windows/overlaySize.ts";
import {
	centreOf,
	clampSize,
	getMainWindowPosition,
	isSameRect,
	keepInside,
	resizeAnchored,
} from "#utils/windows/placement.ts";
import { DragManager, type WindowOutcome } from "./dragManager.ts";
import { PointerWatch } from "./pointerWatch.ts";

/** The page may never report that it can be shown. */
const SHOW_FALLBACK_MS = 10_000;
const DEV_RELOAD_PAUSE_MS = 2000;
const OVERLAY_ACTIVATION_GRACE_MS = 1000;
/** Displays that are connected or rearranged get their final work areas in several steps. */
const DISPLAYS_SETTLE_MS = 300;
const NO_WINDOW = { success: false, message: "Window not available" };

type Resized = WindowOutcome & { bounds?: Rect };

interface OverlayNeeds {
	/** Once its page has loaded. */
	registerHotkey(overlay: ShellWindow): Promise<void>;
	refreshAppMenu(): void;
	/** Its menu opens or closes. */
	onMenu(isOpen: boolean): void;
	/** Milliseconds of a clock that nobody sets. */
	now(): number;
}
export type Overlay = ReturnType<typeof overlay>;

/** The small window with the dictation pill. It floats above everything and lets clicks through beside the pill. */
export const overlay = (ctx: WindowsContext, pages: Pages, needs: OverlayNeeds) => {
	const { shell, config, manager, platform, log } = ctx;
	const drag = new DragManager(shell, log);
	let anchor: PanelStartPosition = "bottom-right";
	let size: OverlaySize = "medium";
	let isAutoHidden = false;
	/** Its page can say so before the window could be shown for the first time. */
	let isHeldBack = false;
	/** The first run keeps it back. */
	let wasShown = false;
	let lastInteractionAt = Number.NEGATIVE_INFINITY;
	let hitReport: OverlayHitRect | null = null;
	/** At the edge of a screen a menu or a notice moves the pill only for as long as it is open. */
	let moved: { from: Rect; to: Rect } | null = null;
	/** Its page needs the mouse wherever the pointer is: something is open, or being dragged. */
	let needsMouse = false;

	const pointerWatch = new PointerWatch(
		() => shell.screen.cursor(),
		() => {
			const window = manager.mainWindow;
			return window?.isVisible ? hitRectOnScreen(window.bounds, hitReport, anchor) : null;
		},
		(inside) => {
			takeMouse();
			sendEvent(manager.mainWindow?.page, "overlay-pointer", { inside });
		},
		ctx.isWayland,
	);

	const markOverlayInteraction = () => {
		lastInteractionAt = needs.now();
	};

	const enforceMainWindowOnTop = () => {
		if (manager.mainWindow) config.setupAlwaysOnTop(manager.mainWindow);
	};

	/** Where it stood by itself, it does so on the displays of now, too. */
	const followDisplays = (window: ShellWindow): Remover => {
		const isAtHome = ({ workArea }: Display) =>
			isSameRect(getMainWindowPosition(workArea, window.bounds, anchor), window.bounds);
		let displays = shell.screen.displays();
		let change: { wasAtHome: boolean; timer?: NodeJS.Timeout } | null = null;
		const settle = () => {
			const { workArea } = shell.screen.nearest(centreOf(window.bounds));
			if (change?.wasAtHome) window.setBounds(getMainWindowPosition(workArea, window.bounds, anchor));
			else keepOnScreen(window, shell.screen);
			displays = shell.screen.displays();
			change = null;
		};
		const stop = shell.screen.onChange(() => {
			change ??= { wasAtHome: displays.some(isAtHome) };
			clearTimeout(change.timer);
			change.timer = setTimeout(settle, DISPLAYS_SETTLE_MS);
		});
		return () => {
			stop();
			clearTimeout(change?.timer);
		};
	};

	/** On the display where the user is. A place on it that the user has dragged the overlay to is kept. */
	const moveToCursorDisplay = (window: ShellWindow) => {
		const wanted = shell.screen.nearest(shell.screen.cursor());
		if (shell.screen.nearest(centreOf(window.bounds)).id === wanted.id) keepOnScreen(window, shell.screen);
		else window.setBounds(getMainWindowPosition(wanted.workArea, window.bounds, anchor));
	};

	/** Answers whether it was hidden before. */
	const showDictationPanel = ({ focus = false }: { focus?: boolean } = {}): boolean => {
		const window = manager.mainWindow;
		if (!window || ctx.isForceUpdateLocked()) return false;
		const wasHidden = !window.isVisible || window.isMinimized;
		wasShown = true;
		if (wasHidden) moveToCursorDisplay(window);
		if (window.isMinimized) window.restore();
		if (!window.isVisible) window.showWithoutFocus();
		else enforceMainWindowOnTop(); // a window manager that was started anew has put it below the others
		if (focus) window.focus();
		return wasHidden;
	};

	/**
	 * What looks as if it could be pressed can be: the pill has the mouse before its page hears of the pointer. Only macOS takes
	 * clicks where nothing is to be seen.
	 */
	const takeMouse = () => {
		const isTaken = needsMouse || pointerWatch.isInside;
		// macOS takes the click on the overlay for an activation of the application.
		if (isTaken) markOverlayInteraction();
		manager.mainWindow?.setClickThrough(!isTaken && platform === "darwin");
	};
	const setMainWindowInteractivity = (isNeeded: boolean) => {
		needsMouse = isNeeded;
		takeMouse();
	};

	const resizeTo = (wanted: Size): Resized => {
		const window = manager.mainWindow;
		if (!window) return NO_WINDOW;
		const { bounds } = window;
		if (drag.isDragActive()) return { success: true, bounds }; // it is held at a place of its own
		const before = moved && isSameRect(moved.to, bounds) ? moved.from : bounds;
		const { workArea } = shell.screen.nearest({ x: centreOf(bounds).x, y: bounds.y + bounds.height - 1 });
		const free = resizeAnchored(before, wanted, anchor);
		const resized = keepInside(free, workArea);
		moved = { from: free, to: resized };
		if (!isSameRect(resized, bounds)) window.setBounds(resized);
		return { success: true, bounds: resized };
	};

	const loadMainWindow = async () => {
		if (manager.mainWindow) await pages.loadWindowContent(manager.mainWindow);
	};

	const watch = (window: ShellWindow) => {
		isHeldBack = false;
		const showUnlessHidden = () => {
			if (!window.isVisible && !isAutoHidden && !isHeldBack) showDictationPanel();
		};
		const fallback = setTimeout(showUnlessHidden, SHOW_FALLBACK_MS);
		window.once("ready-to-show", () => {
			clearTimeout(fallback);
			enforceMainWindowOnTop();
			showUnlessHidden();
		});
		window.on("show", enforceMainWindowOnTop);
		// It has an entry that shows or hides the overlay.
		for (const event of ["show", "hide", "minimize", "restore"] as const)
			window.on(event, needs.refreshAppMenu);
		window.on("focus", enforceMainWindowOnTop);
		const stopFollowing = followDisplays(window);
		window.on("closed", () => {
			stopFollowing();
			clearTimeout(fallback);
			drag.cleanup();
			pointerWatch.stop();
		});
		window.page.on("loaded", () => {
			window.setTitle(i18nMain.t("window.voiceRecorderTitle"));
			enforceMainWindowOnTop();
		});
		window.page.on("load-failed", ({ code, description, url, isMainFrame }) => {
			if (!isMainFrame || manager.isQuitting) return;
			if (ctx.devServer.getAppFilePath(shell.app.appPath))
				pages.showLoadFailureDialog("Dictation panel", code, description, url);
			else inBackground(log, "Loading the overlay again", retryDevServer);
		});
	};
	const retryDevServer = async () => {
		await pause(DEV_RELOAD_PAUSE_MS);
		if (await ctx.devServer.waitForDevServer()) await loadMainWindow();
	};

	return {
		async createMainWindow(): Promise<void> {
			const { workArea } = shell.screen.nearest(shell.screen.cursor());
			const place = getMainWindowPosition(workArea, getOverlaySizeScale(size).windowBase, anchor);
			const window = shell.windows.create({ ...config.MAIN_WINDOW_CONFIG, ...place });
			ctx.hold("mainWindow", window);
			setMainWindowInteractivity(false);
			watch(window);
			await loadMainWindow();
			await needs.registerHotkey(window);
			drag.setTargetWindow(window);
			needs.refreshAppMenu();
		},
		loadMainWindow,

		setMainWindowInteractivity,
		setMainWindowFocusable(focusable: boolean): WindowOutcome {
			const window = manager.mainWindow;
			if (!window) return NO_WINDOW;
			window.setFocusable(focusable);
			needs.onMenu(focusable);
			if (focusable) {
				markOverlayInteraction();
				window.focus();
			}
			return { success: true };
		},

		resizeMainWindow: (sizeKey: string): Resized =>
			resizeTo(
				Object.hasOwn(WINDOW_SIZES, sizeKey)
					? WINDOW_SIZES[sizeKey as keyof typeof WINDOW_SIZES]
					: WINDOW_SIZES.BASE,
			),
		/** By what the page has measured. */
		resizeMainWindowBounds(width: number, height: number): Resized {
			const wanted = clampSize({ width, height }, MAIN_WINDOW_SIZE_LIMITS);
			return wanted ? resizeTo(wanted) : { success: false, message: "Not a size" };
		},
		setPanelStartPosition(position?: string): void {
			anchor = position === "bottom-left" || position === "center" ? position : "bottom-right";
			const window = manager.mainWindow;
			if (!window) return;
			const { workArea } = shell.screen.nearest(centreOf(window.bounds));
			window.setBounds(getMainWindowPosition(workArea, window.bounds, anchor));
		},
		/** For the next overlay. An open one is resized by its page. */
		setOverlaySize(wanted: string): void {
			size = isOverlaySize(wanted) ? wanted : "medium";
		},
		setFloatingIconAutoHide(enabled: boolean): void {
			isAutoHidden = Boolean(enabled);
		},

		showDictationPanel,
		/** Whoever has hidden it and starts the application again misses it: not every desktop has a tray for that. */
		bringBackDictationPanel(): void {
			if (wasShown && !isAutoHidden) showDictationPanel();
			else enforceMainWindowOnTop();
		},
		hideDictationPanel(): void {
			isHeldBack = true;
			manager.mainWindow?.hide();
		},
		isDictationPanelVisible(): boolean {
			const window = manager.mainWindow;
			return window !== null && window.isVisible && !window.isMinimized;
		},
		enforceMainWindowOnTop,

		setOverlayHitRect(report: OverlayHitRect | null): void {
			hitReport = report;
			if (manager.mainWindow) pointerWatch.start();
		},
		markOverlayInteraction,
		isOverlayInteractionRecent: (withinMs = OVERLAY_ACTIVATION_GRACE_MS): boolean =>
			drag.isDragActive() || needs.now() - lastInteractionAt < withinMs,
		/** Where its page was pressed. */
		startWindowDrag(pressed: OverlayHitRect): Promise<WindowOutcome> {
			markOverlayInteraction();
			const { mainWindow } = manager;
			const place = mainWindow && hitRectOnScreen(mainWindow.bounds, pressed, anchor);
			return drag.startWindowDrag(place ?? shell.screen.cursor());
		},
		stopWindowDrag(): Promise<WindowOutcome> {
			markOverlayInteraction();
			return drag.stopWindowDrag();
		},
	};
};
