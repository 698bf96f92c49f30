/*
 * Drives native windows on a live X display without a compositor, and checks the outcome twice: in
 * the state that the window object reports, and in what xprop, xwininfo, wmctrl and xdotool see
 * from outside. The tests share one machine and one desktop and run in order. The window manager
 * is made to exit in the last test but one, so whatever needs a manager has to come before it.
 * Most effects arrive asynchronously, hence the polling with until instead of plain expectations.
 */
import { readFileSync } from "node:fs";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Desktop, NativeWindow, NativeWindowOptions } from "#shell/desktop/desktop.ts";
import { startDesktop, type TestDesktop, until } from "#testing/testDesktop.ts";
import { startWindow, startX11 } from "#testing/testX11.ts";

let machine: TestDesktop;
let desktop: Desktop;
beforeAll(async () => {
	machine = await startDesktop({ hasCompositor: false });
	desktop = await startX11(machine, { readIcon: () => readFileSync("src/assets/icon.png") });
});
// The desktop closes first, while the display it is connected to still exists.
afterAll(async () => {
	await desktop.close();
	await machine.end();
});

/**
 * Later numbers depend on these: the click at 150,100 has to land inside the bounds, and a
 * requested width of 10 has to come back as 60.
 */
const overlay: NativeWindowOptions = {
	type: "toolbar",
	bounds: { x: 100, y: 80, width: 300, height: 120 },
	className: "Corvalen",
	skipTaskbar: true,
	allWorkspaces: true,
	alwaysOnTop: true,
	resizable: false,
	minimizable: true,
	maximizable: true,
	minimumSize: { width: 60, height: 30 },
	focusable: false,
};

/** A small program stands for the browser: its window is caught by process and title. */
async function open(title: string, options: Partial<NativeWindowOptions> = {}): Promise<NativeWindow> {
	// Each call replaces the process watched before. A window created before its process is known
	// isn't parked; adopt then finds it by title in the window manager's client list.
	desktop.nativeWindows?.watchBrowser(startWindow(machine, title));
	const window = await desktop.nativeWindows?.adopt(
		title,
		{ ...overlay, ...options },
		AbortSignal.timeout(60_000),
	);
	// Reached only when the desktop has no native windows at all; a window that never turns up
	// makes adopt reject after a minute.
	if (!window) throw new Error("No native windows");
	return window;
}
/**
 * Spread over the overlay's options, so bounds, minimum size and the flags not named here stay as
 * they are there.
 */
const application = { type: "normal", focusable: true, resizable: true, alwaysOnTop: false } as const;
const shownTitles = () => machine.run("wmctrl", "-l");
const activeTitle = () => machine.run("xdotool", "getactivewindow", "getwindowname");

test("an overlay appears dressed and in its place, and the focus stays where it was", async () => {
	const other = await open("other", application);
	other.show({ takesFocus: true });
	await until(() => other.state.isFocused);

	const pill = await open("about:blank#7");
	await until(async () => !(await shownTitles()).includes("about:blank#7"));
	const hints = [
		/_NET_WM_STATE\(ATOM\) = .*ABOVE/,
		/SKIP_TASKBAR/,
		/_NET_WM_DESKTOP\(CARDINAL\) = 4294967295/,
		/WM_CLASS\(STRING\) = "Corvalen", "Corvalen"/,
		/_NET_FRAME_EXTENTS\(CARDINAL\) = 0, 0, 0, 0/,
	];
	// The second round calls show while the window manager is still forgetting the window, so
	// showing is put off until that is done and the hints have to be there again.
	for (const _round of ["first", "at once after hiding"]) {
		pill.show({ takesFocus: false });
		for (const hint of hints)
			await until(async () => hint.test(await machine.run("xprop", "-id", String(pill.id))), String(hint));
		const place = /upper-left X: +100\n.*upper-left Y: +80/;
		expect(await machine.run("xwininfo", "-id", String(pill.id))).toMatch(place);
		expect(pill.state).toMatchObject({ bounds: overlay.bounds, isVisible: true, isFocused: false });
		// The point lies inside the overlay, which spans 100 to 400 across and 80 to 200 down; a
		// click on it must not take the focus either.
		await machine.run("xdotool", "mousemove", "150", "100", "click", "1");
		expect(await activeTitle()).toBe("other");
		pill.hide();
	}
	await until(async () => !(await shownTitles()).includes("about:blank#7"));
	other.hide();
});

test("a window that is hidden right after a change of size has that size", async () => {
	const pill = await open("about:blank#8", { focusable: true });
	const height = async () => /Height: (\d+)/.exec(await machine.run("xwininfo", "-id", String(pill.id)))?.[1];
	// Neighbouring heights differ, so a lost change would leave the previous one and fail the
	// round.
	for (const wanted of [300, 110, 290, 120, 280, 130]) {
		pill.show({ takesFocus: false });
		await until(async () => (await shownTitles()).includes("about:blank#8"));
		pill.setBounds({ height: wanted });
		// Deliberately without waiting: the manager may drop the window before it handles the new
		// size, which is then asked for once more after the withdrawal.
		pill.hide();
		await until(async () => !(await shownTitles()).includes("about:blank#8"));
		await until(async () => (await height()) === String(wanted), `a height of ${wanted}`);
	}
});

test("a window keeps the application's icon when its page brings one", async () => {
	const window = await open("with icon", application);
	const asNumbers = ["-notype", "-f", "_NET_WM_ICON", "32c"];
	const xprop = (...args: string[]) => machine.run("xprop", "-id", String(window.id), ...asNumbers, ...args);
	const icon = () => xprop(" = $0+\n", "_NET_WM_ICON");
	// The window manager gives a smaller one to whoever has none
	const ours = await until(async () => (await icon()).split(",").length > 128 * 128 && icon());
	// An icon of one pixel, as a page would bring it. The change starts the icon timer, and ours
	// is written back when it runs out. That write starts the timer again, but the next comparison
	// finds equal data and stops there.
	await xprop("-set", "_NET_WM_ICON", "1, 1, 0");
	await until(async () => (await icon()) === ours, "our icon");
	window.hide();
});

test("a window's state follows the user and ourselves, and outlives hiding", async () => {
	const window = await open("main", application);
	const seen: string[] = [];
	window.onChange((state, before) => {
		if (state.isMaximized !== before.isMaximized) seen.push(`maximized ${state.isMaximized}`);
		if (state.isMinimized !== before.isMinimized) seen.push(`minimized ${state.isMinimized}`);
	});
	window.show({ takesFocus: true });
	await until(() => window.state.isFocused);
	await machine.run("wmctrl", "-r", "main", "-e", "0,200,150,500,400");
	await until(() => window.state.bounds.x === 200 && window.state.bounds.width === 500);
	// Width 10 is raised to the minimum of 60, while y and height keep what wmctrl set. The state
	// changes at once, before the server has answered.
	window.setBounds({ x: 220, width: 10 });
	expect(window.state.bounds).toEqual({ x: 220, y: 150, width: 60, height: 400 });

	window.setMaximized(true);
	await until(() => window.state.isMaximized && window.state.bounds.width > 1000);
	// The bounds from before maximizing survive hiding: show hands them to the manager together
	// with the maximized state, so the width can return to 60 further down.
	window.hide();
	window.show({ takesFocus: true });
	await until(() => window.state.isFocused && window.state.bounds.width > 1000);
	window.setMaximized(false);
	await until(() => window.state.bounds.width === 60);
	window.minimize();
	await until(() => window.state.isMinimized);
	window.restore();
	await until(() => !window.state.isMinimized && window.state.isFocused);
	// Hiding and showing while maximized must add no entry, because state reports are ignored
	// unless the window is shown.
	expect(seen).toEqual(["maximized true", "maximized false", "minimized true", "minimized false"]);
	window.hide();
});

test("a window follows the pointer while the button is down, and lets clicks through when told to", async () => {
	const below = await open("below", { ...application, bounds: { x: 400, y: 300, width: 300, height: 200 } });
	below.show({ takesFocus: false });
	const window = await open("dragged");
	window.show({ takesFocus: false });
	await until(async () => (await shownTitles()).includes("dragged"));
	await machine.run("xdotool", "mousemove", "150", "100", "mousedown", "1");
	// The drag is measured from where the pointer is when it starts, so the pointer must have
	// arrived first.
	await until(() => desktop.screen.cursor().x === 150);
	window.startMove();
	await machine.run("xdotool", "mousemove", "450", "360");
	// The pointer went 300 right and 260 down, which takes the corner from 100,80 to 400,340.
	await until(() => window.state.bounds.x === 400 && window.state.bounds.y === 340);
	await machine.run("xdotool", "mouseup", "1");

	window.setClickThrough(true);
	// The pointer is still at 450,360, where both windows overlap, so the click reaches the lower
	// one only if the upper one lets it through.
	await machine.run("xdotool", "click", "1");
	await until(() => below.state.isFocused);
	expect(window.state.bounds.x).toBe(400);
});

test("a window disappears at once where nobody minimises it, and comes back", async () => {
	const window = await open("alone", application);
	window.show({ takesFocus: true });
	const isShown = async () =>
		(await machine.run("xwininfo", "-id", String(window.id))).includes("Map State: IsViewable");
	await until(isShown);
	await machine.run("openbox", "--exit");
	// A failing wmctrl is the sign that the manager has gone.
	await until(() =>
		machine.run("wmctrl", "-m").then(
			() => false,
			() => true,
		),
	); // nobody answers
	await machine.run("xprop", "-root", "-remove", "_NET_SUPPORTED");
	// With no manager to do it, the window is withdrawn and marked as minimised by our own code.
	window.minimize();
	await until(async () => window.state.isMinimized && !(await isShown()));
	window.restore();
	await until(async () => !window.state.isMinimized && (await isShown()));

	const last = await open("last", application);
	last.show({ takesFocus: true });
	window.minimize();
	window.restore(); // at once
	last.minimize();
	// The later window's minimizing serves as the clock: by then the earlier request has had its
	// chance to hide the restored window wrongly.
	await until(() => last.state.isMinimized);
	expect(window.state.isMinimized).toBe(false);
});

test("a screen that isn't there is an error that names it", async () => {
	await expect(startX11({ env: { DISPLAY: ":987" } })).rejects.toThrow(":987");
});
