import type { dictation } from "#bridge/contract/dictation.ts";
import type { HandlersOf } from "#bridge/define.ts";
import type { SpokenRecordings } from "#helpers/dictation/spokenRecordings.ts";

/** The sound of a dictation, from its first second on. */
export const spokenRecordingsHandlers = ({ spokenRecordings }: { spokenRecordings: SpokenRecordings }) =>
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
		getFullDisk: () => spokenRecordings.findFullDisk(),
	}) satisfies Partial<HandlersOf<typeof dictation>>;
