// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import type { AutoBrewStatus } from "#types/brews.ts";

// React warns about act in an environment that doesn't declare support for it.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test("a summary that finds no language model is told of, but not to whoever does without one", async () => {
	let hear = (_brew: AutoBrewStatus) => {};
	// Keeps the listener that the component registers, so that the test can send statuses itself.
	const onAutoBrewStatus = (listener: typeof hear) => {
		hear = listener;
		return () => {};
	};
	Object.assign(window, { appBridge: standInBridge({ onAutoBrewStatus }) });
	await import("#renderer/app/i18n.ts");
	const { BackgroundActionToastListener } = await import("./BackgroundActionToastListener.tsx");
	const { ToastProvider } = await import("#renderer/ui/toasts/ToastProvider.tsx");
	const place = document.createElement("div");
	const root = createRoot(place);
	await act(async () =>
		root.render(
			<ToastProvider isControlPanel recordError={() => {}}>
				<BackgroundActionToastListener />
			</ToastProvider>,
		),
	);
	const message = "No AI model selected. Configure one in Settings.";
	const tell = () => act(async () => hear({ noteId: 1, status: "error", message }));
	// An unwanted error is turned into an idle status and its kind isn't remembered. If it were,
	// the second one below would count as known already and stay silent.
	localStorage.setItem("languageModelSkipped", "true");
	await tell();
	expect(place.textContent).toBe("");
	localStorage.removeItem("languageModelSkipped");
	await tell();
	expect(place.textContent).toContain("Summary failed");
	act(() => root.unmount());
});
