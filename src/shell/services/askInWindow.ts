import type { Point, ShellWindow, Size, WindowOptions } from "#types/shell.ts";

/** A small page of ours that asks something. It calls `answer(text)`, or `answer(null)` for "never mind". */
export interface AskPage {
	title: string;
	html: string;
	size: Size;
	/** A menu opens at a place of the screen, and a click anywhere else closes it. */
	popupAt?: Point;
}
/** Null when the window was closed without an answer; rejects when no window can be shown. */
export type AskInWindow = (page: AskPage) => Promise<string | null>;

/** Put before the page's own scripts: it keeps the answer until it is fetched. */
const ANSWER = `<script>
const answered = new Promise((resolve) => { window.answer = resolve; });
const waitForAnswer = (ms) => Promise.race([answered.then((answer) => ({ answer })), new Promise((end) => setTimeout(end, ms, null))]);
</script>`;
/** Calls into a page have a time limit, and people think longer. */
const ROUND_MS = 20_000;

export const createAsker =
	(openWindow: (options: WindowOptions) => ShellWindow): AskInWindow =>
	async ({ title, html, size, popupAt }) => {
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
		});
		try {
			// A document of its own: the application's pages and what they are allowed have nothing to do with it.
			await window.page.load(`data:text/html;charset=utf-8,${encodeURIComponent(ANSWER + html)}`);
			window.show();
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
