import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { findUtterance } from "#renderer/meetings/spokenNotice.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { joinSentences } from "#utils/lib/joinSentences.ts";

/**
 * Screen readers tell of the window that has the keyboard alone, whatever the roles in another one promise. While one
 * runs, windows that only show something say it themselves, as soon as it pauses.
 */
export function tellUnseen(title = "", description = ""): void {
	inBackground(logger, "Saying a notice", async () => {
		if (!(await bridge.hasScreenReader())) return;
		const utterance = await findUtterance(joinSentences(title, description));
		if (utterance) speechSynthesis.speak(utterance);
	});
}
