// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { openTestWindow, storedTexts } from "#testing/openTestWindow.ts";
import type { CloudHealth } from "#types/account.ts";

// The tests share one storage, and the first of them asserts that a key is absent.
beforeEach(() => localStorage.clear());

/**
 * Runs the real function against a bridge that grants the hotkey but fails to save the keys. So a
 * test that expects null also shows that the failed save stops nothing. `members` come last and
 * replace these defaults.
 */
async function finish(isSignedIn: boolean, members: Partial<AppBridge> = {}) {
	await openTestWindow({
		updateHotkey: async () => ({ success: true, message: "" }),
		markBundleMigrated: async () => {},
		saveAllKeysToEnv: async () => Promise.reject(new Error("disk is full")),
		...members,
	});
	// Imported here and not at the top, so that the window is open and a `vi.doMock` of the test
	// is registered before the module loads.
	const { finishOnboarding } = await import("./finishOnboarding.ts");
	return finishOnboarding("F9", isSignedIn);
}

test("a key that can't be had keeps the user in the first run, and nothing is stored", async () => {
	// The refusal is an answer, not a rejection, so its message has to reach the obstacle
	// unchanged.
	const refuse = async () => ({ success: false, message: "F9 is taken" });
	expect(await finish(false, { updateHotkey: refuse })).toEqual({
		kind: "hotkey",
		message: "F9 is taken",
	});
	expect(storedTexts()).not.toHaveProperty("onboardingCompleted");
});

test("a new user's key and agent are in force, and keys that can't be written hold nobody up", async () => {
	expect(await finish(false)).toBeNull();
	expect(storedTexts()).toMatchObject({
		dictationKey: "F9",
		agentName: "Corvalen",
		onboardingCompleted: "true",
	});
});

test("whoever has chosen before keeps it: the agent's name, no backup, their own provider", async () => {
	// Being signed in matters here: without the stored "false", the backup would be switched on.
	const chosen = {
		agentName: "Nova",
		cloudBackupEnabled: "false",
		useLocalWhisper: "false",
		cloudTranscriptionMode: "byok",
	};
	// Assigning to localStorage stores each pair as an item, as `setItem` would.
	Object.assign(localStorage, chosen);
	expect(await finish(true)).toBeNull();
	expect(storedTexts()).toMatchObject(chosen);
});

const cause = "streaming.errors.cloudUnreachable.timeout";
// What decides is whether the answer has a `messageKey`, not `ok`: a status of 500 has none and
// gives null, while the timeout has one, which becomes the `cause`.
test.each<[string, CloudHealth, object | null]>([
	["answers, whatever it says", { ok: false, status: 500 }, null],
	["can't be reached", { ok: false, code: "ETIMEDOUT", messageKey: cause }, { kind: "cloud", cause }],
])("a chosen cloud that %s", async (_case, health, obstacle) => {
	// Unlike `vi.mock` this isn't hoisted, so it has to run before `finish` does its import. The
	// rest of the module stays real.
	vi.doMock(import("#config/productFeatures.ts"), async (load) => ({
		...(await load()),
		CORVALEN_CLOUD_ROUTE_ENABLED: true,
	}));
	const chosen = {
		useLocalWhisper: "false",
		transcriptionMode: "providers",
		cloudTranscriptionMode: "orvasi",
	};
	localStorage.setItem("_providerSettingsMigrated", "1");
	Object.assign(localStorage, chosen);
	expect(await finish(true, { cloudHealthCheck: async () => health })).toEqual(obstacle);
	vi.doUnmock("#config/productFeatures.ts");
});
