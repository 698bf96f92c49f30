import { useEffect, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import type { TranscriptionItem } from "#types/store.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { joinStops } from "#utils/lib/joinStops.ts";

/** A note's recordings, the newest first, as they are at any moment. Null until they have been read. */
export function useNoteRecordings(noteId: number): readonly TranscriptionItem[] | null {
	const [read, setRead] = useState<{ noteId: number; recordings: TranscriptionItem[] }>();
	useEffect(() => {
		let latest = 0;
		let known: ReadonlySet<number> = new Set();
		const load = async () => {
			const request = ++latest;
			const answer = await bridge.getTranscriptionsForNote(noteId).catch((error: unknown) => {
				logger.warn("A note's recordings could not be read", { error: errorMessage(error) }, "notes");
				return [];
			});
			if (request !== latest) return;
			known = new Set(answer.map(({ id }) => id));
			setRead({ noteId, recordings: answer });
		};
		const loadIf = (isOurs: boolean) => {
			if (isOurs) void load();
		};
		void load();
		const stop = joinStops([
			bridge.onTranscriptionAdded(({ note_id }) => loadIf(note_id === noteId)),
			// One that has moved away belongs to another note by now.
			bridge.onTranscriptionUpdated(({ id, note_id }) => loadIf(note_id === noteId || known.has(id))),
			bridge.onTranscriptionDeleted(({ id }) => loadIf(known.has(id))),
			bridge.onTranscriptionsDeleted(({ ids }) => loadIf(ids.some((id) => known.has(id)))),
			bridge.onTranscriptionsCleared(() => loadIf(known.size > 0)),
		]);
		return () => {
			latest = 0; // what is still under way belongs to nobody
			stop();
		};
	}, [noteId]);
	return read?.noteId === noteId ? read.recordings : null;
}
