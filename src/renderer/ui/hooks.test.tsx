// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { beforeEach, expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import type { SpeechReadiness } from "#types/speechReadiness.ts";
import { buildStaticPlatformCapabilities } from "#utils/app/staticCapabilities.ts";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
beforeEach(() => localStorage.clear());

/** Runs a hook in a component of a new window and answers how to read its latest result. */
async function draw<T>(load: () => Promise<() => T>, appBridge: Partial<AppBridge> = {}) {
	// Modules may keep state or read the bridge while they load. Hence `load` imports the hook
	// only after this reset and after the bridge is in place; an import at the top would share one
	// copy among the tests.
	vi.resetModules();
	// Configurable, or the next call couldn't define it again.
	Object.defineProperty(window, "appBridge", { value: standInBridge(appBridge), configurable: true });
	const useHook = await load();
	const seen: T[] = [];
	const Probe = () => {
		seen.push(useHook());
		return null;
	};
	const root = createRoot(document.createElement("div"));
	// The async `act` also waits for effects and for promises that settle at once. `first` is
	// therefore the render before them, and `latest` the one after.
	await act(async () => root.render(<Probe />));
	return { first: seen[0]!, latest: () => seen.at(-1)! };
}

test("a stored value starts with its default, and a broken one is left alone", async () => {
	const load = async () => {
		const { useLocalStorage } = await import("./useLocalStorage.ts");
		return () => useLocalStorage("count", 1);
	};
	const { latest } = await draw(load);
	expect(localStorage.getItem("count")).toBe("1");
	// Both updates come before the next render, so the second must build on the first: 1, 2, 3.
	// Counting from the rendered value would end at 2.
	act(() => {
		latest()[1]((count) => count + 1);
		latest()[1]((count) => count + 1);
	});
	expect([latest()[0], localStorage.getItem("count")]).toEqual([3, "3"]);
	// The third item removes the key itself, and the hook shows its default again without storing
	// it.
	act(() => latest()[2]());
	expect([latest()[0], localStorage.getItem("count")]).toEqual([1, null]);

	// A lone brace can't be parsed as JSON: the default is shown, but what was stored must not be
	// overwritten by it.
	localStorage.setItem("count", "{");
	expect((await draw(load)).first[0]).toBe(1);
	expect(localStorage.getItem("count")).toBe("{");
});

test("the theme follows the system only while it is told to", async () => {
	let isDark = true;
	const listeners = new Set<() => void>();
	const query = {
		// A getter, since the same query object has to answer differently once `isDark` changes.
		get matches() {
			return isDark;
		},
		addEventListener: (_: string, listener: () => void) => listeners.add(listener),
		removeEventListener: (_: string, listener: () => void) => listeners.delete(listener),
	};
	vi.stubGlobal("matchMedia", () => query);
	localStorage.setItem("theme", "auto");
	const { latest } = await draw(async () => (await import("#renderer/settings/useTheme.ts")).useTheme);
	const isShownDark = () =>
		[document.documentElement, document.body].map((e) => e.classList.contains("dark"));
	expect(isShownDark()).toEqual([true, true]);
	isDark = false;
	// Called outside `act` and checked right after, so the classes have to change in the listener
	// itself, without waiting for a render.
	for (const listener of listeners) listener();
	expect(isShownDark()).toEqual([false, false]);
	act(() => latest().setTheme("dark"));
	// A theme that was chosen must also leave no listener behind, or the system could still change
	// it.
	expect([isShownDark(), listeners.size]).toEqual([[true, true], 0]);
	vi.unstubAllGlobals();
});

// Both cases start from the "win32" of `getPlatform`. An answer replaces that guess and a failure
// keeps it, but loading ends either way.
test.each<[string, AppBridge["getPlatformCapabilities"], string]>([
	["an answer", async () => buildStaticPlatformCapabilities("darwin"), "darwin"],
	["a failure", () => Promise.reject(new Error("busy")), "win32"],
])("capabilities start as a guess and end with %s", async (_case, getPlatformCapabilities, expected) => {
	const bridge = { getPlatform: () => "win32" as const, getPlatformCapabilities };
	const load = async () => (await import("#renderer/app/platform.ts")).usePlatformCapabilities;
	const { first, latest } = await draw(load, bridge);
	expect([first.capabilities.platform, first.isLoading]).toEqual(["win32", true]);
	expect([latest().capabilities.platform, latest().isLoading]).toEqual([expected, false]);
});

test("pasting goes on to the page's clipboard when the main process has only blanks", async () => {
	vi.spyOn(navigator.clipboard, "readText").mockResolvedValue(" key\n");
	const load = async () => {
		// The error's words are translated, so the translations have to be loaded into the same
		// fresh set of modules.
		await import("#renderer/app/i18n.ts");
		const { useClipboard } = await import("./useClipboard.ts");
		return () => useClipboard();
	};
	const { latest } = await draw(load, { readClipboard: async () => "  " });
	const setText = vi.fn<(text: string) => void>();
	await latest().pasteFromClipboardWithFallback(setText);
	// Two blanks from the bridge count as nothing, and " key\n" from the page arrives trimmed.
	expect(setText.mock.calls).toEqual([["key"]]);
	// Without the fallback the same blanks are an error.
	await expect(latest().pasteFromClipboard(setText)).rejects.toThrow("Empty clipboard");
	vi.restoreAllMocks();
});

test("what speech waits for moves on by itself", async () => {
	let tell: (readiness: SpeechReadiness) => void = () => {};
	const load = async () => (await import("#renderer/catalogue/useSpeechReadiness.ts")).useSpeechReadiness;
	const { latest } = await draw(load, {
		getSpeechReadiness: async () => ({ state: "building" }),
		onSpeechReadinessChanged: (listener) => {
			// Keeps the hook's own listener, so that the test can send news as the main process
			// would.
			tell = listener;
			return () => {};
		},
	});
	expect(latest()?.title).toBe("The speech engine is being built");
	// 57 / 142 is 0.401, shown as 40%.
	act(() => tell({ state: "fetching", received: 57, total: 142 }));
	expect(latest()?.title).toBe("Speech model: 40%");
	act(() => tell({ state: "ready" }));
	// Nothing is left to wait for, so there is no notice at all.
	expect(latest()).toBeNull();
});
