// @vitest-environment happy-dom
import "#renderer/app/i18n.ts";
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { createTranslator } from "#locales/createTranslator.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import { createHotkeyRegistration } from "./hotkeyRegistration.ts";

// React looks for this global before it accepts `act`; without it, each update in these tests
// would log a warning.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

async function draw(isForDictation: boolean) {
	const setHotkeyListeningMode = vi.fn<AppBridge["setHotkeyListeningMode"]>();
	Object.assign(window, {
		appBridge: standInBridge({ getPlatform: () => "linux", setHotkeyListeningMode }),
	});
	// Modules kept from an earlier draw would hold on to whatever they had read from that draw's
	// bridge.
	vi.resetModules();
	const { HotkeyInput } = await import("./HotkeyInput.tsx");
	const onChange = vi.fn<(hotkey: string) => void>();
	// Enter is refused here so that the test can tell a skipped Enter from a submitted one: only
	// the latter would raise "Taken".
	const validate = (hotkey: string) => (hotkey === "F8" || hotkey === "Enter" ? "Taken" : null);
	const place = document.body.appendChild(document.createElement("div"));
	const root = createRoot(place);
	act(() => root.render(<HotkeyInput value="Control+Shift+R" {...{ onChange, validate, isForDictation }} />));
	const button = place.querySelector("button")!;
	// Events must bubble, since React listens at the root and not on the button. Only keydown is
	// sent, so a hotkey has to be complete without a keyup.
	const press = (code: string, modifiers = {}) =>
		act(() => {
			const event = new KeyboardEvent("keydown", { code, bubbles: true, cancelable: true, ...modifiers });
			return void button.dispatchEvent(event);
		});
	return { button, place, press, onChange, setHotkeyListeningMode };
}

test.each([
	["dictation's key is handed over", true, "Control+K"],
	["another slot's is not", false, null],
])(
	"a refused key leaves the control listening, an accepted one ends it: %s",
	async (_case, isForDictation, handed) => {
		const { button, place, press, onChange, setHotkeyListeningMode } = await draw(isForDictation);
		expect(button.textContent).toContain("Ctrl+Shift+R");
		act(() => button.focus());
		// Tab returns before the control notes a first press, so the Enter after it still counts
		// as the first and is dropped without an alert.
		press("Tab");
		press("Enter");
		expect(place.querySelector('[role="alert"]')).toBeNull();
		press("F8");
		expect(place.querySelector('[role="alert"]')?.textContent).toBe("Taken");
		expect(button.textContent).toContain("Listening");
		// "Control+K" passes `validate`, reaches `onChange` and blurs the button, which ends the
		// recording.
		press("KeyK", { ctrlKey: true });
		expect(onChange.mock.calls).toEqual([["Control+K"]]);
		expect(button.textContent).not.toContain("Listening");
		// Two calls in all: the refused F8 in between neither stops nor restarts listening.
		expect(setHotkeyListeningMode.mock.calls).toEqual([
			[true, null],
			[false, handed],
		]);
	},
);

test("signs that no desktop knows by name are refused in plain words", async () => {
	// With Ctrl and Alt these become "Control+Alt+Q", which is taken, one ending in "ß", outside
	// printable ASCII, and one ending in "+", the separator itself.
	const labels = new Map(Object.entries({ KeyQ: "q", Minus: "ß", BracketRight: "+" }));
	Object.assign(navigator, { keyboard: { getLayoutMap: async () => labels } });
	const { button, place, press, onChange } = await draw(true);
	// Awaiting `act` lets the key labels arrive before the first press.
	await act(async () => button.focus());
	const refusals: boolean[] = [];
	for (const code of labels.keys()) {
		press(code, { ctrlKey: true, altKey: true });
		const refusal = place.querySelector('[role="alert"]')?.textContent ?? "";
		refusals.push(refusal.includes("can’t be a hotkey"));
		// An accepted key has blurred the button, so this starts a new recording. After a refusal
		// the focus is still there and nothing changes.
		await act(async () => button.focus());
	}
	expect(refusals).toEqual([false, true, true]);
	expect(onChange.mock.calls).toEqual([["Control+Alt+Q"]]);
	// `navigator` is shared by the tests in this file, so the layout is taken away again.
	Object.assign(navigator, { keyboard: undefined });
});

const { t } = createTranslator({ returnEmptyString: true });
test.each([
	["a blank text", " ", undefined, "Invalid Hotkey: Please enter a valid hotkey"],
	[
		"a key of another system",
		"GLOBE",
		undefined,
		"Invalid Hotkey: The Globe key is only available on macOS.",
	],
	[
		"a refusal without a word",
		"F8",
		async () => ({ success: false }),
		"Hotkey Not Registered: This key could not be registered. Please choose a different key.",
	],
	["a failure", "F8", async () => Promise.reject(new Error("gone")), "Hotkey Error: gone"],
	[
		"success",
		"Control+Alt",
		async () => ({ success: true }),
		"Hotkey Saved: Now using Ctrl+Alt for dictation",
	],
])("registering a hotkey tells of %s", async (_case, hotkey, registerFn, expected) => {
	const told: string[] = [];
	const { registerHotkey } = createHotkeyRegistration(t, "linux").getState();
	await registerHotkey(hotkey, {
		registerFn,
		showAlert: ({ title, description }) => told.push(`${title}: ${description}`),
	});
	expect(told).toEqual([expected]);
});

test("a second hotkey is dropped while the first one waits for its answer", async () => {
	const registerFn = vi.fn<() => Promise<{ success: boolean }>>(async () => ({ success: true }));
	const { registerHotkey } = createHotkeyRegistration(t, "linux").getState();
	// Both calls start in the same turn. The first sets `isRegistering` before it awaits its
	// answer, so the second returns false without asking.
	const answers = [registerHotkey("F8", { registerFn }), registerHotkey("F9", { registerFn })];
	expect(await Promise.all(answers)).toEqual([true, false]);
	expect(registerFn.mock.calls).toEqual([["F8"]]);
	// The flag falls once the first answer is in, so the same key now goes through.
	expect(await registerHotkey("F9", { registerFn })).toBe(true);
});
