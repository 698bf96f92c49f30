// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { openTestWindow } from "#testing/openTestWindow.ts";

// Tells React that this environment supports `act`; without it React warns about updates.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test.each([
	["notifications", "Notifications", "Notifications"],
	["a name that is no section", undefined, undefined],
])("%s opens its own page or none", async (place, current, heading) => {
	await openTestWindow();
	const { default: SettingsModal } = await import("./SettingsModal.tsx");
	const { ToastProvider } = await import("#renderer/ui/toasts/ToastProvider.tsx");
	const root = createRoot(document.body.appendChild(document.createElement("div")));
	// Awaited, so that effects and promises settling within it are done before the page is looked
	// at.
	await act(async () =>
		root.render(
			<ToastProvider isControlPanel recordError={() => {}}>
				<SettingsModal initialSection={place} onClose={() => {}} />
			</ToastProvider>,
		),
	);
	// With an unknown name nothing matches, and `?.` gives the `undefined` that the second case
	// expects for both the button and the heading.
	expect(document.querySelector("button[aria-current]")?.getAttribute("aria-label")).toBe(current);
	expect(document.querySelector(".settings h3")?.textContent).toBe(heading);
	act(() => root.unmount());
});
