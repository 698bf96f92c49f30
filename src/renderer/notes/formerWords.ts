import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { attempt } from "#utils/lib/attempt.ts";

/** Earlier versions kept in the windows' storage what the store hadn't got yet. */
const PREFIX = "unsavedNote.";

export function handOverFormerWords(): void {
	for (const key of Object.keys(localStorage).filter((name) => name.startsWith(PREFIX)))
		attempt(logger, { failure: "Unsaved words can't be read", scope: "notes" }, () => {
			bridge.keepUnsavedNote(
				Number(key.slice(PREFIX.length)),
				JSON.parse(localStorage.getItem(key) ?? "null"),
			);
			localStorage.removeItem(key);
		});
}
