import { expect, test, vi } from "vitest";
import { cancellable } from "#shell/browser/emitter.ts";
import { fakeShell } from "#testing/fakeShell.ts";
import { registerAppEvents } from "./appEvents.ts";
import type { Start } from "./start.ts";

test("a logout asks twice: the second request doesn't cut off what the first one saves", async () => {
	const shell = fakeShell();
	const exit = vi.fn<(code: number) => void>();
	Object.assign(shell.app, { exit });
	registerAppEvents({ shell, slots: {} } as unknown as Start);
	const requests = [cancellable(), cancellable()];
	for (const request of requests) shell.app.events.emit("before-quit", request);
	expect(requests.map(({ isPrevented }) => isPrevented)).toEqual([true, true]);
	await vi.waitFor(() => expect(exit.mock.calls).toEqual([[0]]));
});
