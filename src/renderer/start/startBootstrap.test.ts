// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import {
	type BootstrapInput,
	type BootstrapState,
	initialBootstrapState,
	startBootstrap,
} from "./startBootstrap.ts";
import { accountSteps, catalogueSteps } from "./startupSteps.ts";

let hasLocalData = false;
vi.mock("#renderer/app/bridge.ts", async () => {
	const { standInBridge } = await import("#renderer/bridge/standInBridge.ts");
	return { bridge: standInBridge({ hasLocalData: async () => hasLocalData }) };
});

beforeEach(() => {
	// Emptied in place, because startBootstrap loops over this same array. Each test then adds
	// only the steps it needs.
	catalogueSteps.length = 0;
	localStorage.clear();
	vi.useFakeTimers();
});
afterEach(() => {
	vi.useRealTimers();
});

const signedOut = { isSignedIn: false, isGracePeriodOnly: false, user: null };
const signedIn = { isSignedIn: true, isGracePeriodOnly: false, user: { id: "1" } };

/**
 * Merges each partial report into the state, as a window would, and keeps the phases in the order
 * they came. The caller gets the object itself, so it can look again after moving the clock.
 */
const start = (input: Partial<BootstrapInput> = {}) => {
	const seen: { state: BootstrapState; phases: string[] } = { state: initialBootstrapState, phases: [] };
	const abandon = startBootstrap({ auth: signedOut, isControlPanel: true, ...input }, (change) => {
		seen.state = { ...seen.state, ...change };
		if (change.phase) seen.phases.push(change.phase);
	});
	return { seen, abandon };
};

test("a warm start holds the panel's splash for half a second, and the overlay not at all", async () => {
	const panel = start();
	const overlay = start({ isControlPanel: false });
	// The panel has a floor of 500 ms and the overlay one of 0, so at 499 ms only the overlay is
	// ready.
	await vi.advanceTimersByTimeAsync(499);
	expect([panel.seen.state.isReady, overlay.seen.state.isReady]).toEqual([false, true]);
	await vi.advanceTimersByTimeAsync(1);
	expect(panel.seen.state).toMatchObject({ isReady: true, phase: "ready", timedOut: false, error: null });
	expect(panel.seen.phases).toEqual(["auth", "ready"]);
});

test("with a session the settings come first, and a failing catalogue stops nothing", async () => {
	// The restore is awaited with allSettled and each catalogue step has its own catch. Neither
	// rejection reaches the outer catch, so error stays null and all four phases are still
	// reported.
	const restoreSettings = vi.spyOn(accountSteps, "restoreSettings").mockRejectedValue(new Error("offline"));
	catalogueSteps.push(() => Promise.reject(new Error("offline")));
	const { seen } = start({ auth: signedIn });
	await vi.advanceTimersByTimeAsync(500);
	expect(seen.phases).toEqual(["auth", "settings", "models", "ready"]);
	expect(seen.state).toMatchObject({ isReady: true, error: null });
	expect(restoreSettings).toHaveBeenCalledOnce();
	restoreSettings.mockRestore();
});

// Only a session without a completed first run gets the long limit of 10 000 ms; having just one
// of the two conditions leaves 2900. The empty text stands for a first run that isn't completed.
test.each([
	["a new computer of somebody with an account", signedIn, "", 10_000],
	["one that knows its user", signedIn, "true", 2900],
	["one without an account", signedOut, "", 2900],
])("a step that never ends holds up %s for a while", async (_case, auth, isCompleted, limit) => {
	localStorage.setItem("onboardingCompleted", isCompleted);
	catalogueSteps.push(() => new Promise(() => {}));
	const { seen } = start({ auth });
	// The step never settles, so the timeout alone can end the wait: one millisecond before the
	// limit the window still isn't ready. Both limits exceed the 500 ms floor, so that adds
	// nothing.
	await vi.advanceTimersByTimeAsync(limit - 1);
	expect(seen.state.isReady).toBe(false);
	await vi.advanceTimersByTimeAsync(1);
	expect(seen.state).toMatchObject({ isReady: true, timedOut: true, showOnboarding: !isCompleted });
});

// Columns: local data present, stored onboarding step, first run expected. In the last row the
// stored "0" counts as begun, so the local data is never asked about and the first run is shown.
test.each([
	["whoever has notes already meets them", true, null, false],
	["a new user meets the first run", false, null, true],
	["so does whoever has signed out", true, "0", true],
])("%s", async (_case, hasData, step, showOnboarding) => {
	hasLocalData = hasData;
	if (step) localStorage.setItem("onboardingCurrentStep", step);
	const { seen } = start();
	await vi.advanceTimersByTimeAsync(500);
	expect([seen.state.isReady, seen.state.showOnboarding]).toEqual([true, showOnboarding]);
	expect(localStorage.getItem("languageModelSkipped")).toBe(showOnboarding ? null : "true");
	hasLocalData = false;
});

test("an abandoned run reports nothing more", async () => {
	localStorage.setItem("onboardingCompleted", "true");
	const next = vi.fn<() => Promise<void>>(async () => {});
	catalogueSteps.push(() => new Promise((resolve) => setTimeout(resolve, 100)), next);
	const { seen, abandon } = start();
	// Lands inside the first step's 100 ms. The flag is checked before each step, so the running
	// one finishes but the next never starts.
	await vi.advanceTimersByTimeAsync(50);
	abandon();
	// Goes past both time limits, to show that the late timeout reports nothing either.
	await vi.advanceTimersByTimeAsync(20_000);
	expect(seen.state).toEqual(initialBootstrapState);
	expect(next).not.toHaveBeenCalled();
});
