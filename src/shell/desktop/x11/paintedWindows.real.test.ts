/*
 * Checks painted windows on a running X desktop by what shows from outside: colours in
 * screenshots, the stacking order and the pointer events that arrive. One desktop without a
 * compositor serves all tests. Its background is blue and every picture red, so a pixel tells
 * whether a window covers it. Tests that start a compositor wait for its end, since later ones
 * count on cut windows.
 */
import { deflateSync } from "node:zlib";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Desktop, PaintedPointerEvent, PaintedWindow } from "#shell/desktop/desktop.ts";
import { startDesktop, type TestDesktop, until } from "#testing/testDesktop.ts";
import { startWindow, startX11 } from "#testing/testX11.ts";
import type { Rect, Size } from "#types/shell.ts";

let machine: TestDesktop;
let desktop: Desktop;
beforeAll(async () => {
	machine = await startDesktop({ hasCompositor: false });
	desktop = await startX11(machine);
	await machine.run("xsetroot", "-solid", "#0000ff");
});
afterAll(async () => {
	await desktop.close();
	await machine.end();
});

/** A red picture of any size; `alpha` is asked for each pixel. */
function png({ width, height }: Size, alpha: (x: number, y: number) => number): Uint8Array {
	// One byte more per row, left at 0: PNG's filter type, here none. At a width of 100 a row
	// takes 401 bytes, so pixel 2 of row 1 starts at 401 + 1 + 8 = 410.
	const rows = Buffer.alloc(height * (width * 4 + 1));
	for (let y = 0; y < height; y++)
		for (let x = 0; x < width; x++) rows.set([255, 0, 0, alpha(x, y)], y * (width * 4 + 1) + 1 + x * 4);
	// The length counts the data alone. The last four bytes, PNG's checksum, stay zero, so the
	// decoder must not insist on it.
	const chunk = (type: string, data: Buffer) => {
		const head = Buffer.alloc(8);
		head.writeUInt32BE(data.length);
		head.write(type, 4, "latin1");
		return Buffer.concat([head, data, Buffer.alloc(4)]);
	};
	const header = Buffer.from([0, 0, 0, 0, 0, 0, 0, 0, 8, 6, 0, 0, 0]);
	header.writeUInt32BE(width);
	header.writeUInt32BE(height, 4);
	const signature = Buffer.from("89504e470d0a1a0a", "hex");
	return Buffer.concat([signature, chunk("IHDR", header), chunk("IDAT", deflateSync(rows))]);
}
const colourAt = async (x: number, y: number) => {
	const shot = ["-window", "root", "-crop", `1x1+${x}+${y}`, "-depth", "8", "txt:-"];
	return /#[0-9A-F]{6}/.exec(await machine.run("import", ...shot))?.[0];
};
const paint = async (bounds: Rect, alpha: (x: number, y: number) => number): Promise<PaintedWindow> => {
	const window = await desktop.nativeWindows?.createPainted(bounds);
	if (!window) throw new Error("No painted windows");
	window.paint(png(bounds, alpha));
	window.show();
	// The last pixel inside the bounds, (699, 499) for 600 by 400 at (100, 100). `alpha` has to be
	// dense there, or the wait never sees red.
	const corner = [bounds.x + bounds.width - 1, bounds.y + bounds.height - 1] as const;
	await until(async () => (await colourAt(...corner)) === "#FF0000", "what was painted");
	return window;
};

// 600 by 400 pixels are 960,000 bytes. 104 rows of 2,400 bytes fit into a strip, so the frame
// takes four requests, the last with 88 rows.
test("a window is cut to what was painted, and half transparent as soon as a compositor runs", async () => {
	// Large enough to need several requests for one frame.
	const window = await paint({ x: 100, y: 100, width: 600, height: 400 }, (x) => (x < 300 ? 128 : 255));
	expect(await colourAt(200, 200)).toBe("#0000FF");
	expect(window.shape()).toEqual([{ x: 300, y: 0, width: 300, height: 400 }]);

	const compositor = machine.start("picom", "--backend", "xrender", "--config", "/dev/null");
	await until(() => desktop.nativeWindows?.hasCompositor());
	await until(async () => (await colourAt(200, 200)) === "#C04040"); // red over this compositor's own grey
	// Nothing is painted again: the compositor's selection losing its owner is enough to have the
	// window cut anew.
	compositor.kill();
	await until(async () => (await colourAt(200, 200)) === "#0000FF");
	window.destroy();
});

test("nothing is seen above a locked screen, and all of it afterwards", async () => {
	const before = await paint({ x: 100, y: 100, width: 100, height: 100 }, () => 255);
	const compositor = machine.start("picom", "--backend", "xrender", "--config", "/dev/null");
	await until(() => desktop.nativeWindows?.hasCompositor());
	const lock = machine.start("i3lock", "--nofork", "--color=00ff00");
	await until(async () => (await colourAt(150, 150)) === "#00FF00");
	let isUnlocked = false;
	// Asked while the lock is up, so the flag must still be false when the stacking order has been
	// checked.
	const unlocked = desktop.input.whenUnlocked?.().then(() => (isUnlocked = true));
	before.raise();
	const later = await desktop.nativeWindows!.createPainted({ x: 300, y: 100, width: 100, height: 100 });
	later.paint(png(later.bounds, () => 255));
	later.show();
	// The topmost window is listed first. Each one goes right below the lock when raised, so the
	// later one, at +300+100, ends up above the earlier.
	await until(async () => {
		const [top, ...others] = (await machine.run("xwininfo", "-root", "-children"))
			.split("\n")
			.filter((line) => /i3lock|100x100/.test(line));
		return top?.includes("i3lock") && others.length === 2 && others[0]?.includes("+300+100");
	}, "both right below the lock");
	expect([await colourAt(150, 150), isUnlocked]).toEqual(["#00FF00", false]);
	lock.kill();
	await unlocked;
	await until(async () => (await colourAt(150, 150)) === "#FF0000");
	expect(await colourAt(350, 150)).toBe("#FF0000");
	compositor.kill();
	await until(() => !desktop.nativeWindows?.hasCompositor());
	for (const window of [before, later]) window.destroy();
});

test("growing to the upper left keeps what is painted in its place until the next frame", async () => {
	const window = await paint({ x: 400, y: 400, width: 100, height: 100 }, () => 255);
	// The right and bottom edges stay at 500, so the old frame is laid against them: 200 - 100 =
	// 100 inside the window, which is 400 on the screen, as before.
	window.setBounds({ x: 300, y: 300, width: 200, height: 200 });
	await until(async () => (await colourAt(499, 499)) === "#FF0000");
	expect(await colourAt(399, 399)).toBe("#0000FF");
	// Smaller than the window, it goes to the lower right as well, and (399, 399) stays cut off.
	window.paint(png({ width: 100, height: 100 }, () => 255)); // a frame that was under way
	expect(await colourAt(399, 399)).toBe("#0000FF");
	window.paint(png({ width: 200, height: 200 }, () => 255));
	await until(async () => (await colourAt(310, 310)) === "#FF0000");
	window.destroy();
});

test("the pointer is reported where something is painted, the focus stays elsewhere, and a click-through window hears nothing", async () => {
	desktop.nativeWindows?.watchBrowser(0);
	startWindow(machine, "editor");
	await until(async () => (await desktop.input.activeWindow())?.title === "editor");

	const window = await paint({ x: 100, y: 100, width: 200, height: 100 }, (x) => (x < 20 ? 0 : 255));
	const heard: Partial<PaintedPointerEvent>[] = [];
	window.onPointer(({ type, x, y, button, buttons, deltaY, modifiers }) =>
		heard.push({
			type,
			x,
			y,
			button,
			buttons,
			...(deltaY && { deltaY }),
			...(modifiers.shift && { modifiers }),
		}),
	);
	// Column 10 is among the 20 empty ones, outside the input region: the first event heard is the
	// entry at column 50.
	await machine.run("xdotool", "mousemove", "110", "120");
	await machine.run("xdotool", "mousemove", "150", "120", "click", "1", "click", "5");
	await until(() => heard.length === 5);
	const place = { x: 50, y: 20 };
	expect(heard).toEqual([
		{ type: "enter", ...place, button: "none", buttons: 0 },
		{ type: "move", ...place, button: "none", buttons: 0 },
		{ type: "down", ...place, button: "left", buttons: 1 },
		{ type: "up", ...place, button: "left", buttons: 0 },
		{ type: "wheel", ...place, button: "none", buttons: 0, deltaY: 53 },
	]);
	expect((await desktop.input.activeWindow())?.title).toBe("editor");

	// With its input region emptied, the window loses the pointer though it hasn't moved: the
	// sixth and last event.
	window.setClickThrough(true);
	await until(() => heard.at(-1)?.type === "leave");
	await machine.run("xdotool", "mousemove", "160", "130", "click", "1");
	await until(() => desktop.screen.cursor().x === 160);
	expect(heard).toHaveLength(6);
	window.destroy();
});
