// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import { createLogger } from "./logger.ts";

/**
 * Logging returns nothing to wait for. A timer fires only after the pending promise callbacks have
 * run, by which time the mocked calls are done.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));
afterEach(() => void vi.restoreAllMocks());

test("entries below the main process's level stay in the window, and the level is asked for once", async () => {
	const log = vi.fn<NonNullable<AppBridge["log"]>>(async () => ({ success: true }));
	// With "warn" as the level, the info entry is held back and the error passes.
	const getLogLevel = vi.fn<NonNullable<AppBridge["getLogLevel"]>>(async () => "warn");
	const logger = createLogger({ log, getLogLevel });
	logger.info("quiet");
	logger.error("loud", new Error("why"), "settings");
	await settled();
	expect(getLogLevel).toHaveBeenCalledOnce();
	// The Error arrives as a plain record with its message, and the two entries share one level
	// request.
	expect(log.mock.calls).toEqual([
		[
			expect.objectContaining({
				level: "error",
				message: "loud",
				scope: "settings",
				source: "renderer",
				meta: expect.objectContaining({ message: "why" }),
			}),
		],
	]);
});

test("a bridge that refuses the entry leaves it to the console", async () => {
	const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
	// A warning also passes the "info" level that applies when the level can't be read, so the
	// entry gets as far as the refused call.
	createLogger(standInBridge()).warn("late", { step: 2 }, "start");
	await settled();
	expect(warn).toHaveBeenCalledWith("[WARN][start] late", { step: 2 });
});
