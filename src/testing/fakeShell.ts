/*
 * Builds an in-memory desktop whose parts record what the code under test does to them and raise
 * the events a test asks for. `FakeWindows` creates each `FakeWindow`, which makes its own
 * `FakePage`; both reach back to `FakeWindows` for the two things that windows share, who has the
 * focus and whether loads are held. Loading a page runs through that shared promise, and the first
 * finished load makes the window emit "ready-to-show". Requests go the other way: the program
 * registers handlers with `FakeMessages`, and a test calls `ask` or `tell` in the name of a page.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { cancellable, Emitter } from "#shell/browser/emitter.ts";
import type {
	AppEvents,
	Display,
	MessageBoxOptions,
	PageEvents,
	PageGuard,
	Point,
	Rect,
	Remover,
	RequestHandler,
	ShellApp,
	ShellDialogs,
	ShellMessages,
	ShellPage,
	ShellScreen,
	ShellSystem,
	ShellWindow,
	ShellWindows,
	Size,
	WindowEvents,
	WindowOptions,
} from "#types/shell.ts";
import { FakeShortcuts } from "./fakeShortcuts.ts";

/**
 * Made once when the module loads, so shells built without a `dataPath` share this directory and
 * what earlier ones left in it.
 */
const scratch = mkdtempSync(join(tmpdir(), "corvalen-fake-"));
// Listeners of "exit" can only finish synchronous work, hence `rmSync`.
process.once("exit", () => rmSync(scratch, { recursive: true, force: true }));
// By default SIGTERM ends the process without an "exit" event, and the scratch directory would
// stay behind.
process.once("SIGTERM", () => process.exit()); // so the test runner ends its workers

/**
 * The desktop without a desktop, for tests of what steers it: windows keep the state they were given,
 * pages what they were sent. A test plays the user's part through `events`.
 */
export function fakeShell({ displays = [display()], dataPath = scratch } = {}) {
	return {
		app: new FakeApp(dataPath),
		windows: new FakeWindows(),
		messages: new FakeMessages(),
		screen: new FakeScreen(displays),
		dialogs: new FakeDialogs(),
		system: new FakeSystem(),
		shortcuts: new FakeShortcuts(),
	};
}

/** A listener that fails fails the test. */
const rethrow = (error: unknown) => {
	throw error;
};

export class FakePage implements ShellPage {
	private static lastId = 0;
	/**
	 * Counts on across all shells in the process, so a test should compare ids and not expect a
	 * certain number.
	 */
	readonly id = ++FakePage.lastId;
	readonly events = new Emitter<PageEvents>(rethrow);
	/** Messages in their order. */
	readonly sent: [channel: string, value?: unknown][] = [];
	/** Every address that was loaded, reloads included. */
	readonly loads: string[] = [];
	/** What it says when it is asked, by channel. */
	readonly answers: Record<string, (...args: unknown[]) => unknown> = {};
	isLoadingMainFrame = false;
	isCrashed = false;
	isLeaving = false;
	isDestroyed = false;

	/**
	 * `loading` is a function and not a promise because `holdLoads` swaps the promise; each load
	 * must ask for the current one.
	 */
	constructor(
		private readonly loading: () => Promise<void>,
		private readonly onFirstPaint: () => void,
	) {}

	get url(): string {
		return this.loads.at(-1) ?? "";
	}
	/**
	 * The address is noted before the wait, so `url` already names the new page while it loads. A
	 * page destroyed during the wait rejects and emits nothing, and its loading flag is down by
	 * then. A crash is forgotten only once the load has come through.
	 */
	async load(url: string): Promise<void> {
		this.loads.push(url);
		this.isLoadingMainFrame = true;
		await this.loading();
		this.isLoadingMainFrame = false;
		if (this.isDestroyed) throw new Error("The page has gone");
		this.isCrashed = false;
		// The length is 1 only for the first address, so a reload emits "loaded" and "listening"
		// but does not bring "ready-to-show" again.
		if (this.loads.length === 1) this.onFirstPaint();
		this.events.emit("loaded");
		this.events.emit("listening");
	}
	loadApp(query: Record<string, string> = {}): Promise<void> {
		// `{ panel: "true" }` gives `app:/?panel=true`; without a query the question mark remains,
		// as `app:/?`.
		return this.load(`app:/?${new URLSearchParams(query).toString()}`);
	}
	reload(): void {
		void this.load(this.url);
	}
	send(channel: string, value?: unknown): void {
		// Without a value the entry has one element, so a test expects `["channel"]` and not
		// `["channel", undefined]`. A null counts as a value and is kept.
		this.sent.push(value === undefined ? [channel] : [channel, value]);
	}
	/** What was sent on one channel. */
	sentOn(channel: string): unknown[] {
		// A message sent without a value appears here as undefined, so the length still tells how
		// many were sent.
		return this.sent.filter(([name]) => name === channel).map(([, value]) => value);
	}
	async ask(channel: string, args: unknown[]): Promise<unknown> {
		// A channel without an answer yields undefined. An answer that throws becomes a rejection,
		// because the method is async.
		return this.answers[channel]?.(...args);
	}
	async run(): Promise<unknown> {
		return undefined;
	}
	guard(_guard: PageGuard): void {}
	on<E extends keyof PageEvents>(event: E, listener: (...args: PageEvents[E]) => void): Remover {
		return this.events.on(event, listener);
	}
	once<E extends keyof PageEvents>(event: E, listener: (...args: PageEvents[E]) => void): Remover {
		return this.events.once(event, listener);
	}
}

export class FakeWindow implements ShellWindow {
	private static lastId = 0;
	readonly id = ++FakeWindow.lastId;
	readonly page: FakePage;
	readonly events = new Emitter<WindowEvents>(rethrow);
	/** Calls of `setBounds`, each with all four sides. */
	readonly moves: Rect[] = [];
	isDestroyed = false;
	isVisible = false;
	isMinimized = false;
	isMaximized = false;
	bounds: Rect;
	minimumSize: Size;
	title: string;
	isResizable: boolean;
	isFocusable: boolean;
	isAlwaysOnTop: boolean;
	isClickThrough = false;
	/** Since the last change of its bounds. */
	isCentred = false;

	constructor(
		readonly options: WindowOptions,
		private readonly windows: FakeWindows,
	) {
		// Only width and height must be given; a window without a position starts at 0, 0.
		const { x = 0, y = 0, width, height } = options;
		this.bounds = { x, y, width, height };
		this.minimumSize = { width: options.minWidth ?? 0, height: options.minHeight ?? 0 };
		this.title = options.title ?? "";
		this.isResizable = options.resizable ?? true;
		this.isFocusable = options.focusable ?? true;
		this.isAlwaysOnTop = options.alwaysOnTop ?? false;
		// Both arrow functions are read late: the first finds the promise that holds at the time
		// of each load, the second emits once the page reports its first paint.
		this.page = new FakePage(
			() => windows.loading,
			() => this.events.emit("ready-to-show"),
		);
	}

	get isFocused(): boolean {
		// Derived from the one field in `FakeWindows`, so two windows cannot both have the focus.
		return this.windows.focused() === this;
	}
	show(): void {
		// "show" comes before "focus". For a window that is visible already, only the focus part
		// can have an effect.
		this.showWithoutFocus();
		this.focus();
	}
	showWithoutFocus(): void {
		if (this.isVisible) return;
		this.isVisible = true;
		this.events.emit("show");
	}
	hide(): void {
		if (!this.isVisible) return;
		// The focus goes first, so that listeners of "hide" no longer find it on a hidden window.
		this.blur();
		this.isVisible = false;
		this.events.emit("hide");
	}
	focus(): void {
		// Taking the focus again emits nothing. The window that had it before loses it without an
		// event.
		if (!this.isFocusable || this.isFocused) return;
		this.windows.focusOn(this);
		this.events.emit("focus");
	}
	blur(): void {
		// Without the check, hiding or destroying a background window would take the focus from
		// another one. No other window inherits it.
		if (this.isFocused) this.windows.focusOn(null);
	}
	minimize(): void {
		this.isMinimized = true;
		this.events.emit("minimize");
	}
	restore(): void {
		this.isMinimized = false;
		this.events.emit("restore");
	}
	maximize(): void {
		this.isMaximized = true;
	}
	unmaximize(): void {
		this.isMaximized = false;
	}
	center(): void {
		this.isCentred = true;
	}
	close(): void {
		// Listeners can prevent the request only while `emit` runs, since it is read right
		// afterwards. `destroy` called directly skips this question.
		const request = cancellable();
		this.events.emit("close", request);
		if (!request.isPrevented) this.destroy();
	}
	destroy(): void {
		// A second call does nothing, so "closed" comes once. The flags are set before the events,
		// so a listener that calls `all()` no longer finds this window; the page reports its end
		// before the window does.
		if (this.isDestroyed) return;
		this.blur();
		this.isDestroyed = true;
		this.isVisible = false;
		this.page.isDestroyed = true;
		this.page.events.emit("destroyed");
		this.events.emit("closed");
	}
	setTitle(title: string): void {
		this.title = title;
	}
	setBounds(bounds: Partial<Rect>): void {
		// Sides that are not given keep their value, then the minimum applies. With bounds of 500
		// by 400 and a minimum of 400 by 300, `{ width: 200 }` gives 400 by 400: the width is
		// raised to its minimum, the height stays.
		const wanted = { ...this.bounds, ...bounds };
		const width = Math.max(wanted.width, this.minimumSize.width);
		const height = Math.max(wanted.height, this.minimumSize.height);
		// A new object each time, so the entries in `moves` keep their numbers when the window
		// moves on.
		this.bounds = { ...wanted, width, height };
		this.isCentred = false;
		this.moves.push(this.bounds);
	}
	setMinimumSize(size: Size): void {
		// Does not enlarge the window now; the new minimum counts from the next `setBounds`.
		this.minimumSize = size;
	}
	setResizable(on: boolean): void {
		this.isResizable = on;
	}
	setMinimizable(): void {}
	setMaximizable(): void {}
	setFullscreenable(): void {}
	setFocusable(on: boolean): void {
		this.isFocusable = on;
	}
	setAlwaysOnTop(on: boolean): void {
		this.isAlwaysOnTop = on;
	}
	setAllWorkspaces(): void {}
	setWindowButtonsVisible(): void {}
	setClickThrough(on: boolean): void {
		this.isClickThrough = on;
	}
	dropCloseGuards(): void {
		this.events.clear("close");
	}
	on<E extends keyof WindowEvents>(event: E, listener: (...args: WindowEvents[E]) => void): Remover {
		return this.events.on(event, listener);
	}
	once<E extends keyof WindowEvents>(event: E, listener: (...args: WindowEvents[E]) => void): Remover {
		return this.events.once(event, listener);
	}
}

export class FakeWindows implements ShellWindows {
	/** Every window ever created, the destroyed ones too. */
	readonly created: FakeWindow[] = [];
	loading: Promise<void> = Promise.resolve();
	private focusedWindow: FakeWindow | null = null;

	create(options: WindowOptions): FakeWindow {
		const window = new FakeWindow(options, this);
		this.created.push(window);
		return window;
	}
	all(): FakeWindow[] {
		return this.created.filter((window) => !window.isDestroyed);
	}
	of(page: ShellPage): FakeWindow | null {
		// Searches living windows only, so the page of a destroyed window gives null.
		return this.all().find((window) => window.page === page) ?? null;
	}
	focused(): FakeWindow | null {
		return this.focusedWindow;
	}
	broadcast(channel: string, value?: unknown, except?: ShellPage): void {
		// `except` is compared by identity, usually the sender; left out, every living window's
		// page gets the message.
		for (const { page } of this.all()) if (page !== except) page.send(channel, value);
	}
	/**
	 * Only moves the mark. The event comes from `FakeWindow.focus`, which callers should use
	 * instead.
	 */
	focusOn(window: FakeWindow | null): void {
		this.focusedWindow = window;
	}
	/** Pages stay half loaded until the returned function is called. */
	holdLoads(): () => void {
		// The promise runs its function at once, so `release` is the real one before this method
		// returns.
		let release = () => {};
		this.loading = new Promise((resolve) => {
			release = resolve;
		});
		return () => {
			// New loads get a resolved promise again, and those already waiting on the held one
			// are let go by `release`.
			this.loading = Promise.resolve();
			release();
		};
	}
}

class FakeApp implements Pick<ShellApp, "whenReady" | "on" | "quit" | "showDock" | "hideDock"> {
	readonly events = new Emitter<AppEvents>(rethrow);
	readonly appPath = "/opt/corvalen";
	isDockVisible = true;

	constructor(readonly dataPath: string) {}

	async whenReady(): Promise<void> {}
	on<E extends keyof AppEvents>(event: E, listener: (...args: AppEvents[E]) => void): Remover {
		return this.events.on(event, listener);
	}
	quit(): void {
		// Nothing looks at whether a listener prevented the request, and no window closes: a test
		// sees only the event.
		this.events.emit("before-quit", cancellable());
	}
	showDock(): void {
		this.isDockVisible = true;
	}
	hideDock(): void {
		this.isDockVisible = false;
	}
}

/** Lets a test ask as a page does. */
class FakeMessages implements ShellMessages {
	private readonly handlers = new Map<string, RequestHandler>();
	private readonly listeners = new Emitter<Record<string, never[]>>(rethrow);

	handle(channel: string, handler: RequestHandler): Remover {
		// One handler for each channel, as only one can give the answer; listeners added with `on`
		// may be several.
		if (this.handlers.has(channel)) throw new Error(`${channel} is handled already`);
		this.handlers.set(channel, handler);
		return () => void this.handlers.delete(channel);
	}
	on(channel: string, listener: (page: ShellPage, ...args: never[]) => void): Remover {
		return this.listeners.on(channel, listener as (...args: never[]) => void);
	}
	async ask(page: ShellPage, channel: string, ...args: unknown[]): Promise<unknown> {
		const handler = this.handlers.get(channel);
		if (!handler) throw new Error(`Nobody handles ${channel}`);
		// The page that asks comes first, then its arguments. A handler that throws rejects the
		// promise the test awaits.
		return handler(page, ...(args as never[]));
	}
	tell(page: ShellPage, channel: string, ...args: unknown[]): void {
		this.listeners.emit(channel, ...([page, ...args] as never[]));
	}
}

/** The primary display begins at 0, 0. `bar`: rows at the top that belong to a menu bar. */
export const display = ({
	x = 0,
	y = 0,
	width = 1440,
	height = 900,
	bar = 0,
	id = x,
}: Partial<Rect & { bar: number; id: number }> = {}): Display => ({
	id,
	bounds: { x, y, width, height },
	workArea: { x, y: y + bar, width, height: height - bar },
	scaleFactor: 1,
	isPrimary: x === 0 && y === 0,
});

class FakeScreen implements ShellScreen {
	/** A test moves the pointer by writing it. */
	pointer: Point = { x: 0, y: 0 };

	private readonly listeners = new Set<() => void>();

	constructor(private list: Display[]) {}

	change(...list: Display[]): void {
		// Replaced before the listeners run, so they read the new displays.
		this.list = list;
		for (const listener of this.listeners) listener();
	}
	onChange(listener: () => void): Remover {
		this.listeners.add(listener);
		return () => void this.listeners.delete(listener);
	}
	displays(): Display[] {
		return this.list;
	}
	primary(): Display {
		// A display is primary when it lies at 0, 0; if none does, the first in the list takes its
		// place. The list must not be empty.
		return this.list.find(({ isPrimary }) => isPrimary) ?? (this.list[0] as Display);
	}
	nearest({ x, y }: Point): Display {
		// Zero inside the display, otherwise the distance to its nearest edge pixel. With x from 0
		// to 1439, a point at x = 1500 on a row of the display gives max(-1500, 0, 61) = 61.
		const distance = ({ bounds }: Display) =>
			Math.hypot(
				Math.max(bounds.x - x, 0, x - (bounds.x + bounds.width - 1)),
				Math.max(bounds.y - y, 0, y - (bounds.y + bounds.height - 1)),
			);
		// `toSorted` leaves the list as it is and keeps the order of equals, so of two equally
		// near displays the earlier one wins.
		return this.list.toSorted((one, other) => distance(one) - distance(other))[0] as Display;
	}
	matching({ x, y, width, height }: Rect): Display {
		// The centre decides: a rectangle at x = 1400 that is 200 wide has its centre at 1500, and
		// so belongs to a display that begins at 1440.
		return this.nearest({ x: x + width / 2, y: y + height / 2 });
	}
	cursor(): Point {
		return this.pointer;
	}
}

class FakeDialogs implements ShellDialogs {
	readonly shown: MessageBoxOptions[] = [];

	async errorBox(title: string, message: string): Promise<void> {
		this.shown.push({ type: "error", title, message });
	}
	async message(options: MessageBoxOptions): Promise<number> {
		// Answers 0 at once, whatever the options offer; `shown` tells a test what would have been
		// asked.
		this.shown.push(options);
		return 0;
	}
	async save(): Promise<null> {
		return null;
	}
	async openFile(): Promise<null> {
		return null;
	}
	isChoosing = () => false;
	async openFolder(): Promise<null> {
		return null;
	}
}

class FakeSystem implements Pick<ShellSystem, "openExternal"> {
	readonly opened: string[] = [];

	async openExternal(url: string): Promise<void> {
		// Nothing is opened; a test reads the address here.
		this.opened.push(url);
	}
}
