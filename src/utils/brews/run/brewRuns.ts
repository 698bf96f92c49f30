/** Summaries that wait or are being written, by run key. A Map, since objects put numbers in order. */
export type BrewRunStates = ReadonlyMap<string, BrewRunState>;
export interface BrewRunState {
	status: "idle" | "queued" | "processing" | "success";
	/** The VeskTask's name. */
	actionName: string | null;
	/** From 1, where a note takes several calls of the model. */
	chunkIndex?: number;
	chunkTotal?: number;
}
export interface ActiveBrew extends BrewRunState {
	key: string;
	noteId: number;
	/** null: the whole note. */
	transcriptionId: number | null;
	status: "queued" | "processing";
}

/** "12", or "12:r7" for a recording of that note. */
export const formatRunKey = (noteId: number, transcriptionId?: number | null): string =>
	transcriptionId == null ? String(noteId) : `${noteId}:r${transcriptionId}`;

export function parseRunKey(
	key: string | null | undefined,
): Pick<ActiveBrew, "noteId" | "transcriptionId"> | null {
	const [match, note, recording] = /^([0-9]+)(?::r([0-9]+))?$/.exec(key ?? "") ?? [];
	const noteId = Number(note);
	const transcriptionId = recording === undefined ? null : Number(recording);
	if (match !== key || !Number.isSafeInteger(noteId) || noteId === 0) return null;
	return Number.isSafeInteger(transcriptionId ?? 0) ? { noteId, transcriptionId } : null;
}

/** Those that run first, then those that wait, each in the order in which they were asked for. */
export function listActiveBrews(states: BrewRunStates = new Map()): ActiveBrew[] {
	const brews = [...states].flatMap(([key, state]): ActiveBrew[] => {
		const run = parseRunKey(key);
		const { status } = state;
		return run && (status === "queued" || status === "processing") ? [{ ...state, ...run, key, status }] : [];
	});
	const having = (wanted: ActiveBrew["status"]) => brews.filter(({ status }) => status === wanted);
	return [...having("processing"), ...having("queued")];
}

/** The one that speaks for a note: its recordings count as the note does. */
export const activeBrewForNote = (states: BrewRunStates, noteId: number | null): ActiveBrew | null =>
	listActiveBrews(states).find((brew) => brew.noteId === noteId) ?? null;

export const noteBrewActivity = (states: BrewRunStates, noteId: number | null): ActiveBrew["status"] | null =>
	activeBrewForNote(states, noteId)?.status ?? null;

/** Null where there is nothing to measure. The part that is named is still being worked on. */
export function brewFraction(brew: Pick<ActiveBrew, "status" | "chunkIndex" | "chunkTotal">): number | null {
	const { status, chunkIndex: index = 0, chunkTotal: total = 0 } = brew;
	if (status !== "processing" || !(total > 1) || !(index >= 1)) return null;
	return Math.min(index - 1, total) / total;
}
