/**
 * The desktop as the application sees it: windows, pages, messages and the services of the system.
 * `src/shell` is the only place that knows how these are made. Everything that asks the browser, the X server
 * or the session bus answers a promise; pointer, displays and window state are kept up to date and read at once.
 */
export interface Point {
	x: number;
	y: number;
}
export interface Size {
	width: number;
	height: number;
}
export interface Rect extends Point, Size {}
/** Takes a listener back. Calling it twice does nothing. */
export type Remover = () => void;

export interface Shell {
	app: ShellApp;
	windows: ShellWindows;
	messages: ShellMessages;
	session: ShellSession;
	dialogs: ShellDialogs;
	menus: ShellMenus;
	tray: ShellTrayFactory;
	notifications: ShellNotifications;
	shortcuts: ShellShortcuts;
	clipboard: ShellClipboard;
	screen: ShellScreen;
	input: ShellInput;
	keychain: ShellKeychain;
	system: ShellSystem;
}

// ---- application

export interface CancellableEvent {
	preventDefault(): void;
}
export interface AppEvents {
	/** Default handling is always cancelled; can come before ready. */
	"open-url": [event: CancellableEvent, url: string];
	/** Only in the process that holds the instance lock. */
	"second-instance": [argv: string[]];
	"window-all-closed": [];
	"window-focus": [window: ShellWindow];
	activate: [];
	/** No event when an installer raises it: then it can't be cancelled. */
	"before-quit": [event: CancellableEvent | undefined];
	quit: [];
	/** Every page, also of child windows, before its first navigation. */
	"page-created": [page: ShellPage];
	resume: [];
}
export interface ShellApp {
	/** Readable at module load, before ready. */
	readonly packaged: boolean;
	readonly defaultApp: boolean;
	readonly genericExecutable: boolean;
	readonly platform: string;
	readonly version: string;
	readonly shellVersion: string;
	readonly appPath: string;
	readonly resourcesPath: string | null;
	readonly appDataPath: string;
	/** Set once at module load; the browser profile is its folder `browser`. */
	dataPath: string;
	isReady(): boolean;
	/** Everything but windows works: the browser may still be starting. */
	whenDesktopReady(): Promise<unknown>;
	/** Starts the browser. Rejects with a message for people when none can be started. */
	whenReady(): Promise<void>;
	appendSwitch(name: string, value?: string): void;
	setDesktopEntry(name: string): void;
	setUserModelId(id: string): void;
	setName(name: string): void;
	setDockIcon(image: ShellImage): void;
	showDock(): void;
	hideDock(): void;
	setAbout(about: { name: string; version: string; iconPath: string }): void;
	/** Synchronous: `false` means that the command line was handed over and the caller exits. */
	requestInstanceLock(): boolean;
	registerScheme(scheme: string, executable?: string, args?: string[]): Promise<boolean>;
	opensAtLogin(): boolean;
	setLogin(options: { open: boolean; hidden: true }): void;
	/** Raises `before-quit` in its cancellable form, closes every window, ends the browser. */
	quit(): void;
	/** Ends at once: no further quit events, process-exit listeners run. */
	exit(code: number): void;
	gpuInfo(): Promise<{
		devices: {
			vendorId: number;
			deviceId: number;
			vendorString: string;
			deviceString: string;
			active?: boolean;
		}[];
	}>;
	/** Listeners are called in order of registration. */
	on<E extends keyof AppEvents>(event: E, listener: (...args: AppEvents[E]) => void): Remover;
}

// ---- windows and pages

export type WindowType = "normal" | "toolbar" | "panel";
export interface WindowOptions extends Size {
	x?: number;
	y?: number;
	minWidth?: number;
	minHeight?: number;
	title?: string;
	transparent?: boolean;
	backgroundColor?: string;
	alwaysOnTop?: boolean;
	resizable?: boolean;
	skipTaskbar?: boolean;
	focusable?: boolean;
	allWorkspaces?: boolean;
	fullscreenable?: boolean;
	minimizable?: boolean;
	maximizable?: boolean;
	closable?: boolean;
	hasShadow?: boolean;
	acceptFirstMouse?: boolean;
	type?: WindowType;
	/** macOS: where the system's own window buttons stand. */
	titleBarButtons?: Point;
	spellcheck?: boolean;
	devTools?: boolean;
}
export interface WindowEvents {
	/** Once; may never come. */
	"ready-to-show": [];
	show: [];
	hide: [];
	focus: [];
	blur: [];
	minimize: [];
	restore: [];
	close: [event: CancellableEvent];
	closed: [];
	/** End of a move and end of a resize. */
	moved: [];
	resized: [];
}
export interface ShellWindow {
	readonly id: number;
	readonly page: ShellPage;
	readonly isDestroyed: boolean;
	readonly isVisible: boolean;
	readonly isFocused: boolean;
	readonly isMinimized: boolean;
	readonly isMaximized: boolean;
	readonly bounds: Rect;
	/** Shows and focuses, where the window may take the focus. */
	show(): void;
	showWithoutFocus(): void;
	hide(): void;
	focus(): void;
	/** Gives the focus back to the window that had it before. */
	blur(): void;
	minimize(): void;
	restore(): void;
	maximize(): void;
	unmaximize(): void;
	center(): void;
	/** Raises the cancellable `close`. */
	close(): void;
	destroy(): void;
	setTitle(title: string): void;
	/** Missing sides stay as they are; a size below the minimum is clamped. */
	setBounds(bounds: Partial<Rect>, options?: { animate: boolean }): void;
	setMinimumSize(size: Size): void;
	setResizable(on: boolean): void;
	setMinimizable(on: boolean): void;
	setMaximizable(on: boolean): void;
	setFullscreenable(on: boolean): void;
	/** While a transparent window may take the keyboard, a real browser window stands in its place. */
	setFocusable(on: boolean): void;
	setAlwaysOnTop(
		on: boolean,
		level?: "floating" | "pop-up-menu" | "screen-saver",
		relativeLevel?: number,
	): void;
	setAllWorkspaces(on: boolean): void;
	setWindowButtonsVisible(on: boolean): void;
	/** The page goes on hearing pointer movement while clicks pass to the window below. */
	setClickThrough(on: boolean): void;
	/** Drops all close guards, so that quit-and-install really closes the window. */
	dropCloseGuards(): void;
	on<E extends keyof WindowEvents>(event: E, listener: (...args: WindowEvents[E]) => void): Remover;
	once<E extends keyof WindowEvents>(event: E, listener: (...args: WindowEvents[E]) => void): Remover;
}
export interface ShellWindows {
	/** Every window is frameless and created hidden. */
	create(options: WindowOptions): ShellWindow;
	/** Live windows in the order of their creation. */
	all(): ShellWindow[];
	of(page: ShellPage): ShellWindow | null;
	focused(): ShellWindow | null;
	/**
	 * To the page of every live window but one, at hardly more than the cost of one. It waits for nobody: a page reads how
	 * things stand when it begins, and would hear older news after it.
	 */
	broadcast(channel: string, value?: unknown, except?: ShellPage): void;
}

export interface PageEvents {
	/** Each time the main frame has loaded. */
	loaded: [];
	/** Its screen stands. */
	listening: [];
	"load-failed": [failure: { code: number; description: string; url: string; isMainFrame: boolean }];
	/** The reason is "crashed", "killed", "oom" or the browser's own word. */
	"process-gone": [details: { reason: string; exitCode: number }];
	destroyed: [];
}
export interface PageGuard {
	navigate(url: string): "allow" | "cancel";
	newWindow(url: string): "deny";
}
export interface ShellPage {
	/** Comparable and never used again: fan-outs skip the sender by it. */
	readonly id: number;
	readonly url: string;
	readonly isLoadingMainFrame: boolean;
	readonly isCrashed: boolean;
	/** For another page, or because its window closes: it may still have to save something. */
	readonly isLeaving: boolean;
	readonly isDestroyed: boolean;
	/** Completes when the main frame has loaded, rejects when it can't. */
	load(url: string): Promise<void>;
	/** A page of the application: its query picks the kind of window. */
	loadApp(query?: Record<string, string>): Promise<void>;
	reload(): void;
	/**
	 * One value or none. It waits until somebody in the page listens to the channel, or the page's screen stands; after a
	 * crash or a reload, in the new document. Then it is dropped unless it is still wanted.
	 */
	send(channel: string, value?: unknown, isStillWanted?: () => boolean): void;
	/** Undefined when nobody in the page answers, at once if that is known, else after the limit. Never rejects. */
	ask(channel: string, args: unknown[], limitMs: number): Promise<unknown>;
	run(script: string): Promise<unknown>;
	guard(guard: PageGuard): void;
	on<E extends keyof PageEvents>(event: E, listener: (...args: PageEvents[E]) => void): Remover;
	once<E extends keyof PageEvents>(event: E, listener: (...args: PageEvents[E]) => void): Remover;
}

// ---- messages

export type RequestHandler = (page: ShellPage, ...args: never[]) => unknown;
export interface ShellMessages {
	/** One handler a channel; a second registration throws. What it throws reaches the window with message and `code`. */
	handle(channel: string, handler: RequestHandler): Remover;
	/** Several listeners a channel, called in order of registration. */
	on(channel: string, listener: (page: ShellPage, ...args: never[]) => void): Remover;
}

export interface ShellSession {
	/** Set on every response, replacing a header of any letter case. */
	setContentSecurityPolicy(policy: string): void;
	cookies(url: string): Promise<{ name: string; value: string }[]>;
	clearCookies(): Promise<void>;
	/** Clears the storage that all windows share. */
	clearStorage(): Promise<void>;
	/** Answers `/folder/name` in all windows, as much of it at a time as a player wants. */
	serveMedia(folder: string, open: (name: string) => Promise<PageMedia | null>): void;
}
export interface PageMedia {
	type: string;
	size: number;
	/** `end` is the first byte behind it. */
	read(start: number, end: number): Promise<Uint8Array>;
}

// ---- dialogs, menus, tray, notifications

export interface MessageBoxOptions {
	type?: "info" | "warning" | "error" | "question";
	title?: string;
	message: string;
	detail?: string;
	buttons?: string[];
	defaultId?: number;
	cancelId?: number;
	/** It comes by itself: whoever types elsewhere goes on, and answers nothing by it. */
	isUnasked?: boolean;
	/** Where it stands, for whoever only hears of it. */
	place?: string;
	/** Its abort takes the question away, as if it were cancelled. */
	signal?: AbortSignal;
}
export interface ShellDialogs {
	/** Works before any window exists. Resolves once the user has closed it. */
	errorBox(title: string, text: string): Promise<void>;
	message(options: MessageBoxOptions): Promise<number>;
	/** A cancelled dialog answers null. */
	save(options: {
		defaultName: string;
		filters?: { name: string; extensions: string[] }[];
	}): Promise<string | null>;
	openFile(options?: { filters?: { name: string; extensions: string[] }[] }): Promise<string | null>;
	openFolder(options?: { title?: string; defaultPath?: string }): Promise<string | null>;
	/** Somebody is choosing a file: the window behind seems left. */
	isChoosing(): boolean;
}

export type MenuRole =
	| "about"
	| "services"
	| "hide"
	| "hideOthers"
	| "unhide"
	| "quit"
	| "close"
	| "minimize"
	| "undo"
	| "redo"
	| "cut"
	| "copy"
	| "paste"
	| "selectAll"
	| "resetZoom"
	| "zoomIn"
	| "zoomOut"
	| "togglefullscreen"
	| "reload"
	| "toggleDevTools"
	| "windowMenu";
export interface MenuItem {
	label?: string;
	role?: MenuRole;
	type?: "normal" | "separator" | "radio" | "checkbox" | "submenu";
	isChecked?: boolean;
	isEnabled?: boolean;
	submenu?: MenuItem[];
	/** "Shift+CmdOrCtrl+N" */
	accelerator?: string;
	/** False: the accelerator is only drawn. */
	registersAccelerator?: boolean;
	click?: () => void;
}
export interface ShellMenus {
	/** Installs the whole application menu; null takes it away. Accelerators act in every window of ours. */
	setApplicationMenu(items: MenuItem[] | null): void;
	/** Opens the application menu at a window's own menu button. */
	openApplicationMenu(window: ShellWindow, at: Point): Promise<void>;
}

export interface ShellImage {
	readonly isEmpty: boolean;
	readonly png: Uint8Array;
	readonly isTemplate?: boolean;
}
export interface ShellTray {
	setImage(image: ShellImage): void;
	setToolTip(text: string): void;
	setMenu(items: MenuItem[]): void;
	on(event: "click" | "destroyed", listener: () => void): Remover;
	destroy(): void;
}
export interface ShellTrayFactory {
	/** False where no tray host runs, as on a plain GNOME desktop. Changes when a host comes or goes. */
	isAvailable(): boolean;
	onAvailabilityChange(listener: (isAvailable: boolean) => void): Remover;
	create(image: ShellImage): Promise<ShellTray>;
}
export interface ShellNotifications {
	isSupported(): Promise<boolean>;
	show(options: { title: string; body: string; onClick?: () => void }): Promise<{ close(): void }>;
}

// ---- keys, clipboard, screen, input

export interface ShellShortcuts {
	/** False when another program holds the key; rejects on a text that names no key. */
	register(accelerator: string, onPress: () => void): Promise<boolean>;
	unregister(accelerator: string): Promise<void>;
	unregisterAll(): Promise<void>;
	/** Held by this application. */
	isRegistered(accelerator: string): boolean;
	/** The same with the name that its key has on an American keyboard, for those who know keys by their place. */
	byPlace?(accelerator: string): string;
}

export interface ClipboardFormat {
	/** A MIME type; plain text is "text/plain;charset=utf-8". */
	type: string;
	bytes: Uint8Array;
}
/** What was written stays ours until another program takes the clipboard over. */
export interface ClipboardOwnership {
	/** False once another program has taken the clipboard. */
	isStillHeld(): Promise<boolean>;
	/**
	 * Resolves when a program has fetched the content, or false after the time limit. With a window only its program
	 * counts: clipboard histories fetch everything at once.
	 */
	fetched(timeoutMs: number, byWindowId?: number): Promise<boolean>;
	/** The program of that window gets it until it has fetched it, whatever others get by then. Answers how to end that. */
	keepFor?(windowId: number): Remover;
}
export type ClipboardSelection = "clipboard" | "primary";
export interface ShellClipboard {
	isAvailable(): boolean;
	/** Every format as bytes, within a total size and time; what doesn't fit is left out. */
	read(options?: {
		selection?: ClipboardSelection;
		maxBytes?: number;
		timeoutMs?: number;
		/** The next read gets this as well, unless something else is copied before it. */
		isAhead?: boolean;
	}): Promise<ClipboardFormat[]>;
	write(
		formats: ClipboardFormat[],
		options?: { selection?: ClipboardSelection },
	): Promise<ClipboardOwnership>;
	readText(selection?: ClipboardSelection): Promise<string>;
	writeText(text: string, selection?: ClipboardSelection): Promise<ClipboardOwnership>;
}

export interface Display {
	id: number;
	bounds: Rect;
	workArea: Rect;
	scaleFactor: number;
	isPrimary: boolean;
}
export interface ShellScreen {
	/** In the system's order. */
	displays(): Display[];
	primary(): Display;
	nearest(point: Point): Display;
	matching(rect: Rect): Display;
	/** Cheap: asked every 16 ms while a window is dragged. */
	cursor(): Point;
	/** Displays came, went, or changed their size or work area. */
	onChange(listener: () => void): Remover;
}

export interface ForeignWindow {
	id: number;
	pid: number | null;
	/** Both parts of WM_CLASS. */
	classNames: string[];
	title: string;
}
/** "aside": modifiers, saving, our own shortcuts and the window manager's keys leave the text cursor where it is. */
export type Press = "click" | "key" | "aside";
/** The keyboard focus of the whole desktop, for pasting into other programs. */
export interface ShellInput {
	isAvailable(): boolean;
	activeWindow(): Promise<ForeignWindow | null>;
	activate(windowId: number): Promise<boolean>;
	/** Names of the modifier keys that are down: "Shift", "Control", "Alt", "Super". */
	heldModifiers(): Promise<string[]>;
	/** Tells that a key or button was pressed anywhere, not which. The wheel doesn't count. */
	followPresses?(onPress: (press: Press) => void): Remover;
	/** Null where it is none of a program's, such as an open menu. */
	windowAtPointer?(): Promise<number | null>;
	/** The next window may get its number. */
	onClosed?(windowId: number, run: () => void): Remover;
	/**
	 * Resolves once that window's program has dealt with all keys that were pressed before, as far as it says so, or after the
	 * time limit.
	 */
	caughtUp?(windowId: number, timeoutMs: number): Promise<void>;
	/** At once unless the screen is locked: the lock has the keyboard. */
	whenUnlocked?(): Promise<void>;
}

// ---- system

export interface ShellKeychain {
	/** Null means "no entry"; an unreadable keychain throws. */
	get(service: string, account: string): string | null;
	set(service: string, account: string, password: string): void;
	remove(service: string, account: string): void;
	/** String encryption bound to this user account, where the system has it. */
	canEncrypt(): boolean;
	encryptText(text: string): Uint8Array;
	decryptText(bytes: Uint8Array): string;
}
type MicrophoneStatus = "not-determined" | "granted" | "denied" | "restricted" | "unknown";
export interface ShellSystem {
	/** Reject with the system's message. */
	openExternal(url: string): Promise<void>;
	openPath(path: string): Promise<void>;
	reveal(path: string): Promise<void>;
	trustedForAccessibility(prompt: boolean): boolean;
	microphoneStatus(): MicrophoneStatus;
	askMicrophone(): Promise<boolean>;
	imageFromFile(path: string): ShellImage;
	imageFromPng(png: Uint8Array): ShellImage;
}
