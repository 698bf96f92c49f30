// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { CommandList } from "./CommandList.tsx";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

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
	await show("Notes", "Notes");
	expect(options()).toEqual(["Notes 0", "Notes 1"]);
	await show("Personal", "Work");
	expect(options()).toEqual(["Personal 0", "Work 1"]);
});
