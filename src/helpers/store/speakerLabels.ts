import { i18nMain } from "#helpers/app/i18nMain.ts";
import type { SpeakerLabels } from "#utils/transcript/transcriptFormatter.ts";
import type { DatabaseManager } from "./databaseManager.ts";

/** What the speakers of a note are called in its files and exports, and when they spoke. */
export const speakerLabels = (
	databaseManager: Pick<DatabaseManager, "getSpeakerMappings" | "getRecordingTimes">,
	noteId: number,
): SpeakerLabels => ({
	names: new Map(
		databaseManager
			.getSpeakerMappings(noteId)
			.map(({ speaker_id, display_name }) => [speaker_id, display_name]),
	),
	numbered: (number) => i18nMain.t("transcript.speaker.numbered", { number }),
	recordings: databaseManager.getRecordingTimes(noteId),
});
