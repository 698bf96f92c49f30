import type { TranscriptionItem } from "#types/store.ts";
import { parseStoreTime } from "#utils/store/parseStoreTime.ts";
import { isCurrentHashFormat } from "./noteSourceHash.ts";

type Timed = readonly Pick<TranscriptionItem, "timestamp">[];

/** @param recordings the newest first */
export const getLatestTranscriptionTimestamp = ([newest]: Timed): string | null =>
	newest?.timestamp?.trim() ? newest.timestamp : null;

/** What a note remembers after a summary. */
export const resolveLastBrewedTranscriptionAt = (recordings: Timed): string =>
	getLatestTranscriptionTimestamp(recordings) ?? new Date().toISOString();

interface SkipFacts {
	/** Of the note as it is now. */
	sourceHash: string;
	lastBrewSourceHash: string | null;
	latestTranscriptionAt: string | null;
	lastBrewedTranscriptionAt: string | null;
}
/** Why a note needs no new summary, if so. The times matter only where the hash is missing or of an older kind. */
export function shouldSkipRepetitiveBrew(
	facts: SkipFacts,
): "unchanged_since_last_brew" | "no_new_transcription" | null {
	if (isCurrentHashFormat(facts.lastBrewSourceHash)) {
		return facts.sourceHash === facts.lastBrewSourceHash ? "unchanged_since_last_brew" : null;
	}
	const [newest, brewed] = [facts.latestTranscriptionAt, facts.lastBrewedTranscriptionAt].map((time) =>
		parseStoreTime(time ?? "").getTime(),
	);
	return Number(newest) <= Number(brewed) ? "no_new_transcription" : null;
}
