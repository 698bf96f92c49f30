import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { joinSentences } from "#utils/lib/joinSentences.ts";
import { findUtterance, speak } from "./voice.ts";

/** A voice loses its turn whenever the screen reader begins anew, as it does at each key. */
const TRIES = 10;
const PAUSE_MS = 1000;

/** One after the other: the end of each ends all that the page says. */
let last = Promise.resolve();

/**
 * Screen readers tell of the window that has the keyboard alone, whatever the roles in another one promise. While one
 * runs, windows that only show something say it themselves, as soon as it pauses.
 */
export function tellUnseen(title = "", description = ""): void {
	last = last.then(() => say(joinSentences(title, description))).catch(() => {});
	inBackground(logger, "Saying a notice", last);
}

async function say(text: string): Promise<void> {
	if (!(await bridge.hasScreenReader())) return;
	for (let tries = 0; tries < TRIES; tries++) {
		const utterance = await findUtterance(text);
		if (!utterance || (await speak(utterance)) === "spoken") return;
		await new Promise((next) => setTimeout(next, PAUSE_MS));
	}
}
