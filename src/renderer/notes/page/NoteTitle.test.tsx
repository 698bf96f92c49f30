// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import { NoteTitle } from "./NoteTitle.tsx";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test("a title that somebody has marked to replace it stays marked when a summary names the note", async () => {
	const root = createRoot(document.body.appendChild(document.createElement("div")));
	const show = (title: string) =>
		act(async () =>
			root.render(<NoteTitle title={title} onChange={() => {}} onEnter={() => {}} onFocus={() => {}} />),
		);
	await show("Untitled Note");
	getSelection()?.selectAllChildren(document.querySelector("h1") as HTMLElement);
	await show("Chairs and flowers");
	expect(String(getSelection())).toBe("Chairs and flowers");
	await act(async () => root.unmount());
});

test("a title that is renamed elsewhere leaves a word alone that an input method is still making", async () => {
	const root = createRoot(document.body.appendChild(document.createElement("div")));
	const onChange = vi.fn<(title: string) => void>();
	const show = (title: string) =>
		act(async () =>
			root.render(<NoteTitle title={title} onChange={onChange} onEnter={() => {}} onFocus={() => {}} />),
		);
	await show("題");
	const field = document.querySelector("h1") as HTMLElement;
	const tell = (type: string) => act(async () => field.dispatchEvent(new Event(type, { bubbles: true })));
	await tell("compositionstart");
	field.textContent = "題かいぎ";
	await show("題名かいぎ");
	expect(field.textContent).toBe("題かいぎ");
	field.textContent = "題会議";
	await tell("input");
	expect(onChange).toHaveBeenLastCalledWith("題会議");
	await show("題会議");
	await tell("compositionend");
	expect(field.textContent).toBe("題会議");
	await act(async () => root.unmount());
});
