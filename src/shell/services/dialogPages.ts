import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import type { MessageBoxOptions, Size } from "#types/shell.ts";
import type { AskPage } from "./askInWindow.ts";

const FONT = "@fontsource-variable/source-sans-3/files/source-sans-3";
/** For the letters of our languages: a face that comes later wins where both have a sign. */
const FACES = [
	["latin", "U+0-10FFFF"],
	["cyrillic", "U+0400-045F, U+0490-0491, U+2116"],
];
/** These pages stand alone, so that they bring their font along. */
function fontFace(): string {
	try {
		const { resolve } = createRequire(import.meta.url);
		const faces = FACES.map(([letters, range]) => {
			const data = readFileSync(resolve(`${FONT}-${letters}-wght-normal.woff2`)).toString("base64");
			return `@font-face { font-family: "Source Sans 3 Variable"; font-weight: 200 900; unicode-range: ${range}; src: url(data:font/woff2;base64,${data}); }`;
		});
		return faces.join("\n");
	} catch {
		return ""; // an error box must also open in a damaged installation
	}
}

const DARK = `--raised: #272333; --text: #ebe8f2; --muted: #b0aabf; --border: #47415a; --hover: rgb(226 214 255 / 0.06);
	--primary: #83c8e2; --on-primary: #06222f; --ring: #6fbbd8; --danger: #f58c92;`;
/** A page is told the chosen theme by its root's class; without one it follows the system. */
const LOOK = `
:root { color-scheme: light dark; --raised: #fff; --text: #231d31; --muted: #5a526d; --border: #c9c1dc; --hover: rgb(52 38 84 / 0.055);
	--primary: #145c7a; --on-primary: #fff; --ring: #2382a8; --danger: #a82037; }
:root.light { color-scheme: light; }
:root.dark { color-scheme: dark; ${DARK} }
@media (prefers-color-scheme: dark) { :root:not(.light) { ${DARK} } }
* { box-sizing: border-box; margin: 0; }
html, body { height: 100%; scrollbar-width: thin; overflow: hidden; background: var(--raised); color: var(--text);
	font: 14px/20px "Source Sans 3 Variable", "Source Sans 3", ui-sans-serif, system-ui, "Noto Sans CJK JP", sans-serif;
	cursor: default; user-select: none; }
button, input { font: inherit; color: inherit; }
:focus-visible { outline: 2px solid var(--ring); outline-offset: 2px; }
.dialog { display: flex; flex-direction: column; gap: 16px; height: 100%; padding: 20px; border: 1px solid var(--border); }
.dialog header { flex: 1; display: grid; align-content: start; gap: 6px; overflow: auto; user-select: text; overflow-wrap: anywhere; white-space: pre-wrap; }
.dialog h1 { font-size: 16px; line-height: 22px; font-weight: 600; text-wrap: balance; }
.dialog .detail { color: var(--muted); font-size: 13px; line-height: 18px; }
.dialog .unseen { position: absolute; width: 1px; height: 1px; overflow: hidden; clip-path: inset(50%); }
.dialog .error { color: var(--danger); }
.dialog footer { display: flex; justify-content: flex-end; gap: 8px; }
.dialog footer button { height: 32px; padding: 0 12px; border: 1px solid var(--border); border-radius: 8px; background: var(--raised); font-weight: 600; }
.dialog footer button.primary { border-color: transparent; background: var(--primary); color: var(--on-primary); }
.dialog input:focus { outline-offset: -2px; }
.dialog input { width: 100%; height: 32px; padding: 0 10px; border: 1px solid var(--border); border-radius: 8px; background: transparent; }
.panes { display: grid; grid-template-columns: 148px 1fr; height: 100%; border: 1px solid var(--border); }
.pane { padding: 4px; overflow: auto; }
.pane + .pane { border-inline-start: 1px solid var(--border); }
.pane hr { height: 1px; margin: 4px 8px; border: 0; background: var(--border); }
.pane button { display: flex; gap: 8px; align-items: center; width: 100%; min-height: 28px; padding: 3px 8px; border: 0; border-radius: 6px; background: none; text-align: start; }
.pane button:is(:hover, :focus, [aria-expanded=true]) { background: var(--hover); }
.pane button:focus-visible { outline-offset: -2px; }
.pane button:disabled { opacity: 0.5; background: none; }
.pane .end { margin-inline-start: auto; color: var(--muted); font-size: 13px; }
.pane .mark { width: 14px; }`;

/**
 * Buttons answer with their value, Escape says "never mind". The first one gets the keyboard together with the window: else
 * a screen reader offers what Enter, pressed elsewhere, doesn't do.
 */
const BEHAVIOUR = `
addEventListener("click", (event) => { const button = event.target.closest("footer button"); if (button) answer(button.value); });
addEventListener("keydown", (event) => { if (event.key === "Escape") answer(null); });
const focusFirst = () => document.querySelector("[data-first]")?.focus();
if (document.hasFocus()) focusFirst();
else addEventListener("focus", focusFirst, { once: true });`;

export const escapeHtml = (text: string): string =>
	text.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`);

export const pageOf = (title: string, body: string, script = BEHAVIOUR): string =>
	`<!doctype html><meta charset="utf-8"><title>${escapeHtml(title)}</title><style>${fontFace()}${LOOK}</style>${body}<script>${script}</script>`;

const WIDTH = 416;
const MAX_HEIGHT = 560;
const FRAME_HEIGHT = 92; // border, padding, gap and buttons, and what scaling rounds away
const FOOTER_HEIGHT = 48; // gap and buttons

/** How many lines a text will take; wide characters count twice. */
const linesOf = (text: string, perLine: number): number =>
	text
		.split("\n")
		.map((line) => Math.ceil((line.length + (line.match(/[\u1100-\uffdc]/g)?.length ?? 0)) / perLine) || 1)
		.reduce((sum, lines) => sum + lines, 0);

/** What is asked is the heading; the title only names the window. Without buttons it only tells. */
export function messagePage({
	title,
	message,
	detail,
	buttons = ["OK"],
	defaultId = 0,
	isUnasked,
	place,
	signal,
}: MessageBoxOptions): AskPage {
	const isAsking = buttons.length > 0;
	const frame = isAsking ? FRAME_HEIGHT : FRAME_HEIGHT - FOOTER_HEIGHT;
	const height = frame + 22 * linesOf(message, 44) + (detail ? 6 + 18 * linesOf(detail, 56) : 0);
	const button = (label: string, index: number) => {
		const isDefault = index === defaultId;
		return `<button value="${index}"${isDefault ? ' class="primary" data-first' : ""}>${escapeHtml(label)}</button>`;
	};
	const all = buttons.map(button);
	// The first one at the right, also where another one has the keyboard: people click where they clicked before
	const ordered = [...all.slice(1), ...all.slice(0, 1)];
	const html = pageOf(
		title ?? message,
		`<main class="dialog" role="alertdialog"><header><h1>${escapeHtml(message)}</h1>${
			place ? `<p class="unseen">${escapeHtml(place)}</p>` : ""
		}${
			detail ? `<p class="detail">${escapeHtml(detail)}</p>` : ""
		}</header>${isAsking ? `<footer>${ordered.join("")}</footer>` : ""}</main>`,
	);
	return {
		title: title ?? message,
		html,
		size: { width: WIDTH, height: Math.min(height, MAX_HEIGHT) },
		isUnasked,
		signal,
	};
}

const PATH_SIZE: Size = { width: 520, height: 176 };
/** The last resort for choosing a file: its path is typed. */
export function pathPage(
	title: string,
	path: string,
	[cancel, confirm]: [string, string],
	error: string | null,
): AskPage {
	const html = pageOf(
		title,
		`<main class="dialog"><header><h1>${escapeHtml(title)}</h1><input aria-label="${escapeHtml(title)}" value="${escapeHtml(path)}" autofocus>${
			error ? `<p class="error">${escapeHtml(error)}</p>` : ""
		}</header><footer><button id="cancel">${escapeHtml(cancel)}</button><button class="primary">${escapeHtml(confirm)}</button></footer></main>`,
		`const input = document.querySelector("input");
input.focus();
input.select();
addEventListener("click", (event) => { const button = event.target.closest("button"); if (button) answer(button.id ? null : input.value); });
addEventListener("keydown", (event) => {
	if (event.key === "Escape") answer(null);
	if (event.key === "Enter" && event.target === input) answer(input.value);
});`,
	);
	return { title, html, size: PATH_SIZE };
}
