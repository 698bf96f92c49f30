import { setTimeout as pause } from "node:timers/promises";
import { afterEach, expect, test, vi } from "vitest";
import { createCommandRunner } from "./commandRunner.ts";

afterEach(() => void vi.useRealTimers());

test("an opened application may end at any time: an error thrown then would fail this run", async () => {
	vi.useFakeTimers({ toFake: ["setTimeout"] });
	const launched = createCommandRunner(process.env).launch("sleep", ["0.1"]);
	vi.runAllTimers(); // as if it had run for longer than a starter does
	await expect(launched).resolves.toBeUndefined();
	await pause(200);
});
