// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { CommandList } from "./CommandList.tsx";

// React expects this flag where `act` is used, and warns without it.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test("Enter before the list has followed the text opens the first row of the right list", async () => {
	const root = createRoot(document.body.appendChild(document.createElement("div")));
	const chosen: string[] = [];
	const none = () => {};
	// Renders into the same root each time, so what the list remembers about a pressed Enter lasts
	// from one call to the next.
	const show = (query: string, title: string, isBehind: boolean, hasFailed = false) => {
		const groups = [{ title: "", items: [{ id: title, title, onChoose: () => chosen.push(title) }] }];
		const list = { isOpen: true, onClose: none, label: "", onQuery: none, onHurry: none };
		return act(async () =>
			root.render(<CommandList {...list} {...{ query, groups, isBehind, hasFailed }} />),
		);
	};
	await show("garden", "Latest note", true);
	const enter = () => {
		const press = new KeyboardEvent("keydown", { key: "Enter", bubbles: true, cancelable: true });
		return act(async () => document.querySelector("input")?.dispatchEvent(press));
	};
	// The list is behind, so Enter is only remembered. "Latest note" belongs to an earlier query
	// and must not open.
	await enter();
	expect(chosen).toEqual([]);
	// Once `isBehind` turns false, the remembered Enter takes the first row of the new groups
	// without another key.
	await show("garden", "Garden shed", false);
	expect(chosen).toEqual(["Garden shed"]);

	await show("other", "Garden shed", true);
	await enter();
	// The lookup has failed and the old row stays. The remembered Enter is dropped, so the count
	// stays at 1.
	await show("other", "Garden shed", false, true);
	expect(chosen).toHaveLength(1); // nobody has asked for what an earlier search has found
	// Nothing is awaited now, so this Enter goes to the library and takes the row that is shown,
	// which makes 2.
	await enter();
	expect(chosen).toHaveLength(2);
	// The next test searches the whole document, and would find rows left over from this one.
	await act(async () => root.unmount());
});

test("groups of the same title leave nothing behind", async () => {
	const root = createRoot(document.body.appendChild(document.createElement("div")));
	const show = (...titles: string[]) => {
		const groups = titles.map((title, at) => ({
			title,
			items: [{ id: String(at), title: `${title} ${at}`, onChoose: () => {} }],
		}));
		const none = () => {};
		return act(async () =>
			root.render(<CommandList isOpen onClose={none} label="" query="" onQuery={none} groups={groups} />),
		);
	};
	const options = () => [...document.querySelectorAll('[role="option"]')].map((option) => option.textContent);
	// Both groups are titled "Notes". Keyed by title they would collide, and React could leave a
	// stale one standing after the next render.
	await show("Notes", "Notes");
	expect(options()).toEqual(["Notes 0", "Notes 1"]);
	await show("Personal", "Work");
	expect(options()).toEqual(["Personal 0", "Work 1"]);
});
