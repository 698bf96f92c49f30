// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { keepSecondClicks } from "./secondClicks.ts";

test("the second half of a double click reaches what got the first, and nothing that has come there since", () => {
	keepSecondClicks();
	document.body.innerHTML = "<button>Close</button><button><i>Delete</i></button>";
	const entry = document.querySelector("button")!;
	const below = entry.nextElementSibling as HTMLElement;
	const clicked = vi.fn<(name: string | null) => void>();
	for (const button of [entry, below]) button.onclick = () => clicked(button.textContent);
	// The detail is the click count, and the result is false when the click was prevented.
	const click = (element: Element, detail: number) =>
		element.dispatchEvent(new MouseEvent("click", { bubbles: true, cancelable: true, detail }));
	click(entry, 1);
	click(entry, 2);
	// The click on the inner element counts for its button, Delete, which didn't get the first
	// click and bears another name, so it is held back.
	click(below.firstElementChild!, 3);
	expect(clicked.mock.calls).toEqual([["Close"], ["Close"]]);
	// A count of 1 makes Delete the new first, so both clicks pass: two earlier calls and two more
	// make four.
	click(below, 1);
	click(below.firstElementChild!, 2);
	expect(clicked).toHaveBeenCalledTimes(4);

	document.body.innerHTML = "<button>Dismiss</button>".repeat(2);
	const [gone, next] = document.querySelectorAll("button");
	click(gone!, 1);
	// Another button of the same name is refused at count 2 but accepted from 3 on.
	expect([click(next!, 2), click(next!, 3)]).toEqual([false, true]);

	document.body.innerHTML = "<label>Loud<input type='checkbox' /></label>";
	const [label, box] = [document.querySelector("label")!, document.querySelector("input")!];
	// The label stands for its checkbox. Both clicks pass, ticking the box and clearing it again.
	click(label, 1);
	expect(click(label, 2)).toBe(true);
	expect(box.checked).toBe(false);
});
