import type { dictation } from "#bridge/contract/dictation.ts";
import type { HandlersOf } from "#bridge/define.ts";
import { findFullDisk, findReadOnlyDisk } from "#helpers/dictation/findFullDisk.ts";
import type { SpokenRecordings } from "#helpers/dictation/spokenRecordings.ts";
import type { ShellApp } from "#types/shell.ts";

interface SpokenRecordingsNeeds {
	spokenRecordings: SpokenRecordings;
	app: Pick<ShellApp, "dataPath">;
}

/** The sound of a dictation, from its first second on. */
export const spokenRecordingsHandlers = ({ spokenRecordings, app }: SpokenRecordingsNeeds) =>
	({
		keepSpokenSound: (recording, from, sound) => spokenRecordings.keep(recording, from, sound),
		storeSpokenSound: (recording, transcriptionId, metadata) => ({
			success: spokenRecordings.store(recording, transcriptionId, metadata),
		}),
		discardSpokenSound: (recording) => {
			spokenRecordings.discard(recording);
			return { success: true };
		},
		takeUpInterrupted: () => spokenRecordings.takeUp(),
		getFullDisk: () => findFullDisk(app.dataPath),
		getReadOnlyDisk: () => findReadOnlyDisk(app.dataPath),
	}) satisfies Partial<HandlersOf<typeof dictation>>;
