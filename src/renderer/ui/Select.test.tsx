// @vitest-environment happy-dom
import "#renderer/app/i18n.ts";
import { act } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, expect, test, vi } from "vitest";
import { Select } from "./Select.tsx";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
let root: Root | undefined;
afterEach(() => {
	act(() => root?.unmount());
	document.body.innerHTML = "";
});

const options = (count: number) =>
	Array.from({ length: count }, (_, index) => ({
		value: `v${index}`,
		label: index === 2 ? "Bengali" : `L${index}`,
	}));
const draw = (count: number, value = "v0") => {
	const onChange = vi.fn<(value: string) => void>();
	const place = document.body.appendChild(document.createElement("div"));
	root = createRoot(place);
	act(() =>
		root?.render(<Select value={value} onChange={onChange} options={options(count)} unknownFlag="?" />),
	);
	const trigger = place.querySelector("button")!;
	const press = (...keys: string[]) => {
		for (const key of keys)
			act(() => void trigger.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true })));
	};
	return { onChange, trigger, press };
};
const rows = () => [...document.querySelectorAll('[role="option"]')].map((row) => row.textContent);
const search = () => document.querySelector<HTMLInputElement>("input");
const type = (text: string) =>
	act(() => {
		const input = search()!;
		Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")!.set!.call(input, text);
		input.dispatchEvent(new Event("input", { bubbles: true }));
	});

test("the keys walk around the list and choose", () => {
	const { press, onChange, trigger } = draw(12);
	press("ArrowDown");
	expect(search()).toBeNull();
	press("ArrowUp");
	expect(document.getElementById(trigger.getAttribute("aria-activedescendant")!)?.textContent).toBe("L11");
	press("Enter");
	expect(onChange).toHaveBeenCalledWith("v11");
	press("Enter", "ArrowUp", "ArrowDown", "Enter");
	expect(onChange).toHaveBeenLastCalledWith("v0");
});

test("a long list is searched without regard to case, and keeps its query when the button closes it", () => {
	const { press, onChange, trigger } = draw(13);
	act(() => trigger.click());
	type("EN");
	expect(rows()).toEqual(["Bengali"]);
	act(() => trigger.click());
	act(() => trigger.click());
	expect(search()?.value).toBe("EN");
	type("xyz");
	press("Enter");
	expect(onChange).not.toHaveBeenCalled();
	expect(document.body.textContent).toContain("No languages found");
	act(() => void document.body.dispatchEvent(new MouseEvent("mousedown", { bubbles: true })));
	expect(search()).toBeNull();
	act(() => trigger.click());
	expect(rows()).toHaveLength(13);
});

test("a value that isn't offered is shown as it is", () => {
	expect(draw(3, "tlh").trigger.textContent).toBe("?tlh");
});
