import { expect, test, vi } from "vitest";
import { Running } from "#helpers/app/running.ts";
import { cancellable } from "#shell/browser/emitter.ts";
import { fakeShell } from "#testing/fakeShell.ts";
import { testWindowManager } from "#testing/testWindowManager.ts";
import { registerAppEvents } from "./appEvents.ts";
import { DeepLinks } from "./deepLinks.ts";
import { onSecondInstance } from "./singleInstance.ts";
import type { Start } from "./start.ts";

test("a logout asks twice: the second request doesn't cut off what the first one saves", async () => {
	const shell = fakeShell();
	registerAppEvents({ shell, slots: {}, running: new Running() } as unknown as Start);
	const finish = vi.spyOn(shell.app, "quit").mockReturnValue();
	const isHeldBack = () => {
		const request = cancellable();
		shell.app.events.emit("before-quit", request);
		return request.isPrevented;
	};
	expect([isHeldBack(), isHeldBack()]).toEqual([true, true]);
	await vi.waitFor(() => expect(finish).toHaveBeenCalledOnce());
	expect(isHeldBack()).toBe(false);
});

test("whoever quits while a full disk takes no words is asked until they leave them", async () => {
	const shell = fakeShell({ dataPath: "/proc" }); // never has room
	const page = { ask: async (channel: string) => channel === "is-unsaved" };
	const slots = { windowManager: { controlPanelWindow: { page } } };
	registerAppEvents({ shell, slots, running: new Running() } as unknown as Start);
	const finish = vi.spyOn(shell.app, "quit").mockReturnValue();
	const ask = vi.spyOn(shell.dialogs, "message").mockResolvedValueOnce(0).mockResolvedValueOnce(1);
	shell.app.events.emit("before-quit", cancellable());
	await vi.waitFor(() => expect(finish).toHaveBeenCalledOnce());
	expect(ask).toHaveBeenCalledTimes(2);
	expect(ask).toHaveBeenLastCalledWith(expect.objectContaining({ buttons: ["Retry", "Quit"] }));
});

test("an engine ends only after the windows: what waits for it there is broken off, and hasn't failed", async () => {
	const shell = fakeShell();
	const running = new Running();
	registerAppEvents({ shell, slots: {}, running } as unknown as Start);
	const window = shell.windows.create({ width: 1, height: 1 });
	const stop = vi.fn<() => void>(() => expect(window.isDestroyed).toBe(true));
	running.servers.register("llama", stop);
	shell.app.quit();
	await vi.waitFor(() => expect(stop).toHaveReturned());
});

test("who starts the application while it ends, before there were windows, gets it anew", () => {
	const shell = fakeShell();
	onSecondInstance({ shell, slots: {}, links: new DeepLinks("corvalen", {}) } as unknown as Start);
	const before = process.listeners("exit");
	shell.app.events.emit("before-quit", cancellable());
	shell.app.events.emit("second-instance", ["corvalen"]);
	const [startAgain, ...others] = process.listeners("exit").filter((listener) => !before.includes(listener));
	expect([typeof startAgain, others]).toEqual(["function", []]);
	process.off("exit", startAgain!);
});

test("who starts the application twice in a row gets its windows once", async () => {
	const { shell, manager } = testWindowManager();
	const slots = { windowManager: manager };
	const links = new DeepLinks("corvalen", slots);
	onSecondInstance({ shell, slots, links } as unknown as Start);
	shell.app.events.emit("second-instance", ["corvalen"]);
	expect(shell.windows.created).toEqual([]);
	await manager.createMainWindow(); // the start itself, minimised
	links.windowsAreOpen();
	await vi.waitFor(() => expect(manager.controlPanelWindow?.isVisible).toBe(true));
	expect(shell.windows.created).toHaveLength(2);
});
