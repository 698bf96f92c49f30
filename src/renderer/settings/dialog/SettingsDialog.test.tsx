// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { openTestWindow } from "#testing/openTestWindow.ts";

// React looks for this global flag before it accepts act; without it the calls below would bring
// warnings.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test("a page that is still to come isn't replaced by another one", async () => {
	await openTestWindow();
	// Loaded only after the test window is open; a static import would run before it.
	const { default: SettingsDialog } = await import("./SettingsDialog.tsx");
	const root = createRoot(document.body.appendChild(document.createElement("div")));
	act(() => root.render(<SettingsDialog section="speechToText" onClose={() => {}} />));
	expect(document.querySelector(".settings .content")?.textContent).toBe("Coming with the next version");
	// No row may claim to be the current page when the section has none.
	expect(document.querySelector(".settings [aria-current]")).toBeNull();
	act(() => root.unmount());
});
