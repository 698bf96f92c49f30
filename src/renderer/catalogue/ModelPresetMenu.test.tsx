// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { openTestWindow } from "#testing/openTestWindow.ts";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

// Its list floats, and is tried in the application.
test("a pairing is saved while somebody speaks, and engines are switched afterwards", async () => {
	// The settings name the "Medium" set-up.
	Object.assign(localStorage, { whisperModel: "turbo", textAgentModel: "gemma-3-4b-it-q4_k_m" });
	// The menu is imported only below, so none of its modules loads before the entries above are
	// written and the window is set up.
	const { getSettings } = await openTestWindow();
	await import("#renderer/app/i18n.ts");
	const { ModelPresetMenu } = await import("./ModelPresetMenu.tsx");
	const root = createRoot(document.body.appendChild(document.createElement("div")));
	await act(async () => root.render(<ModelPresetMenu captureInFlight />));
	// Compares the whole text of a button. `press` does nothing when no button matches, so a wrong
	// name shows only in a later expectation.
	const find = (name: string) =>
		[...document.querySelectorAll("button")].find(({ textContent }) => textContent === name);
	const press = (name: string) => act(async () => find(name)?.click());

	expect(find("Medium")?.disabled).toBe(true);
	expect(document.body.textContent).toContain("Can't switch models while recording.");
	await press("Save current as preset…");
	const field = document.querySelector("input") as HTMLInputElement;
	expect(find("Save")?.disabled).toBe(true);
	await act(async () => {
		// React remembers values set through the node itself; the prototype's setter goes past
		// that, so the event counts as a change.
		Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")?.set?.call(field, " Medium ");
		field.dispatchEvent(new Event("input", { bubbles: true }));
	});
	await press("Save");
	// The name is trimmed, and the built-in "Medium" pushes the new id on to "medium-2".
	expect(getSettings().modelPresets).toMatchObject([{ id: "medium-2", name: "Medium", builtin: false }]);
	expect(getSettings().activeModelPresetId).toBe("medium-2");
	// Without a text model the current pairing counts as "unavailable".
	await act(async () => getSettings().setTogether({ textAgentModel: "" }));
	expect(find("Save current as preset…")?.disabled).toBe(true); // nobody could choose it again
	act(() => root.unmount());
});
