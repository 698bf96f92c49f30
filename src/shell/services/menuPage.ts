/*
 * Builds the page that shows the application menu in a small window: top menus in the left column,
 * the rows of the open one in the right. `menuPage` renders both columns from ready items and
 * works out the window's height from the same row strings. The script in `BEHAVIOUR` then handles
 * focus, keys and clicks inside the page. It hands the `value` of the chosen button, which is the
 * item's id, to `answer`, or null after Escape.
 */
import type { AskPage } from "./askInWindow.ts";
import { escapeHtml, pageOf } from "./dialogPages.ts";
import type { ReadyItem } from "./menuRules.ts";

/**
 * The window's height is computed from these numbers, not measured, so a change to how tall rows,
 * lines or the frame are drawn has to be repeated here.
 */
const ROW_HEIGHT = 28;
const LINE_HEIGHT = 9;
const FRAME_HEIGHT = 10;

/** The menus on the left open beside themselves on the right: one plain window needs no transparent corner. */
const BEHAVIOUR = `
const menus = [...document.querySelectorAll("[aria-controls]")];
const rows = (pane) => [...pane.querySelectorAll("button:enabled")];
const open = (menu) => {
	for (const one of menus) {
		one.setAttribute("aria-expanded", one === menu);
		document.getElementById(one.getAttribute("aria-controls")).hidden = one !== menu;
	}
};
const paneOf = (menu) => document.getElementById(menu.getAttribute("aria-controls"));
const move = (step) => {
	const all = rows(document.activeElement.closest("div"));
	all[(all.indexOf(document.activeElement) + step + all.length) % all.length]?.focus();
};
const keys = {
	ArrowDown: () => move(1),
	ArrowUp: () => move(-1),
	ArrowRight: () => { const menu = document.activeElement; if (menus.includes(menu)) rows(paneOf(menu))[0]?.focus(); },
	ArrowLeft: () => document.querySelector("[aria-expanded=true]").focus(),
	Escape: () => answer(null),
};
addEventListener("keydown", (event) => { if (keys[event.key]) { event.preventDefault(); keys[event.key](); } });
addEventListener("focusin", (event) => { if (menus.includes(event.target)) open(event.target); });
addEventListener("mouseover", (event) => event.target.closest("button:enabled")?.focus());
addEventListener("click", (event) => {
	const row = event.target.closest("button");
	if (row && menus.includes(row)) keys.ArrowRight();
	else if (row) answer(row.value);
});
menus[0]?.focus();`;

export function menuPage(menus: ReadyItem[]): AskPage {
	// `aria-controls` is how the script tells a menu from a plain item: clicking a menu moves the
	// focus into its pane, while a top item without a submenu answers with its own id.
	const top = menus.map(
		({ id, label, submenu, isEnabled }) =>
			`<button value="${id}" ${submenu.length > 0 ? `aria-controls="m${id}" aria-expanded="false"` : ""}${
				isEnabled ? "" : " disabled"
			}>${escapeHtml(label)}${submenu.length > 0 ? '<span class="end">›</span>' : ""}</button>`,
	);
	// The `m` before the id matches `aria-controls` above. Panes start hidden, and focusing a menu
	// shows its pane and hides the others.
	const panes = menus
		.filter(({ submenu }) => submenu.length > 0)
		.map(({ id, submenu }) => `<div id="m${id}" hidden>${rowsOf(submenu).join("")}</div>`);
	const body = `<main class="panes" role="menu"><div class="pane">${top.join("")}</div><div class="pane">${panes.join("")}</div></main>`;
	// Room for the tallest column, so that opening another menu never needs a new window size.
	const height = Math.max(heightOf(top), ...menus.map(({ submenu }) => heightOf(rowsOf(submenu))));
	return { title: "Menu", html: pageOf("Menu", body, BEHAVIOUR), size: { width: 456, height } };
}

/** Deeper menus stand in the same list, under their name. */
const rowsOf = (items: ReadyItem[]): string[] =>
	items.flatMap((item) => {
		// `heightOf` recognises a line by this exact string.
		if (item.type === "separator") return ["<hr>"];
		const mark = item.type === "radio" ? "•" : "✓";
		// A heading is disabled, so the script's `button:enabled` skips it. One with two plain
		// items gives three rows.
		const isHeading = item.submenu.length > 0;
		const row = `<button value="${item.id}"${item.isEnabled && !isHeading ? "" : " disabled"}><span class="mark">${
			item.isChecked ? mark : ""
		}</span>${escapeHtml(item.label)}<span class="end">${escapeHtml(item.keys)}</span></button>`;
		return [row, ...rowsOf(item.submenu)];
	});

/**
 * Three buttons and a line make 10 + 3 × 28 + 9 = 103.
 */
const heightOf = (rows: string[]): number =>
	rows.reduce((sum, row) => sum + (row === "<hr>" ? LINE_HEIGHT : ROW_HEIGHT), FRAME_HEIGHT);
