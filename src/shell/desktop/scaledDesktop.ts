/*
 * Wraps a desktop that counts in pixels so that its callers can count in units, each pixel being
 * 1/factor of a unit. Places and sizes handed in are multiplied on their way to the wrapped
 * object, and those read or reported back are divided. One pair of conversions, made from the
 * factor, is shared by the screen and window wrappers. The wrappers keep no geometry of their own,
 * so the wrapped desktop stays the single source of state.
 */
import type { Display, Point, Rect, ShellScreen } from "#types/shell.ts";
import type {
	Desktop,
	NativeWindow,
	NativeWindowOptions,
	NativeWindowState,
	NativeWindows,
	PaintedWindow,
} from "./desktop.ts";

type Measures = Partial<Rect>;

/**
 * The application and its pages count in units that look the same on every display; a window system without scaling of its
 * own counts in pixels. This is the border between the two. Frames and shapes are pixels on both sides.
 */
export function scaledDesktop(desktop: Desktop, factor: number): Desktop {
	// Units and pixels are the same here, so the caller gets the very object it passed in.
	if (factor === 1) return desktop;
	const { nativeWindows } = desktop;
	const scale = measures(factor);
	return {
		...desktop,
		screen: scaledScreen(desktop.screen, scale),
		// The pointer's place arrives in whole units, unlike the pointer events of painted
		// windows, which keep their fractions.
		followPointer: (listener) => desktop.followPointer((place) => listener(scale.toUnits(place))),
		nativeWindows: nativeWindows && scaledWindows(nativeWindows, scale),
	};
}

function measures(factor: number) {
	/** Of a whole place each edge is rounded: one that stays where it is must not hop while the others move. */
	const convert = <M extends Measures>(values: M, by: (value: number) => number): M => {
		// Converts each value on its own first; that result stands for points and for sizes
		// without a position.
		const each = Object.fromEntries(Object.entries(values).map(([name, value]) => [name, by(value)])) as M;
		const { x, y, width, height } = values;
		// The width is the distance between two rounded edges. With factor 1.5, x 3 and width 5
		// become 5 and 12 - 5 = 7; rounding the width alone would give 8 and push the right edge
		// from 12 to 13.
		if (x !== undefined && width !== undefined) each.width = by(x + width) - by(x);
		if (y !== undefined && height !== undefined) each.height = by(y + height) - by(y);
		return each;
	};
	return {
		toPixels: <M extends Measures>(values: M): M => convert(values, (value) => Math.round(value * factor)),
		toUnits: <M extends Measures>(values: M): M => convert(values, (value) => Math.round(value / factor)),
		/** A window as large as this is nowhere larger than the place it was made for. */
		toUnitsInside: ({ x, y, width, height }: Rect): Rect => {
			// Near edges round up and far edges down. With factor 1.5, x 5 and width 100 give left
			// 4 and right 70, so width 66: pixels 6 to 105, within the original 5 to 105.
			const [left, top] = [Math.ceil(x / factor), Math.ceil(y / factor)];
			const [right, bottom] = [Math.floor((x + width) / factor), Math.floor((y + height) / factor)];
			return { x: left, y: top, width: right - left, height: bottom - top };
		},
		/** Between two pixels of the page, too. */
		pointToUnits: (value: number) => value / factor,
	};
}
type Scale = ReturnType<typeof measures>;

function scaledScreen(screen: ShellScreen, { toPixels, toUnits, toUnitsInside }: Scale): ShellScreen {
	const inUnits = (display: Display): Display => ({
		...display,
		bounds: toUnits(display.bounds),
		workArea: toUnitsInside(display.workArea),
	});
	return {
		displays: () => screen.displays().map(inUnits),
		primary: () => inUnits(screen.primary()),
		// Only the named fields are passed on, because the conversion does arithmetic on every
		// entry of the object it gets.
		nearest: ({ x, y }: Point) => inUnits(screen.nearest(toPixels({ x, y }))),
		matching: ({ x, y, width, height }: Rect) => inUnits(screen.matching(toPixels({ x, y, width, height }))),
		cursor: () => toUnits(screen.cursor()),
		onChange: (listener) => screen.onChange(listener),
	};
}

function scaledWindows(windows: NativeWindows, scale: Scale): NativeWindows {
	// Replaces only the measures that were given, so a partial change stays partial and absent
	// options aren't added as undefined.
	const options = <O extends Partial<NativeWindowOptions>>(given: O): O => ({
		...given,
		...(given.bounds && { bounds: scale.toPixels(given.bounds) }),
		...(given.minimumSize && { minimumSize: scale.toPixels(given.minimumSize) }),
	});
	return {
		watchBrowser: (pid) => windows.watchBrowser(pid),
		hasCompositor: () => windows.hasCompositor(),
		adopt: async (title, given, givenUp) =>
			scaledWindow(await windows.adopt(title, options(given), givenUp), scale, options),
		createPainted: async (bounds) =>
			scaledPaintedWindow(await windows.createPainted(scale.toPixels(bounds)), scale),
	};
}

function scaledWindow(
	window: NativeWindow,
	{ toPixels, toUnits }: Scale,
	options: <O extends Partial<NativeWindowOptions>>(given: O) => O,
): NativeWindow {
	const inUnits = (state: NativeWindowState) => ({ ...state, bounds: toUnits(state.bounds) });
	return {
		id: window.id,
		// A getter, so that each access converts the window's present state; a plain property
		// would freeze the one from the time of wrapping.
		get state() {
			return inUnits(window.state);
		},
		// Both states are converted, or a listener comparing them would see changes that are
		// merely the factor.
		onChange: (listener) => window.onChange((state, before) => listener(inUnits(state), inUnits(before))),
		show: (how) => window.show(how),
		hide: () => window.hide(),
		focus: () => window.focus(),
		minimize: () => window.minimize(),
		restore: () => window.restore(),
		setMaximized: (on) => window.setMaximized(on),
		setFullscreen: (on) => window.setFullscreen(on),
		setBounds: (bounds) => window.setBounds(toPixels(bounds)),
		configure: (changes) => window.configure(options(changes)),
		setClickThrough: (on) => window.setClickThrough(on),
		setShape: (rects) => window.setShape(rects),
		startMove: () => window.startMove(),
		destroy: () => window.destroy(),
	};
}

function scaledPaintedWindow(
	window: PaintedWindow,
	{ toPixels, toUnits, pointToUnits }: Scale,
): PaintedWindow {
	return {
		id: window.id,
		get bounds() {
			return toUnits(window.bounds);
		},
		get isVisible() {
			return window.isVisible;
		},
		paint: (png) => window.paint(png),
		setBounds: (bounds) => window.setBounds(toPixels(bounds)),
		show: () => window.show(),
		hide: () => window.hide(),
		raise: () => window.raise(),
		setClickThrough: (on) => window.setClickThrough(on),
		shape: () => window.shape(),
		onPointer: (listener) =>
			window.onPointer((event) => listener({ ...event, x: pointToUnits(event.x), y: pointToUnits(event.y) })),
		destroy: () => window.destroy(),
	};
}
