import { afterAll, beforeAll, expect, test } from "vitest";
import { startShell, type TestShell } from "#testing/testShell.ts";

let running: TestShell;
beforeAll(async () => {
	running = await startShell({
		pages: {
			"pill.html": `<!doctype html><title>Pill</title><body style="margin:0;background:transparent">
				<button style="position:absolute;left:50px;top:50px;width:100px;height:40px;border:0;background:rgb(0,128,0)" onclick="appBridge.tell('clicked')"></button>`,
		},
	});
});
afterAll(() => running.end());

test("look", async () => {
	const { shell, desktop, complaints } = running;
	const back = shell.windows.create({ width: 800, height: 600, x: 0, y: 0, title: "Back" });
	await back.page.loadApp();
	back.show();
	const ready = performance.now();
	const pill = shell.windows.create({ width: 200, height: 140, x: 100, y: 100, transparent: true, focusable: false, alwaysOnTop: true, type: "toolbar" });
	pill.once("ready-to-show", () => console.log("ready to show", performance.now() - ready));
	await pill.page.load("https://app.invalid/pill.html");
	console.log("loaded");
	pill.showWithoutFocus();
	await new Promise((r) => setTimeout(r, 800));
	await desktop.run("import", "-window", "root", "-crop", "900x700+0+0", "/tmp/shot.png");
	const told: unknown[] = [];
	shell.messages.on("test-tell", (_p, v) => void told.push(v));
	await desktop.run("xdotool", "mousemove", "200", "170", "click", "1");
	await new Promise((r) => setTimeout(r, 300));
	console.log(told, back.isFocused, pill.isFocused);
	console.log(complaints);
});
