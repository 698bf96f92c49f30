/*
 * Builds the parts of the shell and connects them, while opening the desktop and starting the
 * browser are left to callbacks that `App` gets. The desktop has to come first, because opening it
 * can add a switch for the browser and decides whether native windows can be watched. Until then a
 * placeholder stands in for it, so other parts receive functions or getters that look up the
 * current desktop at each use. Many parts need each other; they do so through closures that may
 * only run once `createShell` has passed the declarations they name.
 */
import { existsSync, readFileSync } from "node:fs";
import { join, resolve } from "node:path";
import type { Shell, ShellDialogs, ShellSession } from "#types/shell.ts";
import { withoutSecrets } from "#utils/app/secretVariables.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import { App } from "./app.ts";
import { Browser } from "./browser/browser.ts";
import { findBrowsers } from "./browser/findBrowsers.ts";
import { keepStorage, serveStorageCopy } from "./browser/keptStorage.ts";
import { serveFromServer, servePageFiles } from "./browser/pageFiles.ts";
import { WebSession } from "./browser/webSession.ts";
import type { Desktop } from "./desktop/desktop.ts";
import { createNoDesktop } from "./desktop/none.ts";
import { scaledDesktop } from "./desktop/scaledDesktop.ts";
import { createX11Desktop } from "./desktop/x11/createX11Desktop.ts";
import { DesktopEntries } from "./desktopEntries.ts";
import { Messages } from "./messages/messages.ts";
import { answerFetches } from "./messages/pageFetch.ts";
import { createAsker } from "./services/askInWindow.ts";
import { createCommandRunner } from "./services/commandRunner.ts";
import { createServices } from "./services/createServices.ts";
import { type DialogWords, ENGLISH } from "./services/fileChoosers.ts";
import { answerPages } from "./windows/pageRequests.ts";
import { createWindowCommands } from "./windows/windowCommands.ts";
import { Windows } from "./windows/windows.ts";

const APP_NAME = "Corvalen";
/** Where a menu bar would be, below the title bar. */
const MENU_PLACE = { x: 8, y: 44 };
/** What a page tells arrives that much later, at most. */
const MESSAGE_MS = 100;

/**
 * Platform, environment, arguments and the way to exit come from the caller, not from `process`,
 * so that a shell can be built for other surroundings. Only the path of the executable and the
 * error stream are taken from `process` directly.
 */
export interface ShellOptions {
	platform: NodeJS.Platform;
	environment: NodeJS.ProcessEnv;
	argv: string[];
	version: string;
	packaged: boolean;
	paths: {
		app: string;
		resources: string | null;
		appData: string;
		/** Folder of the built page. */
		page: string;
		/** The script that runs before every page. */
		bridge: string;
	};
	/** Plain values that the bridge script finds as `pageValues`. */
	pageValues?(): object;
	/** In development the page comes from here. */
	devServer?: string;
	log: Log;
	exitProcess(code: number): void;
	/** What our own dialogs say, in the user's language. */
	dialogWords?(): Promise<DialogWords>;
	/** The browser that draws them keeps failing: no window can be shown any more. */
	onWindowsLost(): void;
}

/** The desktop of the application. Parts that need the system's desktop answer properly once the app is ready. */
export function createShell(options: ShellOptions): Shell {
	const { platform, environment, paths, log } = options;
	// The command runner, the browser and the services get this reduced copy. `App`,
	// `DesktopEntries` and the search for browsers are handed the full environment.
	const childEnvironment = withoutSecrets(environment);
	const commands = createCommandRunner(childEnvironment);
	const onFault = (error: unknown) => log.error("The desktop shell failed", error);
	const iconFile = join(paths.app, "src", "assets", "icon.png");
	const icon = existsSync(iconFile) ? iconFile : null;
	// Replaced once the real desktop is open. Whoever stores this value early keeps the
	// placeholder, hence the many `() => desktop` below.
	let desktop: Desktop = createNoDesktop();
	let desktopOpened: Promise<void> | undefined;

	// The script's path is made absolute, so that the command doesn't depend on the folder it is
	// started from.
	const entries = new DesktopEntries({
		platform,
		environment,
		command: [process.execPath, resolve(options.argv[1] ?? paths.app)],
		icon,
		run: async (program, args) => (await commands.run(program, args, 3000)).code,
	});
	const app: App = new App(
		{
			...options,
			defaultApp: false,
			genericExecutable: !options.packaged, // by hand, with plain Node
			appPath: paths.app,
			resourcesPath: paths.resources,
			appDataPath: paths.appData,
		},
		{
			entries,
			onFault,
			exitProcess: options.exitProcess,
			// `windows`, like `services` and `browser` below, is declared further down. Calling
			// one of these functions while `createShell` is still above that declaration would
			// throw.
			closeWindows: () => windows.closeAll(),
			openDesktop: () => {
				// The promise is kept so that the browser's start can wait for the same opening.
				// If the desktop can't be opened, that wait fails too and no browser is started.
				desktopOpened = openDesktop().then((opened) => {
					desktop = opened;
				});
				// The services start at the same time and don't wait for the desktop; what they
				// ask of it meanwhile, the placeholder answers.
				return Promise.all([desktopOpened, services.start()]);
			},
			startBrowser: async () => {
				// Opening the desktop may append the scale switch, which must be there before the
				// browser starts.
				await desktopOpened;
				await browser.start();
				// The script runs in the first window there is; without a window the result is
				// undefined.
				keepStorage(profile(), async (script) => windows.all()[0]?.page.run(script));
			},
			end: async () => {
				// The desktop is closed last, since the browser's windows and the services make
				// use of it.
				await browser.end();
				services.close();
				await desktop.close();
			},
			endNow: () => browser.endNow(),
			gpuInfo: async () => {
				return (await browser.call("SystemInfo.getInfo")).gpu;
			},
		},
	);
	const openDesktop = async (): Promise<Desktop> => {
		if (platform !== "linux") return createNoDesktop();
		// With neither variable set the start fails. With Wayland alone the placeholder stays, and
		// with `DISPLAY` set X11 is used, even if Wayland is there as well.
		if (!environment.DISPLAY && !environment.WAYLAND_DISPLAY) {
			throw new Error("There is no screen: neither DISPLAY nor WAYLAND_DISPLAY is set.");
		}
		if (!environment.DISPLAY) return createNoDesktop();
		// The toolkit's scale falls back to 1 when `GDK_SCALE` is missing, not a number or 0.
		const x11 = await createX11Desktop({
			log,
			display: environment.DISPLAY,
			toolkitScale: Number(environment.GDK_SCALE) || 1,
			readIcon: () => (icon === null ? null : readFileSync(icon)),
			onLost: () => app.quit(),
		});
		// Browser and desktop must use the same factor. With 2, a window of 300 x 200 covers 600 x
		// 400 pixels.
		const factor = x11.screen.primary().scaleFactor;
		// Else the browser would follow a change of the desktop's scaling, of which nothing here knows.
		app.appendSwitch("force-device-scale-factor", String(factor));
		return scaledDesktop(x11, factor);
	};

	// Worked out at each use, so that it follows `app.dataPath` instead of freezing its value at
	// this point.
	const profile = () => resolve(app.dataPath, "browser");
	const browser = new Browser({
		programs: () => findBrowsers(platform, environment),
		profile,
		environment: childEnvironment,
		switches: app.switches,
		prepare: async (started) => {
			// The placeholder has no native windows, so without this wait the browser could go
			// unwatched. Watching comes before the permissions, whose answers take time in which
			// windows might appear.
			await desktopOpened;
			desktop.nativeWindows?.watchBrowser(started.pid ?? 0);
			await session.grantPermissions();
		},
		onFault,
	});
	browser.events.on("given-up", (error) => {
		log.error("The windows can't be shown any more", error);
		options.onWindowsLost();
	});
	// A development server, if given, takes the place of the built files. Either way
	// `serveStorageCopy` is put around it, and media folders are looked up before both.
	const serve = options.devServer ? serveFromServer(options.devServer) : servePageFiles(paths.page);
	const session: ShellSession & WebSession = new WebSession(
		browser,
		serveStorageCopy(profile, serve),
		(target, frame, url) => windows.mayLeave(target, frame, url),
		onFault,
	);
	const messages = new Messages(onFault);
	const windows = new Windows({
		browser,
		session,
		messages,
		desktop: () => desktop,
		ready: () => app.whenReady(),
		bridgeFile: paths.bridge,
		pageValues: () => options.pageValues?.() ?? {},
		className: () => entries.className,
		onPage: (page) => app.events.emit("page-created", page),
		onFocus: (window) => app.events.emit("window-focus", window),
		onAllClosed: () => app.allWindowsClosed(),
		// The word for cancelling is fetched for each question, before the dialog opens. `askUser`
		// here is the function at the end of the file, not this member.
		askUser: async (question) => askUser(services.dialogs, question, (await words()).cancel),
		log,
	});
	// English only stands in when no `dialogWords` was given; if that function fails, the failure
	// reaches whoever asked for the words.
	const words = async () => (await options.dialogWords?.()) ?? ENGLISH;

	const services = createServices({
		platform,
		env: childEnvironment,
		log,
		commands,
		appName: APP_NAME,
		desktopEntry: () => entries.name,
		version: options.version,
		askInWindow: createAsker(
			(window) => windows.createDialog(window),
			() => windows.all(),
			() => desktop.screen,
		),
		words,
		windowCommands: createWindowCommands(browser, () => desktop, log),
		quit: () => app.quit(),
		printError: (text) => void process.stderr.write(text),
	});
	answerPages({
		messages,
		windowOf: (page) => windows.of(page),
		screen: () => desktop.screen,
		pressKey: (window, press) => void services.menus.press(window, press),
		pressMenuKey: (window, heldMs) => {
			// Without any shortcut so far the time is minus infinity, which is never recent.
			const { lastPressedAt = Number.NEGATIVE_INFINITY } = desktop.shortcuts;
			// A shortcut pressed while the key was held means that the key belonged to it, and no
			// menu should open. With the time at 10000 and the key held for 300 ms the limit is
			// 10000 - 300 - 100 = 9600: a shortcut at 9650 suppresses the menu, one at 9500
			// doesn't.
			const isPartOfHotkey = lastPressedAt > performance.now() - heldMs - MESSAGE_MS;
			if (platform === "darwin" || isPartOfHotkey) return;
			inBackground(log, "The application menu", services.menus.openApplicationMenu(window, MENU_PLACE));
		},
	});

	answerFetches(messages);

	// These objects stay the same for the shell's whole life and can be handed out directly,
	// unlike the parts of the desktop.
	const { tray, notifications, keychain, system, dialogs, menus } = services;
	return {
		app,
		windows,
		messages,
		session,
		tray,
		notifications,
		keychain,
		system,
		dialogs,
		menus,
		// A getter, as are the next three: a plain property would hold on to the placeholder's
		// screen after the real desktop has opened. Callers shouldn't store the result before the
		// app is ready either.
		get screen() {
			return desktop.screen;
		},
		get input() {
			return desktop.input;
		},
		get shortcuts() {
			return desktop.shortcuts;
		},
		get clipboard() {
			return desktop.clipboard;
		},
	};
}

/** `alert` only has something to say, `confirm` wants an answer. */
async function askUser(
	dialogs: ShellDialogs,
	{ type, message }: { type: string; message: string },
	cancelText: string,
): Promise<boolean> {
	// Only button 0 counts as yes. `cancelId` is the last button: 1 for a question, but 0 for an
	// alert, where OK is the only one and cancelling amounts to the same.
	const buttons = type === "alert" ? ["OK"] : ["OK", cancelText];
	return (await dialogs.message({ title: APP_NAME, message, buttons, cancelId: buttons.length - 1 })) === 0;
}
