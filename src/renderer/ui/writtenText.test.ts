// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { keepKeyboardInText } from "./writtenText.ts";

test("a pressed button takes the keyboard from no text, nor from one that a tab shows again", () => {
	document.body.innerHTML = `<header class="page-head"><button></button></header><button id="row" class="item-cover"></button>
		<button id="other"></button><p contenteditable="true" tabindex="0"></p><input>`;
	keepKeyboardInText();
	// `dispatchEvent` gives false where the press was prevented, which means that the button
	// doesn't get the keyboard.
	const takesKeyboard = (selector: string) =>
		document
			.querySelector(selector)
			?.dispatchEvent(new MouseEvent("mousedown", { bubbles: true, cancelable: true }));
	const pressed = () => [".page-head button", "#other", "#row"].map(takesKeyboard);
	// Nothing has the focus yet, so just the button in the page head is refused.
	expect(pressed()).toEqual([false, true, true]);
	document.querySelector("p")?.focus();
	expect(pressed()).toEqual([false, false, true]);
	document.querySelector("input")?.focus();
	// A plain input is no text of this kind, and with it focused the page head's button isn't
	// refused either.
	expect(pressed()).toEqual([true, true, true]);
});
