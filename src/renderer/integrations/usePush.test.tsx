// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import type { IntegrationPushResult } from "#types/integrations.ts";

// React expects this flag wherever act is used; without it, it warns that the environment doesn't
// support act.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test("a note on its way isn't sent again by a second click, and a failure tells what has arrived", async () => {
	// The promise stays open until the test calls this, so the note is still on its way at the
	// second click.
	let answer: (result: IntegrationPushResult) => void = () => {};
	const integrationsPush = vi.fn<() => Promise<IntegrationPushResult>>(
		() => new Promise((resolve) => (answer = resolve)),
	);
	Object.assign(window, { appBridge: standInBridge({ integrationsPush }) });
	await import("#renderer/app/i18n.ts").then(({ textsAreThere }) => textsAreThere);
	const { ToastProvider } = await import("#renderer/ui/toasts/ToastProvider.tsx");
	const { usePush } = await import("./usePush.ts");
	function Send() {
		const push = usePush();
		const note = { kind: "note", id: 1 } as const;
		return <button type="button" onClick={() => void push({ slug: "slack", label: "#choir" }, note)} />;
	}
	const root = createRoot(document.body.appendChild(document.createElement("div")));
	const provider = (
		<ToastProvider isControlPanel recordError={() => {}}>
			<Send />
		</ToastProvider>
	);
	await act(async () => root.render(provider));
	const click = () => act(async () => document.querySelector("button")?.click());
	await click();
	await click();
	expect(document.body.textContent).toContain("Sending...");
	const partial = { sent: 1, total: 3 };
	await act(async () => answer({ success: false, code: "fatal_error", partial }));
	expect(document.body.textContent).toContain("1 of 3 messages");
	// The answer is here, but the message stays in the set of those on their way for another 500
	// ms, so this click is dropped too.
	await click(); // the second half of a double click
	expect(integrationsPush).toHaveBeenCalledOnce();
	await act(async () => root.unmount());
});
