// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test } from "vitest";
import { ApiKeyInput } from "./ApiKeyInput.tsx";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test.each([
	["a right click", () => new MouseEvent("contextmenu", { bubbles: true, cancelable: true })],
	["Shift+Insert", () => new KeyboardEvent("keydown", { key: "Insert", shiftKey: true, bubbles: true })],
])("%s on the place for a key is for the field", async (_case, makeEvent) => {
	const box = document.body.appendChild(document.createElement("div"));
	const root = createRoot(box);
	onTestFinished(() => act(() => root.unmount()));
	await act(async () => root.render(<ApiKeyInput apiKey="" setApiKey={() => {}} />));
	const targets: string[] = [];
	box.addEventListener("contextmenu", ({ target, defaultPrevented }) => {
		if (!defaultPrevented) targets.push((target as Element).tagName);
	});
	const event = makeEvent();
	await act(async () => void box.querySelector("button")?.dispatchEvent(event));
	expect(box.querySelector("input")).not.toBeNull();
	expect(targets).toEqual(event.type === "contextmenu" ? ["INPUT"] : []);
});
