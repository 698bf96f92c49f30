// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { openTestWindow } from "#testing/openTestWindow.ts";

// React's act warns unless the environment declares itself with this flag.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test.each([
	["a model that is on its way", { whisperModel: "medium" }],
	[
		"a provider whose model is still to be chosen",
		{ useLocalWhisper: false, transcriptionMode: "providers", cloudTranscriptionModel: "" },
	],
] as const)("a look at the engines changes nothing: %s", async (_case, chosen) => {
	const { getSettings } = await openTestWindow({
		// Just base is downloaded, so the medium of the first case is chosen but not yet on the
		// disk.
		listWhisperModels: async () => ({
			success: true,
			cache_dir: "",
			models: ["base", "medium"].map((model) => ({ success: true, model, downloaded: model === "base" })),
		}),
	});
	// Set before anything is rendered, so the picker meets these values when it mounts.
	getSettings().setTogether(chosen);
	await import("#renderer/app/i18n.ts");
	const { EngineSettings } = await import("./EngineSettings.tsx");
	const root = createRoot(document.body.appendChild(document.createElement("div")));
	const { ToastProvider } = await import("#renderer/ui/toasts/ToastProvider.tsx");
	await act(async () =>
		root.render(
			<ToastProvider isControlPanel recordError={() => {}}>
				<EngineSettings />
			</ToastProvider>,
		),
	);
	// The first button is the one that unfolds the settings; the picker isn't mounted before this
	// click.
	await act(async () => document.querySelector("button")?.click());
	// More than the unfolding button must be there, or the next check would pass without a picker.
	expect(document.querySelectorAll("button").length).toBeGreaterThan(1);
	// A picker that put in a default on mounting would show up here as a changed value.
	expect(getSettings()).toMatchObject(chosen);
	act(() => root.unmount());
});
