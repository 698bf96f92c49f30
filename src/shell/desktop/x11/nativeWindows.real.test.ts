import { afterAll, beforeAll, expect, test } from "vitest";
import type { Desktop, NativeWindow, NativeWindowOptions } from "#shell/desktop/desktop.ts";
import { createX11Desktop } from "./createX11Desktop.ts";
import { silent, TestScreen } from "./testScreen.ts";

let screen: TestScreen;
let desktop: Desktop;
beforeAll(async () => {
	screen = await TestScreen.start();
	desktop = await createX11Desktop({ display: screen.display, log: silent, onLost: () => {} });
});
afterAll(async () => {
	await desktop.close();
	await screen.stop();
});

const overlay: NativeWindowOptions = {
	type: "toolbar",
	bounds: { x: 100, y: 80, width: 300, height: 120 },
	className: "Corvalen",
	skipTaskbar: true,
	allWorkspaces: true,
	alwaysOnTop: true,
	resizable: false,
	minimumSize: { width: 60, height: 30 },
	focusable: false,
};

/** A plain X program stands for the browser: its first window is caught by process and title. */
async function open(title: string, options: Partial<NativeWindowOptions> = {}): Promise<NativeWindow> {
	const program = screen.spawn("xev", ["-name", title, "-bw", "0"]);
	desktop.nativeWindows?.watchBrowser(program.pid ?? 0);
	const window = await desktop.nativeWindows?.adopt(title, { ...overlay, ...options });
	if (!window) throw new Error("No native windows");
	return window;
}
const activeTitle = () => screen.run("xdotool", "getactivewindow", "getwindowname");

test("an overlay appears dressed and in its place, and the focus stays where it was", async () => {
	const other = await open("other", { type: "normal", focusable: true });
	other.show({ takesFocus: true });
	await screen.until(() => other.state.isFocused);

	const pill = await open("about:blank#7");
	await screen.until(async () => !(await screen.run("wmctrl", "-l")).includes("about:blank#7"));
	for (const _round of ["first", "again after hiding"]) {
		pill.show({ takesFocus: false });
		const hints = [
			/_NET_WM_STATE\(ATOM\) = .*ABOVE/,
			/SKIP_TASKBAR/,
			/_NET_WM_DESKTOP\(CARDINAL\) = 4294967295/,
		];
		hints.push(/WM_CLASS\(STRING\) = "Corvalen", "Corvalen"/, /_NET_FRAME_EXTENTS\(CARDINAL\) = 0, 0, 0, 0/);
		for (const hint of hints)
			await screen.until(
				async () => hint.test(await screen.run("xprop", "-id", String(pill.id))),
				String(hint),
			);
		expect(await screen.run("xwininfo", "-id", String(pill.id))).toMatch(
			/upper-left X: +100\n.*upper-left Y: +80/,
		);
		expect(pill.state).toMatchObject({ bounds: overlay.bounds, isVisible: true, isFocused: false });
		expect(await activeTitle()).toBe("other");
		pill.hide();
	}
});
