// @vitest-environment happy-dom
import "#renderer/app/i18n.ts";
import { act, useEffect } from "react";
import { createRoot } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ToastProvider, useToast } from "./ToastProvider.tsx";
import type { ToastOptions } from "./toastStore.ts";

// React warns about `act` in an environment that does not set this flag.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function show(options: ToastOptions) {
	// The toast is shown from an effect, as it changes the store, which must not happen during a
	// render. `options` and `toast` stay the same, so it is shown once.
	const Teller = () => {
		const { toast } = useToast();
		useEffect(() => void toast(options), [toast]);
		return null;
	};
	const place = document.body.appendChild(document.createElement("div"));
	const root = createRoot(place);
	act(() =>
		root.render(
			<ToastProvider isControlPanel recordError={() => {}}>
				<Teller />
			</ToastProvider>,
		),
	);
	return { place, root };
}

test("a toast waits while the keyboard is on its button", () => {
	const { place, root } = show({ title: "Note deleted", onUndo: () => {} });
	const undo = place.querySelector<HTMLElement>(".toast .btn");
	act(() => undo?.focus());
	// Far beyond the 3500 ms an ordinary toast has: only the pause brought by the focus keeps it
	// there.
	act(() => void vi.advanceTimersByTime(60_000));
	expect(place.textContent).toContain("Note deleted");
	act(() => undo?.blur());
	// Paused right after it was shown, it still has nearly its whole 3500 ms, then 200 ms to
	// leave.
	act(() => void vi.advanceTimersByTime(10_000));
	expect(place.textContent).not.toContain("Note deleted");
	act(() => root.unmount());
});

test("what only its owner may read goes while the toast waits for its button, which closes it", () => {
	const { place, root } = show({
		title: "Not pasted",
		description: "Frau Lehmann",
		duration: 0,
		readableMs: 10_000,
		action: (close) => (
			<button type="button" className="copy" onClick={close}>
				Copy
			</button>
		),
	});
	// The close button adds nothing here: it has an icon, and its name is an attribute.
	expect(place.textContent).toBe("Not pastedFrau LehmannCopy");
	act(() => void vi.advanceTimersByTime(60_000));
	expect(place.textContent).toBe("Not pastedCopy");
	act(() => place.querySelector<HTMLElement>(".copy")?.click());
	// The click only starts the leaving; the entry is removed 200 ms later.
	act(() => void vi.advanceTimersByTime(1000));
	expect(place.textContent).toBe("");
	act(() => root.unmount());
});

test("Ctrl+Z beside a text leaves what was typed there", () => {
	const place = document.body.appendChild(document.createElement("div"));
	const root = createRoot(place);
	act(() =>
		root.render(
			<ToastProvider isControlPanel recordError={() => {}}>
				<button type="button" />
				<textarea />
			</ToastProvider>,
		),
	);
	const isTaken = (selector: string) => {
		const init = { key: "z", code: "KeyZ", ctrlKey: true, bubbles: true, cancelable: true };
		// `dispatchEvent` gives false once a listener has called `preventDefault`, so true here
		// means that the provider took the key.
		return !place.querySelector(selector)?.dispatchEvent(new KeyboardEvent("keydown", init));
	};
	// The key is taken beside the button even though no toast is there to be undone.
	expect([isTaken("button"), isTaken("textarea")]).toEqual([true, false]);
	act(() => root.unmount());
});
