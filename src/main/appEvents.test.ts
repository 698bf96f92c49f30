import { expect, test, vi } from "vitest";
import { cancellable } from "#shell/browser/emitter.ts";
import { fakeShell } from "#testing/fakeShell.ts";
import { registerAppEvents } from "./appEvents.ts";
import type { Start } from "./start.ts";

test("a logout asks twice: the second request doesn't cut off what the first one saves", async () => {
	const shell = fakeShell();
	registerAppEvents({ shell, slots: {} } as unknown as Start);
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
