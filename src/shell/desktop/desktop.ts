import type {
	Point,
	Rect,
	Remover,
	ShellClipboard,
	ShellInput,
	ShellScreen,
	ShellShortcuts,
	Size,
	WindowType,
} from "#types/shell.ts";

/** What a desktop adds to plain browser windows. Callers ask what is available; on other systems much is null. */
export interface Desktop {
	screen: ShellScreen;
	/** Tells each new place of the pointer. The listener answers for how many milliseconds it can do without the next. */
	followPointer(listener: (place: Point) => number): Remover;
	input: ShellInput;
	/** `lastPressedAt` by `performance.now()`, of any of them. */
	shortcuts: ShellShortcuts & { readonly lastPressedAt?: number };
	clipboard: ShellClipboard;
	/** Null where windows can only be what the browser makes of them. */
	nativeWindows: NativeWindows | null;
	close(): Promise<void>;
}

export interface NativeWindows {
	/** New top-level windows of this process are caught between creation and mapping and parked: no flash, no stolen focus. */
	watchBrowser(pid: number): void;
	/** The parked window whose title is still `about:blank#N`. It comes when it comes; rejects when the caller gives up. */
	adopt(title: string, options: NativeWindowOptions, givenUp: AbortSignal): Promise<NativeWindow>;
	/** A window of our own with real transparency; where no compositor runs it is cut to what was painted. */
	createPainted(bounds: Rect): Promise<PaintedWindow>;
	hasCompositor(): boolean;
}

export interface NativeWindowOptions {
	type: WindowType;
	bounds: Rect;
	/** The class under which task bars group our windows. */
	className: string;
	skipTaskbar: boolean;
	allWorkspaces: boolean;
	alwaysOnTop: boolean;
	resizable: boolean;
	minimizable: boolean;
	maximizable: boolean;
	minimumSize: Size;
	focusable: boolean;
}

export interface NativeWindowState {
	bounds: Rect;
	isVisible: boolean;
	isFocused: boolean;
	isMinimized: boolean;
	isMaximized: boolean;
}

export interface NativeWindow {
	readonly id: number;
	/** Kept up to date from the window system's own events. */
	readonly state: NativeWindowState;
	onChange(listener: (state: NativeWindowState, before: NativeWindowState) => void): Remover;
	/** Sets all hints again each time, since hiding clears them. */
	show(options: { takesFocus: boolean }): void;
	hide(): void;
	focus(): void;
	minimize(): void;
	restore(): void;
	setMaximized(on: boolean): void;
	setFullscreen(on: boolean): void;
	setBounds(bounds: Partial<Rect>): void;
	/** Changes options on a live window; they hold for every later show. */
	configure(options: Partial<NativeWindowOptions>): void;
	/** No input at all reaches a click-through window: whoever needs pointer movement reads `screen.cursor()`. */
	setClickThrough(on: boolean): void;
	/** Cuts the window to rows of opaque pixels, or back to a full rectangle. */
	setShape(rects: Rect[] | null): void;
	/** Starts the window manager's own move or resize from the pointer's place. */
	startMove(): void;
	destroy(): void;
}

export interface PaintedPointerEvent {
	type: "down" | "up" | "move" | "enter" | "leave" | "wheel";
	/** When it was made, in milliseconds of 32 bits: a busy computer tells of it later. */
	time: number;
	/** In the window's own pixels. */
	x: number;
	y: number;
	button: "left" | "middle" | "right" | "none";
	/** Buttons that are down after the event, as a browser counts them: 1 left, 2 right, 4 middle. */
	buttons: number;
	deltaX: number;
	deltaY: number;
	modifiers: { shift: boolean; control: boolean; alt: boolean; meta: boolean };
}

/** Never takes the focus. */
export interface PaintedWindow {
	readonly id: number;
	readonly bounds: Rect;
	readonly isVisible: boolean;
	/** A frame as PNG with alpha, as the browser's screencast delivers it. */
	paint(png: Uint8Array): void;
	/** Move and size change in one step: the anchored edges must not shake. */
	setBounds(bounds: Rect): void;
	show(): void;
	hide(): void;
	raise(): void;
	setClickThrough(on: boolean): void;
	/** The opaque shape of the last frame, for the real window that stands in while the keyboard is needed. */
	shape(): Rect[];
	onPointer(listener: (event: PaintedPointerEvent) => void): Remover;
	destroy(): void;
}
