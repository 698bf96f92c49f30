// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

/**
 * A label that isn't there presses nothing, and the expectation after it fails. The async `act`
 * also waits for what the press has set going.
 */
const press = (label: string) =>
	act(async () => [...document.querySelectorAll("button")].find((one) => one.textContent === label)?.click());

/** The control panel's part of it. */
async function open(members: Partial<AppBridge>) {
	// The modules are loaded anew, and only once the bridge is on `window`: one that looks at the
	// bridge while it loads would else keep the one from the test before.
	vi.resetModules();
	const status = { updateAvailable: true, updateDownloaded: false, isDevelopment: false, forceUpdate: true };
	const known = { getUpdateStatus: async () => status, getUpdateInfo: async () => null };
	// `members` come last, so a test can replace the answers in `known`.
	Object.assign(window, { appBridge: standInBridge({ ...known, ...members }) });
	await import("#renderer/app/i18n.ts");
	const { ForcedUpdateGate } = await import("./ForcedUpdateGate.tsx");
	const { ToastProvider } = await import("#renderer/ui/toasts/ToastProvider.tsx");
	const { useControlPanelNotices } = await import("#renderer/panel/useControlPanelNotices.ts");
	const Notices = () => {
		useControlPanelNotices();
		return null;
	};
	const root = createRoot(document.createElement("div"));
	// The dialogs are found in the document though the root's element isn't in it, so they have to
	// be unmounted, or the next test would find them too.
	onTestFinished(() => act(() => root.unmount()));
	await act(async () =>
		root.render(
			<ToastProvider isControlPanel recordError={() => {}}>
				<ForcedUpdateGate />
				<Notices />
			</ToastProvider>,
		),
	);
}

test("a required update can't be closed, and a build that can't download shows the guide", async () => {
	const downloadUpdate = vi.fn<AppBridge["downloadUpdate"]>();
	// The plan's notes are a single blank, which is why no `details` is expected below.
	const plan = { kind: "command", command: "install it", version: "2.0.0", releaseNotes: " " } as const;
	await open({
		getUpdateInfo: async () => ({
			version: "2.0.0",
			releaseNotes: "<ul>\n<li>Fast &amp; <b>new</b></li>\n<li>Safe</li></ul>",
		}),
		getManualUpdatePlan: async () => ({ ...plan, manualInstall: true }),
		downloadUpdate,
	});
	const titles = () => [...document.querySelectorAll("[role=dialog] h2")].map((title) => title.textContent);
	const escape = () =>
		act(async () => document.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true })));

	await escape();
	expect(titles()).toEqual(["Update required"]);
	expect(document.querySelector("[role=dialog]")?.textContent).toContain("Fast & new\nSafe");
	await press("Show update instructions");
	// The guide opens over the lock, and the next Escape closes the guide alone.
	expect(titles()).toEqual(["Update required", "Update Corvalen"]);
	expect(document.querySelector("details")).toBeNull();
	await escape();
	expect(titles()).toEqual(["Update required"]);
	expect(downloadUpdate).not.toHaveBeenCalled();
});

test("a required update that fails says so where it was asked for", async () => {
	// The gate swallows this rejection, so the words can reach the alert only through the `error`
	// of `useUpdater`.
	await open({ downloadUpdate: () => Promise.reject(new Error("no disk")) });
	await press("Download update");
	expect(document.querySelector("[role=dialog] [role=alert]")?.textContent).toBe("no disk");
});
