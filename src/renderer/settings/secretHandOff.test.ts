// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type AppBridge, contract } from "#bridge/appBridge.ts";
import { openTestWindow, storedTexts } from "#testing/openTestWindow.ts";

// The hand-over waits 250 ms and the env file 1000 ms, each counted from the last change; fake
// timers let the tests stop just before and just at these moments.
beforeEach(() => {
	localStorage.clear();
	vi.useFakeTimers();
});
afterEach(() => void vi.useRealTimers());

type Save = (value: string) => Promise<{ success: true } | { success: false; error: string }>;
const saved = () => vi.fn<Save>(async () => ({ success: true }));
const env = () => vi.fn<AppBridge["saveAllKeysToEnv"]>(async () => ({ success: true, path: "" }));

test("a key that is being typed is saved once, and never enters the shared storage", async () => {
	const bridge = { saveOpenAIKey: saved(), saveGroqKey: saved(), saveAllKeysToEnv: env() };
	const { getSettings } = await openTestWindow(bridge);
	// Changes come at 0, 100 and 200 ms, and each restarts the timer of this key, so only "sk-1"
	// is left, due at 450. The other key is emptied at 300 and due at 550, which is where the next
	// advance ends.
	for (const typed of ["s", "sk", "sk-1"]) {
		getSettings().setOpenaiApiKey(typed);
		vi.advanceTimersByTime(100);
	}
	getSettings().setGroqApiKey("");
	vi.advanceTimersByTime(250);
	expect(bridge.saveOpenAIKey.mock.calls).toEqual([["sk-1"]]);
	// An emptied key is handed over like any other value, not skipped.
	expect(bridge.saveGroqKey.mock.calls).toEqual([[""]]);
	// The last change, at 300 ms, restarted the env timer too. The clock now stands at 1299, one
	// short of 1300, when it is due.
	vi.advanceTimersByTime(749);
	expect(bridge.saveAllKeysToEnv).not.toHaveBeenCalled();
	vi.advanceTimersByTime(1);
	expect(bridge.saveAllKeysToEnv).toHaveBeenCalledOnce();
	expect(JSON.stringify(storedTexts())).not.toContain("sk-1");
});

test("what still waits is handed over by a flush, and when the window closes", async () => {
	const refusing = vi.fn<Save>(async () => ({ success: false, error: "locked" }));
	const bridge = { saveOpenAIKey: refusing, saveGroqKey: saved(), saveAllKeysToEnv: env() };
	const { getSettings, flushPendingSecrets, useRefusedSecrets } = await openTestWindow(bridge);
	getSettings().setOpenaiApiKey("a");
	getSettings().setGroqApiKey("b");
	await flushPendingSecrets();
	// The flush has cleared both timers, so the time that passes here must bring no second call.
	// The refused key waits again, but without a timer.
	vi.advanceTimersByTime(250);
	expect([refusing.mock.calls, bridge.saveGroqKey.mock.calls]).toEqual([[["a"]], [["b"]]]);
	getSettings().setGroqApiKey("c");
	// The "b" that was stored left `groqApiKey: undefined` in the record, which `toEqual` ignores.
	expect(useRefusedSecrets.getState()).toEqual({ openaiApiKey: "a" });
	refusing.mockResolvedValueOnce({ success: true });
	// Closing flushes both the new "c" and the refused "a", which is accepted this time. The calls
	// to the bridge are made before the first await, so the next line can check them at once; only
	// the outcome has to be waited for.
	window.dispatchEvent(new Event("pagehide"));
	expect(bridge.saveGroqKey).toHaveBeenLastCalledWith("c");
	await vi.waitFor(() => expect(useRefusedSecrets.getState().openaiApiKey).toBeUndefined());
	expect(bridge.saveAllKeysToEnv).toHaveBeenCalledOnce();
});

test("secrets that an earlier version stored are given to the main process before they are removed", async () => {
	const stored = {
		groqApiKey: "old",
		openaiApiKey: "older",
		customReasoningApiKey: "mine",
		mistralApiKey: "m",
		noteFormattingCustomApiKey: "of a hidden role",
		reasoningProvider: "custom",
		reasoningModel: "r",
		cloudReasoningBaseUrl: "http://nas/v1",
	};
	for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value);
	// Start-up reads every secret, so each getter needs an answer. Empty means that the main
	// process has none; the members after the spread replace single ones.
	const getters = Object.keys(contract.keys).filter((name) => name.startsWith("get"));
	const bridge = {
		...Object.fromEntries(getters.map((name) => [name, async () => ""])),
		getOpenAIKey: async () => "newer",
		saveGroqKey: saved(),
		saveCleanupCustomKey: saved(),
		saveServerKey: vi.fn<AppBridge["saveServerKey"]>(async () => ({ success: true })),
		saveMistralKey: vi.fn<Save>(async () => ({ success: false, error: "no keyring" })),
	};
	const { getSettings, initializeSettings } = await openTestWindow(bridge);
	await initializeSettings();
	// What the main process has wins: "newer" over the stored "older". Where it has nothing, the
	// stored value is used, for cleanup the one under its former name. The refused key still works
	// in this window.
	expect(getSettings()).toMatchObject({
		openaiApiKey: "newer",
		groqApiKey: "old",
		cleanupCustomApiKey: "mine",
		mistralApiKey: "m",
	});
	// The former custom key also becomes the shared model's key and is held to the address stored
	// with it. There is no speech key, so no second call is made.
	expect(bridge.saveServerKey.mock.calls).toEqual([["text", "mine", "http://nas/v1"]]);
	expect(bridge.saveGroqKey).toHaveBeenCalledWith("old");
	// The refused key keeps its row, as removing it would lose the only stored copy. The row of
	// the hidden role is removed without being saved.
	expect(Object.keys(storedTexts()).filter((key) => key.endsWith("ApiKey"))).toEqual(["mistralApiKey"]);
});

// Each row gives the address in force and the server that the key must end up with. Without an
// address in force, the server already on record stays.
test.each([
	["the server that it was for", "", "http://nas/v1"],
	["the one that was chosen there meanwhile", "http://new/v1", "http://new/v1"],
])("a key that an earlier version holds to no server is held to %s", async (_case, inForce, server) => {
	localStorage.cloudTranscriptionBaseUrl = inForce;
	localStorage.speechKeyTypedFor = "http://nas/v1";
	localStorage.textAgentKeyTypedFor = "http://nas/v1";
	const getters = Object.keys(contract.keys).filter((name) => name.startsWith("get"));
	const bridge = {
		...Object.fromEntries(getters.map((name) => [name, async () => ""])),
		getCustomTranscriptionKey: async () => "dropped",
		getTextAgentCustomKey: async () => "kept",
		// Asked on behalf of a server that nobody uses, only the speech key comes out, so it isn't
		// held to any. The text key is held already and must not be saved again.
		getServerKey: async (role: string) => (role === "speech" ? "dropped" : ""),
		saveServerKey: vi.fn<AppBridge["saveServerKey"]>(async () => ({ success: true })),
	};
	const { initializeSettings } = await openTestWindow(bridge);
	await initializeSettings();
	expect(bridge.saveServerKey.mock.calls).toEqual([["speech", "dropped", server]]);
});
