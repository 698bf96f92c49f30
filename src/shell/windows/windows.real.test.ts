/*
 * Drives real windows on a test desktop and checks them from two sides: through the shell's window
 * objects, and from outside with tools such as xdotool, wmctrl and import, which act as the user's
 * hands and eyes. One shell is started before the tests and shared by them, so a test destroys its
 * windows at its end to keep focus, pixels and window lists clear for the next. Pages report
 * pointer events through the bridge into one shared array. Effects that cross processes arrive
 * late and are polled for with until, while plain expects cover what must hold at that moment. The
 * last test looks at what the shell complained of during the earlier ones and has to stay last.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { until } from "#testing/testDesktop.ts";
import { startShell, type TestShell } from "#testing/testShell.ts";
import type { ShellWindow, WindowOptions } from "#types/shell.ts";

/**
 * The green button covers x 50 to 150 and y 50 to 90, with an input lying on it from 60,60; the
 * rest is transparent. Tests aim at these places by adding the window's position. The release is
 * heard on the whole page, not on the button, because the pointer may be elsewhere by then.
 */
const PILL = `<!doctype html><title>Pill</title><body style="margin:0;background:transparent">
	<script>addEventListener("mouseup", () => appBridge.tell("release"))</script>
	<button style="position:absolute;left:50px;top:50px;width:100px;height:40px;border:0;background:rgb(0,128,0)"
		onmouseenter="appBridge.tell('enter')" onmouseleave="appBridge.tell('leave')"
		onmousedown="appBridge.tell('press')" onclick="appBridge.tell('click')"></button><input style="position:absolute;left:60px;top:60px;width:50px">`;
/**
 * Blue all over, with a 40 pixel header that drags the window except on its button. The three
 * links stand for the ways out of a page: in place, into a new window and to another program.
 */
const PANEL = `<!doctype html><title>Panel</title><body style="margin:0;background:rgb(0,0,255)">
	<header style="height:40px;-webkit-app-region:drag"><button id="b" style="-webkit-app-region:no-drag">b</button></header>
	<a href="https://elsewhere.example/" style="position:absolute;left:20px;top:100px">out</a>
	<a href="https://elsewhere.example/new" target="_blank" style="position:absolute;left:20px;top:140px">new</a>
	<a href="mailto:a@b.example" style="position:absolute;left:20px;top:180px">mail</a>`;

/**
 * The promise never settles, so the lock is held for as long as the page lives. Another page of
 * the same origin can thus find out whether this one has really gone.
 */
const LOCKED = `<!doctype html><script>navigator.locks.request("open", () => new Promise(() => {}))</script>`;

const BLUE = "0000FF";
const GREEN = "008000";

let running: TestShell;
/**
 * Emptied in place by a test that needs a fresh start, since the listener keeps pushing into this
 * same array.
 */
const told: unknown[] = [];
beforeAll(async () => {
	running = await startShell({ pages: { "pill.html": PILL, "panel.html": PANEL, "index.html": LOCKED } });
	running.shell.messages.on("test-tell", (_page, value) => void told.push(value));
});
afterAll(() => running.end());

/**
 * The page is loaded when this returns, but the window is still hidden: a test has to show it
 * before it looks at pixels or focus.
 */
const open = async (options: Partial<WindowOptions> & { url?: string } = {}): Promise<ShellWindow> => {
	const window = running.shell.windows.create({ x: 0, y: 0, width: 600, height: 400, ...options });
	await window.page.load(`https://app.invalid/${options.url ?? "panel.html"}`);
	return window;
};
const run = (program: string, ...args: string[]) => running.desktop.run(program, ...args);
const activeTitle = () => run("xdotool", "getactivewindow", "getwindowname");
/**
 * Reads one pixel of the root window, so it gives what the screen shows after all windows are put
 * together, not what a page believes it has painted. The answer is six upper-case hex digits, or
 * undefined if the output has none.
 */
const colourAt = async (x: number, y: number) =>
	/#([0-9A-F]{6})/.exec(
		await run("import", "-window", "root", "-crop", `1x1+${x}+${y}`, "-depth", "8", "txt:-"),
	)?.[1];

test("a window is created hidden, shown without the focus, and keeps its title", async () => {
	const front = await open({ title: "In front" });
	front.show();
	await until(async () => (await activeTitle()) === "In front");
	// It spans x 700 to 1000 and y 50 to 140, beside the front window, which ends at x 600. The
	// pixel 900,120 therefore belongs to the notice alone.
	const notice = await open({ x: 700, y: 50, width: 300, height: 90, title: "Notice", skipTaskbar: true });
	expect(await run("wmctrl", "-l")).not.toContain("Notice");
	for (const _time of ["first", "again after hiding"]) {
		notice.showWithoutFocus();
		await until(async () => (await colourAt(900, 120)) === BLUE);
		expect(await activeTitle()).toBe("In front");
		notice.hide();
		await until(async () => (await colourAt(900, 120)) !== BLUE);
	}
	notice.page.reload();
	await new Promise<void>((loaded) => void notice.page.once("loaded", loaded));
	// The page's own markup says "Panel", so finding "Notice" after a reload means the title from
	// the options was put in again.
	await until(async () => (await notice.page.run("document.title")) === "Notice");
	front.destroy();
	notice.destroy();
});

test("options and bounds are the window's own and the page's", async () => {
	const window = await open({ minWidth: 300, minHeight: 200, resizable: true });
	window.show();
	window.setBounds({ x: 200, y: 100, width: 100, height: 350 });
	// The width of 100 is raised to the minimum of 300, and the bounds say so at once. The page
	// learns its new size later, hence the polling below.
	expect(window.bounds).toEqual({ x: 200, y: 100, width: 300, height: 350 });
	await until(async () => String(await window.page.run("[innerWidth, innerHeight]")) === "300,350");
	const minimized = new Promise<void>((resolve) => void window.once("minimize", resolve));
	window.minimize();
	await minimized;
	window.restore();
	await until(() => !window.isMinimized);
	window.maximize();
	await until(() => window.isMaximized && window.bounds.width === 1600);
	window.unmaximize();
	// Back to the width before maximising, which is the raised 300 and not the 100 that was asked
	// for.
	await until(() => window.bounds.width === 300);
	window.destroy();
	expect([window.isDestroyed, window.isVisible]).toEqual([true, false]);
	expect(running.shell.windows.all()).not.toContain(window);
});

test("a size that is set before the browser has opened the window holds", async () => {
	const window = running.shell.windows.create({ width: 900, height: 700, minWidth: 800, minHeight: 600 });
	// Nothing is awaited since the window was created, so these calls come while it is still being
	// opened. The minimum has to go down first: 520 by 400 lies below the original 800 by 600 and
	// would be raised to it.
	window.setMinimumSize({ width: 300, height: 200 });
	window.setBounds({ width: 520, height: 400 });
	await window.page.load("https://app.invalid/panel.html");
	window.show();
	await until(async () => String(await window.page.run("[innerWidth, innerHeight]")) === "520,400");
	window.destroy();
});

test("closing by the window manager can be refused", async () => {
	const window = await open({ title: "Stays" });
	window.show();
	await until(async () => (await activeTitle()) === "Stays");
	const refused = new Promise<void>((resolve) => {
		// Listens once only, so the second request below meets no refusal and closes the window.
		window.once("close", (event) => {
			event.preventDefault();
			resolve();
		});
	});
	await run("wmctrl", "-c", "Stays");
	await refused;
	// An answer from the page shows that it is still alive, not just that the window object
	// remains.
	expect(await window.page.run("document.title")).toBe("Stays");
	const closed = new Promise<void>((resolve) => void window.once("closed", resolve));
	await run("wmctrl", "-c", "Stays");
	await closed;
	expect(window.isDestroyed).toBe(true);
});

test("whoever is below a window that closes hears the keys", async () => {
	const below = await open();
	below.show();
	await run("xdotool", "mousemove", "300", "200");
	// Asks the page itself, because the desktop may call a window active whose page hears no key.
	const hasKeyboard = (window: ShellWindow) => until(() => window.page.run("document.hasFocus()"));
	// The fault this guards against shows up only sometimes, so a single round would prove little.
	for (let times = 0; times < 20; times++) {
		const above = await open();
		above.show();
		await hasKeyboard(above);
		const closed = new Promise<void>((resolve) => void above.once("closed", resolve));
		above.close();
		await closed;
		await hasKeyboard(below);
	}
	below.destroy();
});

test("a window that is minimised while a notice goes doesn't come back", async () => {
	const panel = await open();
	panel.show();
	const notice = await open({ focusable: false });
	notice.showWithoutFocus();
	await until(() => panel.isFocused);
	// Nothing is awaited between these two calls, so the notice is still going while the panel is
	// minimised. The notice isn't focusable, and so its closing must not make the shell hand focus
	// to the panel, which would bring it back.
	notice.destroy();
	panel.minimize();
	await until(() => panel.isMinimized);
	// Something that must not happen gives no event to wait for, so it gets half a second in which
	// to happen.
	await new Promise((next) => setTimeout(next, 500));
	expect(panel.isMinimized).toBe(true);
	panel.destroy();
});

test("a window that goes while its page comes takes that along", async () => {
	const other = await open();
	for (let times = 0; times < 10; times++) {
		const window = running.shell.windows.create({ width: 300, height: 100 });
		// Destroying the window may make the load fail, which is expected here. The port 443 is
		// the default for https and only serves as a mark that vanishes when the browser takes up
		// the new address.
		const loading = window.page.load("https://app.invalid:443/").catch(() => {});
		// The browser leaves out the port as soon as it is there.
		while (window.page.url.includes(":443")) await new Promise((next) => setImmediate(next));
		// Hits the moment in which the browser changes documents, when a request to close can be
		// agreed to and then forgotten.
		window.destroy();
		await loading;
	}
	// The lock is exclusive, so a surviving page that was waiting for it would take it over when
	// its holder goes. None is held only when none of these pages is left.
	await until(() => other.page.run("navigator.locks.query().then(({ held }) => held.length === 0)"));
	other.destroy();
});

test("a transparent window shows what is below it, takes clicks and never the focus", async () => {
	const panel = await open({ title: "Below" });
	panel.show();
	await until(async () => (await activeTitle()) === "Below");
	const pill = await open({
		url: "pill.html",
		x: 100,
		y: 100,
		width: 200,
		height: 140,
		transparent: true,
		focusable: false,
	});
	pill.showWithoutFocus();
	// The window stands at 100,100, so this is 55,55 in the page: on the button but left of the
	// input. The next pixel is 10,10 in the page, where nothing is painted and the panel's blue
	// comes through.
	await until(async () => (await colourAt(155, 155)) === GREEN);
	expect(await colourAt(110, 110)).toBe(BLUE);
	await until(async () => String(await pill.page.run("[screenX, screenY]")) === "100,100");
	// At 140,85 in the page, which is on the button and clear of the input.
	await run("xdotool", "mousemove", "240", "185", "click", "1");
	await until(() => told.includes("click"));
	expect(await activeTitle()).toBe("Below");

	// Forgets the first click, or the check that none arrives would fail on it.
	told.length = 0;
	pill.setClickThrough(true);
	await run("xdotool", "mousemove", "20", "300");
	// Clicks pass through now, yet the page must still hear the pointer come and go.
	await until(() => told.at(-1) === "leave");
	await run("xdotool", "mousemove", "240", "185");
	await until(() => told.at(-1) === "enter");
	// The pointer leaves after the click, so once "leave" is told, a click that reached the page
	// would have been told before it.
	await run("xdotool", "click", "1", "mousemove", "20", "300");
	await until(() => told.at(-1) === "leave");
	expect(told).not.toContain("click");

	pill.setClickThrough(false);
	await run("xdotool", "mousemove", "240", "185", "mousedown", "1");
	await until(() => told.at(-1) === "press");
	// Switched while the button is held down: the page has seen the press and would stay pressed
	// if the release went past it.
	pill.setClickThrough(true);
	await run("xdotool", "mousemove", "20", "300", "mouseup", "1");
	await until(() => told.includes("release")); // what was pressed is released, wherever that is

	pill.setClickThrough(false);
	pill.setFocusable(true);
	pill.focus();
	await until(() => pill.isFocused);
	// At 75,70 in the page, inside the input. Typed letters arrive there only if the window really
	// has the keyboard.
	await run("xdotool", "mousemove", "175", "170", "click", "1", "type", "ab");
	await until(async () => (await pill.page.run("document.querySelector('input').value")) === "ab");
	expect([await colourAt(110, 110), await colourAt(240, 185)]).toEqual([BLUE, GREEN]);
	pill.setFocusable(false);
	pill.blur();
	await until(async () => (await activeTitle()) === "Below");
	pill.destroy();
	panel.destroy();
});

test("a transparent window that changes its size and its page at once shows the newest page", async () => {
	const pill = await open({ url: "pill.html", transparent: true, focusable: false, width: 96, height: 96 });
	pill.showWithoutFocus();
	for (let turn = 0; turn < 30; turn++) {
		const colour = turn % 2 === 0 ? BLUE : GREEN;
		const isPainted = pill.page.run(`document.body.style.background = "#${colour}"`);
		// The wait grows from 0 to 29 milliseconds, so the change of size falls before, during and
		// after the painting of the new colour in different turns.
		await new Promise((next) => setTimeout(next, turn));
		const size = turn % 2 === 0 ? 144 : 96;
		pill.setBounds({ width: size, height: size });
		await isPainted;
		// Colours alternate, so a picture left over from the turn before has the wrong one and is
		// noticed.
		await until(async () => (await colourAt(10, 10)) === colour);
	}
	pill.destroy();
});

test("a transparent window shows what its page has come to while we were busy", async () => {
	const pill = await open({ url: "pill.html", transparent: true, focusable: false, width: 96, height: 96 });
	pill.showWithoutFocus();
	await until(async () => (await colourAt(55, 55)) === GREEN);
	// The page starts its frames and answers at once, without waiting for them. Turns 0 to 18 are
	// nearly black reds, and only the last, turn 19, is blue; after it the page has no reason to
	// paint again.
	await pill.page.run(`void (async () => {
		for (let turn = 0; turn < 20; turn++) {
			document.body.style.background = turn < 19 ? "rgb(" + turn + ",0,0)" : "#${BLUE}";
			await new Promise(requestAnimationFrame);
		}
	})()`);
	// Blocks this process on purpose, so that frames pile up unread. If the last of them were
	// dropped, no later one would make up for it.
	for (const end = Date.now() + 700; Date.now() < end; );
	await until(async () => (await colourAt(10, 10)) === BLUE);
	pill.destroy();
});

test("a transparent window that takes the keyboard keeps its shape when it comes back", async () => {
	const menu = await open({ url: "pill.html", transparent: true, width: 300, height: 200 });
	for (const _time of ["first", "again", "once more"]) {
		menu.show();
		await until(async () => (await colourAt(55, 85)) === GREEN);
		await new Promise((next) => setTimeout(next, 200)); // the browser removes it a moment later
		// The bare desktop's grey, seen through the unpainted part of the page. Another colour
		// would mean that the window had become opaque.
		expect(await colourAt(10, 10)).toBe("808080");
		menu.hide();
		await until(async () => (await colourAt(55, 85)) !== GREEN);
	}
	menu.destroy();
});

test("drag regions move the window, buttons in them don't, a double click maximises", async () => {
	const window = await open({ title: "Dragged" });
	window.show();
	await until(async () => (await activeTitle()) === "Dragged");
	// The short sleeps leave the press and the movement time to be noticed before the button is
	// let go.
	const drag = async (x: number, y: number) => {
		await run("xdotool", "mousemove", `${x}`, `${y}`, "mousedown", "1", "sleep", "0.1");
		await run("xdotool", "mousemove", `${x + 50}`, `${y + 30}`, "sleep", "0.1", "mouseup", "1");
	};
	await drag(300, 20);
	await until(() => window.bounds.x === 50 && window.bounds.y === 30);
	// The window is at 50,30 now, so this is 5,5 in the page, on the button that is exempt from
	// dragging.
	await drag(55, 35);
	expect(window.bounds).toMatchObject({ x: 50, y: 30 });
	await drag(649, 200); // the right edge
	// The window reached from 50 to 650, and pulling its last column 50 to the right makes 600
	// into 650.
	await until(() => window.bounds.width === 650);
	// At y 20 in the window, so in the header again.
	await run("xdotool", "mousemove", "300", "50", "click", "--repeat", "2", "--delay", "50", "1");
	await until(() => window.isMaximized);
	window.destroy();

	const fixed = await open({ title: "Not to be maximised", maximizable: false });
	fixed.show();
	await until(async () => (await activeTitle()) === "Not to be maximised");
	await run(
		"xdotool",
		"mousemove",
		"300",
		"20",
		"click",
		"--repeat",
		"2",
		"--delay",
		"50",
		"1",
		"sleep",
		"0.5",
	);
	// A drag that ends at x 50 shows that the window still moves freely after the double click.
	// The half second before it leaves a wrong maximising time to appear.
	await drag(300, 20);
	await until(() => fixed.bounds.x === 50);
	expect(fixed.isMaximized).toBe(false);
	fixed.destroy();
});

test("links leave through the guard and the page stays", async () => {
	const window = await open({ title: "Links" });
	const asked: string[] = [];
	window.page.guard({
		navigate: (url) => {
			asked.push(`navigate ${url}`);
			return "cancel";
		},
		newWindow: (url) => {
			asked.push(`window ${url}`);
			return "deny";
		},
	});
	await window.page.run(
		"document.querySelectorAll('a').forEach((link) => link.click()); open('https://elsewhere.example/script')",
	);
	await until(() => asked.length === 4);
	// Sorted because the four requests may arrive in any order.
	expect(asked.sort()).toEqual([
		"navigate https://elsewhere.example/",
		"navigate mailto:a@b.example",
		"window https://elsewhere.example/new",
		"window https://elsewhere.example/script",
	]);
	// The timer lets the call answer before the page tries to leave. The guard is given the full
	// address, not the relative one.
	await window.page.run("void setTimeout(() => (location.href = '/relative'))");
	await until(() => asked.includes("navigate https://app.invalid/relative"));
	expect(await window.page.run("location.href")).toBe("https://app.invalid/panel.html");
	window.destroy();
});

test("browser shortcuts reach only the page, and what it leaves over the application menu", async () => {
	const window = await open({ title: "Keys" });
	window.show();
	await until(async () => (await activeTitle()) === "Keys");
	const chosen: string[] = [];
	running.shell.menus.setApplicationMenu([
		{ label: "New", accelerator: "CmdOrCtrl+N", click: () => void chosen.push("New") },
		{ label: "Tab", accelerator: "CmdOrCtrl+T", click: () => void chosen.push("Tab") },
	]);
	// Notes whether somebody had already prevented the key before the page prevents Ctrl+T itself.
	// That one must then not reach the menu, while Ctrl+N, which the page leaves alone, must.
	await window.page.run(`window.keys = [];
		addEventListener("keydown", (event) => { keys.push(event.key, event.defaultPrevented); if (event.key === "t") event.preventDefault(); })`);
	// In a browser these would open a tab, a window, the developer tools and a private window, and
	// go back. Alt+Left comes last, so once the page has heard it, it has had its chance at the
	// others.
	await run("xdotool", "key", "ctrl+t", "ctrl+n", "F12", "ctrl+shift+n", "alt+Left");
	await until(async () => String(await window.page.run("keys")).includes("ArrowLeft"));
	await until(() => chosen.length > 0);
	expect(chosen).toEqual(["New"]);
	expect(await window.page.run("keys.includes(true)")).toBe(false);
	// The dot doesn't match a line break, so this holds only while the list is a single line.
	await until(async () => /^.*Keys$/.test(await run("wmctrl", "-l")), "no other window");
	expect(await window.page.run("location.pathname")).toBe("/panel.html");
	running.shell.menus.setApplicationMenu(null);
	window.destroy();
});

test("all this without a complaint", () => {
	expect(running.complaints).toEqual([]);
});
