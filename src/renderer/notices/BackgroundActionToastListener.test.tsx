// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import type { AutoBrewStatus } from "#types/brews.ts";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test("whoever skipped the language model isn't told that summaries need one", async () => {
	let tell = (_status: AutoBrewStatus) => {};
	const onAutoBrewStatus = (listener: typeof tell) => {
		tell = listener;
		return () => {};
	};
	Object.assign(window, { appBridge: standInBridge({ onAutoBrewStatus }) });
	await import("#renderer/app/i18n.ts");
	const { languageModelSkip } = await import("#renderer/catalogue/modelGate.ts");
	const { ToastProvider } = await import("#renderer/ui/toasts/ToastProvider.tsx");
	const { BackgroundActionToastListener } = await import("./BackgroundActionToastListener.tsx");
	const place = document.body.appendChild(document.createElement("div"));
	await act(async () =>
		createRoot(place).render(
			<ToastProvider isControlPanel recordError={() => {}}>
				<BackgroundActionToastListener />
			</ToastProvider>,
		),
	);
	const fail = () =>
		act(async () =>
			tell({ noteId: 1, status: "error", message: "No AI model selected. Configure one in Settings." }),
		);
	languageModelSkip.set(true);
	await fail();
	expect(document.body.textContent).not.toContain("Summary failed");
	languageModelSkip.set(false);
	await fail();
	expect(document.body.textContent).toContain("Summary failed");
});
