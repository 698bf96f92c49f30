import type { ShellPage } from "#types/shell.ts";

const LIMIT_MS = 10_000;
const LISTENS = `new Promise((done) => {
	const end = Date.now() + ${LIMIT_MS};
	const look = () => "listens" in document.documentElement.dataset || Date.now() > end ? done() : setTimeout(look, 10);
	look();
})`;

/** A page that has loaded still has to draw its screen. What it is sent before that, nobody hears. Never fails. */
export const whenListening = (page: Pick<ShellPage, "run">): Promise<void> =>
	page.run(LISTENS).then(
		() => {},
		() => {}, // closed meanwhile
	);
