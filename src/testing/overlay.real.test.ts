/*
 * Tries the small dictation window with a real pointer and keyboard: how it grows, opens its menu,
 * is dragged, and shows notices. Sizes and places come from the window in the main process, the
 * visible state from its page, and the two change at different moments, so both are awaited. The
 * tests share one application, so each takes its points from the window's present bounds, and the
 * one that drags it puts it back.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { beforeAll, beforeEach, expect, test } from "vitest";
import { sharedApp, type TestApp } from "./testApp.ts";
import { until } from "./testDesktop.ts";

let app: TestApp;
beforeAll(async () => {
	app = await sharedApp();
	// It takes the keyboard when its splash is over, and the overlay's menu goes.
	await until(() => app.page("controlPanelWindow", "document.querySelector('.statusbar') !== null"), "panel");
});
/** Escape hides it where its menu has gone before, as it may on a busy computer. */
beforeEach(() => app.main(({ made }) => made.windowManager.showDictationPanel()));

const bounds = async () => (await app.main(({ made }) => made.windowManager.mainWindow?.bounds))!;
/**
 * Gives a function that can be handed to until and asks anew each time; a second pair of brackets
 * asks just once. The selector stands between double quotes and so can't contain any.
 */
const shows = (selector: string) => () =>
	app.page<boolean>("mainWindow", `document.querySelector("${selector}") !== null`);
/** The menu: before its window has the keyboard, a key would go elsewhere. */
const hasKeyboard = () =>
	app.page<boolean>(
		"mainWindow",
		"document.hasFocus() && document.activeElement.matches('[data-dictation-search]')",
	);
/** Its button appears above the microphone, and goes when the pointer is on neither. */
const pressMenu = async (point: (up: number) => Promise<unknown>) => {
	await until(async () => {
		await point(32);
		await until(shows(".side-button"));
		await point(80);
		// This wait ends in two ways: the pointer is on the button, or the button has gone before
		// the pointer got there. The line after it tells which, and in the second case all begins
		// again at the microphone.
		await until(async () => !(await shows(".side-button:not(:hover)")()));
		return shows(".side-button")();
	}, "the pointer on the menu's button");
	await app.desktop.run("xdotool", "click", "1");
};

test("the overlay grows and shrinks, and its corner stays where it is to the pixel", async () => {
	await until(shows(".mic"));
	const rest = await until(async () => {
		const { width, ...place } = await bounds();
		return width < 144 && { width, ...place }; // it has measured what it shows
	});
	// The right and bottom edges are what must stay: at x 900 and 96 wide the right edge is 996,
	// and after growing to 340 the window has to begin at 656.
	const corner = { right: rest.x + rest.width, bottom: rest.y + rest.height };
	const point = (up: number) =>
		app.desktop.run("xdotool", "mousemove", String(corner.right - 32), String(corner.bottom - up));
	// Waits until the window is at least this large, then compares the corner exactly, so being
	// one pixel off fails.
	const hasGrownTo = async (width: number, height: number) => {
		const now = await until(async () => {
			const found = await bounds();
			return found.width >= width && found.height >= height && found;
		});
		expect({ right: now.x + now.width, bottom: now.y + now.height }).toEqual(corner);
	};

	await point(32);
	await until(shows(".mic[data-state=hover]"));
	await hasGrownTo(340, 96);
	// A pointer that rests is still there when the page has grown under it.
	await until(() => app.page("mainWindow", "innerWidth >= 340 && document.querySelector('.tip') !== null"));
	await pressMenu(point);
	await hasGrownTo(340, 300);
	await until(hasKeyboard);
	await app.desktop.run("xdotool", "key", "Escape");
	// The pointer has to leave too, since the window stays large while the pointer rests on it.
	await app.desktop.run("xdotool", "mousemove", "300", "300");
	await until(async () => (await bounds()).width === rest.width);
	expect(await bounds()).toEqual(rest);
});

test("the overlay's menu goes when somebody works elsewhere", async () => {
	const { x, y, width, height } = await bounds();
	// Beside the last click: at the same pixel, so soon, it would be the second half of a double click.
	const point = (up: number) =>
		app.desktop.run("xdotool", "mousemove", String(x + width - 24), String(y + height - up));
	await pressMenu(point);
	await until(hasKeyboard);
	await app.desktop.run("xdotool", "mousemove", "300", "300", "click", "1");
	await until(async () => !(await shows(".overlay-menu")()));
});

test("a drag moves the overlay, however quick it is", async () => {
	const { run } = app.desktop;
	const start = await bounds();
	const [x, y] = [start.x + start.width - 32, start.y + start.height - 32];
	await run("xdotool", "mousemove", String(x), String(y));
	await until(shows(".mic[data-state=hover]"));
	await run("xdotool", "mousedown", "1");
	// Ten steps of 50 pixels, so 500 to the left and 500 up, with hardly a pause between them.
	for (let step = 1; step <= 10; step++) {
		await run("xdotool", "mousemove", String(x - 50 * step), String(y - 50 * step));
		await sleep(10);
	}
	await until(shows("[data-dragging]"));
	await run("xdotool", "mousemove", "5", String(y - 500)); // farther than it can follow
	await sleep(100);
	await run("xdotool", "mouseup", "1");
	await until(async () => !(await shows("[data-dragging], .mic[data-state=hover]")()));
	const moved = await bounds();
	// Only the height is compared with the pointer's way, as the last move went farther left than
	// the window can.
	expect(start.y + start.height - (moved.y + moved.height)).toBe(500);
	// Once the button is released, the window must no longer follow the pointer.
	await run("xdotool", "mousemove", "10", "10");
	await sleep(100);
	const left = await bounds();
	expect([left.x + left.width, left.y + left.height]).toEqual([
		moved.x + moved.width,
		moved.y + moved.height,
	]);
	expect(await shows(".mic[data-state=recording]")()).toBe(false); // a drag is no click
	// Back to its corner for the tests that come after.
	await app.main(({ made }) => made.windowManager.setPanelStartPosition("bottom-right"));
});

test("a notice brings back an overlay that was hidden", async () => {
	const isVisible = () => app.main(({ made }) => made.windowManager.isDictationPanelVisible());
	await app.page("mainWindow", "appBridge.hideWindow()");
	await until(async () => !(await isVisible()), "the hidden overlay");
	await app.main(({ made }) => made.broadcasting.broadcastToWindows("corrections-learned", ["cumin"]));
	await until(isVisible, "the notice");
});

test("a notice lies clear of the buttons beside it, and is seen whole when its details unfold", async () => {
	const notice = { title: "No microphone", detail: "NotFoundError", duration: 0 };
	const tell = (trouble: typeof notice | null) =>
		app.main(({ made }, told) => made.broadcasting.broadcastToWindows("recording-trouble", told), trouble);
	// The rectangle is turned into a plain object, which can be handed from the page to the test.
	const boxOf = (selector: string) =>
		app.page<DOMRect>("mainWindow", `document.querySelector("${selector}").getBoundingClientRect().toJSON()`);
	await until(shows(".mic"));
	await tell(notice);
	await until(shows(".toast summary"));
	const { x, y, width, height } = await bounds();
	await app.desktop.run("xdotool", "mousemove", String(x + width - 32), String(y + height - 32));
	await until(shows(".side-button"));
	// The notice has to end left of the button, which appears only while the pointer is on the
	// microphone.
	await until(async () => (await boxOf(".toast:has(summary)")).right < (await boxOf(".side-button")).left);
	await app.page("mainWindow", "document.querySelector('.toast summary').click()");
	await until(shows(".toast details[open]"));
	// A negative top would mean that the unfolded notice reaches beyond the window's upper edge
	// and is cut off there.
	await until(async () => (await boxOf(".toasts")).top > 0, "room for the details");
	await tell(null);
});
