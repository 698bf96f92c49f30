// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import { ModelCard } from "./ModelCard.tsx";

// React expects this flag wherever act is used, and warns without it.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test("the second half of a double click on a download doesn't stop it", async () => {
	const [onDownload, onCancelDownload] = [vi.fn<() => void>(), vi.fn<() => void>()];
	const actions = { onDownload, onCancelDownload, onSelect: () => {} };
	const root = createRoot(document.body.appendChild(document.createElement("div")));
	// Drawing into the same root keeps the button element, as happens when a real download starts.
	const draw = (isDownloading: boolean) => {
		const model = { value: "small", label: "Small", isDownloading };
		return act(async () =>
			root.render(<ModelCard {...actions} model={model} role="stt" isSelected={false} />),
		);
	};
	// The detail of a click is its count: 2 for the second half of a double click, 0 for a press
	// by keyboard.
	const press = (detail: number) =>
		document.querySelector("button")?.dispatchEvent(new MouseEvent("click", { bubbles: true, detail }));
	const byKey = 0;
	await draw(false);
	press(byKey);
	await draw(true);
	press(2);
	expect([onDownload, onCancelDownload].map(({ mock }) => mock.calls.length)).toEqual([1, 0]);
	// A deliberate press in the same state still cancels, so the button isn't simply dead.
	press(byKey);
	expect(onCancelDownload).toHaveBeenCalledOnce();
	act(() => root.unmount());
});
