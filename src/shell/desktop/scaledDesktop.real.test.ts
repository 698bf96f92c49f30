/*
 * Doubles the scaling of a real desktop and checks that the application keeps its own units while
 * windows cover twice as many pixels each way, with a transparent window, the pointer and a plain
 * window.
 */
import { expect, test } from "vitest";
import { startDesktop, until } from "#testing/testDesktop.ts";
import { startShell } from "#testing/testShell.ts";

test("on a display of 200 % windows stand where the application means, at the size that people see", async () => {
	const desktop = await startDesktop(); // 1600 x 1000 pixels
	// 192 dpi are twice the usual 96, hence the factor 2 and a screen of 800 x 500. This must be
	// set before the shell starts, which takes the factor when it opens the desktop.
	await desktop.run("sh", "-c", "echo 'Xft.dpi: 192' | xrdb -merge");
	const { shell, end, complaints } = await startShell({ desktop });
	expect(shell.screen.primary()).toMatchObject({ bounds: { width: 800, height: 500 }, scaleFactor: 2 });
	const bounds = { x: 690, y: 390, width: 100, height: 100 };
	const window = shell.windows.create({ ...bounds, transparent: true, title: "Pill" });
	await window.page.loadApp();
	window.showWithoutFocus();
	await until(async () => (await window.page.run("[innerWidth, devicePixelRatio].join()")) === "100,2");
	expect(window.bounds).toEqual(bounds);
	// In pixels: 1480 / 2 = 740 and 880 / 2 = 440, the middle of the window at 690 + 50 and 390 +
	// 50.
	await desktop.run("xdotool", "mousemove", "1480", "880");
	await until(() => shell.screen.cursor().x === 740);
	expect(shell.screen.cursor()).toEqual({ x: 740, y: 440 });

	const plain = shell.windows.create({ x: 100, y: 50, width: 300, height: 200 });
	await plain.page.loadApp();
	plain.show();
	const place = async () => {
		const id = await desktop.run("xdotool", "search", "--onlyvisible", "--name", "^Test$");
		return desktop.run("xdotool", "getwindowgeometry", id.split("\n").at(-1) ?? "");
	};
	// The tool reports real pixels, so 300 x 200 has to appear doubled.
	await until(async () => /600x400/.test(await place()));
	expect(complaints).toEqual([]);
	await end();
	await desktop.end();
});
