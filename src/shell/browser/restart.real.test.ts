import { setTimeout as sleep } from "node:timers/promises";
import { expect, test } from "vitest";
import { until } from "#testing/testDesktop.ts";
import { startShell } from "#testing/testShell.ts";

test("a window comes back, also when the browser is killed again while it is being opened", async () => {
	const { shell, desktop, end } = await startShell();
	const window = shell.windows.create({ x: 10, y: 20, width: 300, height: 200 });
	await window.page.loadApp({ panel: "true" });
	window.show();
	const killed = new Set<number>();
	for (const pauseMs of [0, 100, 600]) {
		const pid = await until(async () => {
			const pattern = `chromium.*--remote-debugging-pipe.*=${desktop.env.HOME}`;
			const found = (await desktop.run("pgrep", "-of", pattern)).split("\n").map(Number);
			return found.find((one) => !killed.has(one));
		});
		await sleep(pauseMs); // it starts, or its windows are on their way
		process.kill(pid, "SIGKILL");
		killed.add(pid);
	}
	await until(async () => (await window.page.run("location.search")) === "?panel=true");
	await until(async () => (await desktop.run("wmctrl", "-lG")).includes(" 10   20   300  200 "));
	expect(window.isVisible).toBe(true);
	await end();
});
