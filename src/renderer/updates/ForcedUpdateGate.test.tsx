// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test("a required update can't be closed, and a build that can't download shows the guide", async () => {
	const downloadUpdate = vi.fn<AppBridge["downloadUpdate"]>();
	const status = { updateAvailable: true, updateDownloaded: false, isDevelopment: false, forceUpdate: true };
	const plan = { kind: "command", command: "install it", version: "2.0.0", releaseNotes: " " } as const;
	Object.assign(window, {
		appBridge: standInBridge({
			getUpdateStatus: async () => status,
			getUpdateInfo: async () => ({
				version: "2.0.0",
				releaseNotes: "<ul>\n<li>Fast &amp; <b>new</b></li>\n<li>Safe</li></ul>",
			}),
			getManualUpdatePlan: async () => ({ ...plan, manualInstall: true }),
			downloadUpdate,
		}),
	});
	await import("#renderer/app/i18n.ts");
	const { ForcedUpdateGate } = await import("./ForcedUpdateGate.tsx");
	const { ToastProvider } = await import("#renderer/ui/toasts/ToastProvider.tsx");
	await act(async () =>
		createRoot(document.createElement("div")).render(
			<ToastProvider isControlPanel recordError={() => {}}>
				<ForcedUpdateGate />
			</ToastProvider>,
		),
	);
	const titles = () => [...document.querySelectorAll("[role=dialog] h2")].map((title) => title.textContent);
	const escape = () =>
		act(async () => document.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true })));

	await escape();
	expect(titles()).toEqual(["Update required"]);
	expect(document.querySelector("[role=dialog]")?.textContent).toContain("Fast & new\nSafe");
	const guide = [...document.querySelectorAll("button")].find(
		({ textContent }) => textContent === "Show update instructions",
	);
	await act(async () => guide?.click());
	expect(titles()).toEqual(["Update required", "Update Corvalen"]);
	expect(document.querySelector("details")).toBeNull();
	await escape();
	expect(titles()).toEqual(["Update required"]);
	expect(downloadUpdate).not.toHaveBeenCalled();
});
