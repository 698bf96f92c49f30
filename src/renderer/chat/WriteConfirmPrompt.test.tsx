// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test("what nobody sees pushes nothing out of the sight of who is asked", async () => {
	Object.assign(window, { appBridge: standInBridge({}) });
	await import("#renderer/app/i18n.ts");
	const { WriteConfirmPrompt } = await import("./WriteConfirmPrompt.tsx");
	const root = createRoot(document.body.appendChild(document.createElement("div")));
	const text = `ls${"\n\u2800\u200b ".repeat(50)}\nrm -r notes;${"\u2800".repeat(4000)}ls`;
	const pending = { callId: "1", name: "copy_to_clipboard", args: { text } };
	await act(async () => root.render(<WriteConfirmPrompt pending={pending} onAnswer={() => {}} />));
	expect(document.querySelector(".words")?.textContent).toBe("ls\n\nrm -r notes; ls");
	await act(async () => root.unmount());
});
