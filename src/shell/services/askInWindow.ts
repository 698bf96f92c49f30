import type { Point, ShellScreen, ShellWindow, Size, WindowOptions } from "#types/shell.ts";

/** A small page of ours that asks something. It calls `answer(text)`, or `answer(null)` for "never mind". */
export interface AskPage {
	title: string;
	html: string;
	size: Size;
	/** A menu opens at a place of the screen, and a click anywhere else closes it. */
	popupAt?: Point;
	isUnasked?: boolean;
	/** Nobody needs the answer any more. */
	signal?: AbortSignal;
}
/** Null when the window was closed without an answer; rejects when no window can be shown. */
export type AskInWindow = (page: AskPage) => Promise<string | null>;

/** Put before the page's own scripts: it keeps the answer until it is fetched. */
const ANSWER = `<script>
const answered = new Promise((resolve) => { window.answer = resolve; });
const waitForAnswer = (ms) => Promise.race([answered.then((answer) => ({ answer })), new Promise((end) => setTimeout(end, ms, null))]);
</script>`;
/** Notices, which come at the same moment, reach up to the middle of such a screen. */
const LOW_PX = 800;
/** Calls into a page have a time limit, and people think longer. */
const ROUND_MS = 20_000;

/** A page that hangs must not keep back the message that says so; one of a busy computer takes a moment. */
const THEME_MS = 2000;

/** As the application's pages are dressed; nothing while there is none, which follows the system. */
async function chosenTheme([window]: ShellWindow[]): Promise<string> {
	if (!window) return "";
	const script = `document.documentElement.classList.contains("dark") ? "dark" : "light"`;
	const answer = window.page.run(script).then(String, () => "");
	return Promise.race([answer, new Promise<string>((resolve) => setTimeout(resolve, THEME_MS, ""))]);
}

export const createAsker =
	(
		openWindow: (options: WindowOptions) => ShellWindow,
		appWindows: () => ShellWindow[],
		screen: () => ShellScreen,
	): AskInWindow =>
	async ({ title, html, size, popupAt, isUnasked, signal }) => {
		const theme = await chosenTheme(appWindows());
		if (signal?.aborted) return null;
		const window = openWindow({
			...size,
			...popupAt,
			title,
			resizable: false,
			skipTaskbar: popupAt !== undefined,
			alwaysOnTop: true,
		});
		const closed = new Promise<null>((resolve) => {
			window.once("closed", () => resolve(null));
			if (popupAt) window.once("blur", () => resolve(null));
			signal?.addEventListener("abort", () => resolve(null));
		});
		try {
			// A document of its own: the application's pages and what they are allowed have nothing to do with it.
			await window.page.load(
				`data:text/html;charset=utf-8,${encodeURIComponent(`<!doctype html><html class="${theme}">${ANSWER}${html}`)}`,
			);
			if (signal?.aborted) return null; // it would only flash
			if (isUnasked) {
				const { bounds } = window;
				const { workArea } = screen().nearest(bounds);
				if (workArea.height < LOW_PX) {
					// Right below the title bar of a window that fills the smallest of them
					window.setBounds({ ...bounds, y: Math.round(workArea.y + (bounds.y - workArea.y) / 4) });
				}
				window.showWithoutFocus();
			} else window.show();
			return await Promise.race([closed, fetchAnswer(window)]);
		} finally {
			window.destroy();
		}
	};

async function fetchAnswer(window: ShellWindow): Promise<string | null> {
	while (!window.isDestroyed) {
		const reply = (await window.page.run(`waitForAnswer(${ROUND_MS})`)) as { answer: string | null } | null;
		if (reply) return reply.answer;
	}
	return null;
}
