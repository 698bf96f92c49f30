import { useEffect, useMemo, useState } from "react";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import type { AppBridge } from "#bridge/appBridge.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import type { ListedNote, NoteItem } from "#types/store.ts";
import { findBrewChipsInContent } from "#utils/brews/brewChipMarkdown.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { parseStoreTime } from "#utils/store/parseStoreTime.ts";
import { hasTranscript } from "#utils/transcript/storedTranscript.ts";

/** A note that can be attached. */
export interface NoteCandidate {
	id: number;
	title: string;
	updatedAt: string;
	hasTranscript: boolean;
	hasSummary: boolean;
}
type CandidatesBridge = Pick<
	AppBridge,
	"getNotes" | "searchNotes" | "onNoteAdded" | "onNoteUpdated" | "onNoteDeleted"
>;
/** By which notes of the same name are told apart. */
export function dayOf(time: string, language: string): string {
	const date = parseStoreTime(time);
	if (Number.isNaN(date.getTime())) return "";
	return date.toLocaleDateString(language, { month: "short", day: "numeric", year: "numeric" });
}

const LOADED = 500;
const FOUND = 20;
const PAUSE_MS = 150;
const FEWEST_SEARCHED_CHARS = 2;

/** `before`: a changed note comes without word of its summaries. */
const toCandidate = (note: ListedNote | NoteItem, before?: NoteCandidate): NoteCandidate => ({
	id: note.id,
	title: note.title,
	updatedAt: note.updated_at,
	hasTranscript: "transcript" in note ? hasTranscript(note.transcript) : Boolean(note.has_transcript),
	// Chips of other notes' summaries count, too
	hasSummary:
		Boolean(note.enhanced_content?.trim()) ||
		findBrewChipsInContent(note.content).length > 0 ||
		("transcript" in note ? before?.hasSummary === true : note.has_brews === 1),
});

/** The latest notes are read once for a window; from then on it follows their changes. */
export function createNoteCandidates(main: CandidatesBridge) {
	const store = createStore<NoteCandidate[]>(() => []);
	let changes = 0;
	const put = (candidate: NoteCandidate | null, id: number) => {
		changes++;
		const others = store.getState().filter((other) => other.id !== id);
		store.setState(candidate ? [candidate, ...others] : others, true);
	};
	const follow = () => {
		main.onNoteAdded((note) => put(toCandidate(note), note.id));
		main.onNoteUpdated((note) => {
			const before = store.getState().find(({ id }) => id === note.id);
			put(toCandidate(note, before), note.id);
		});
		main.onNoteDeleted(({ id }) => put(null, id));
	};
	const read = async (): Promise<void> => {
		const before = changes;
		const notes = await main.getNotes(null, LOADED);
		if (before !== changes) return read(); // what has changed meanwhile may be missing
		store.setState(
			notes.map((note) => toCandidate(note)),
			true,
		);
	};
	let isFollowed = false;
	let reading: Promise<void> | null = null;
	const load = () => {
		if (!isFollowed) follow();
		isFollowed = true;
		reading ??= read().catch((error: unknown) => {
			reading = null;
			throw error;
		});
		return reading;
	};
	return { store, load };
}
const candidates = createNoteCandidates(bridge);

const NOTHING = { query: "", notes: [] as NoteCandidate[] };
/** Notes whose title has the query, then others that have its words; `isLate` while all of them are those of an earlier one. */
export function useNoteCandidates(isEnabled: boolean, query: string) {
	const loaded = useStore(candidates.store);
	const [found, setFound] = useState(NOTHING);
	const wanted = query.trim();
	useEffect(() => {
		if (isEnabled) inBackground(logger, "Reading the notes to attach", candidates.load);
	}, [isEnabled]);
	const isSearched = isEnabled && wanted.length >= FEWEST_SEARCHED_CHARS;
	useEffect(() => () => setFound(NOTHING), [isSearched]);
	useEffect(() => {
		if (!isSearched) return;
		let isOutdated = false;
		const search = async () => {
			const notes = await bridge.searchNotes(wanted, FOUND);
			if (!isOutdated) setFound({ query: wanted, notes: notes.map((note) => toCandidate(note)) });
		};
		const timer = setTimeout(() => inBackground(logger, "Searching notes to attach", search), PAUSE_MS);
		return () => {
			isOutdated = true;
			clearTimeout(timer);
		};
	}, [isSearched, wanted]);
	return useMemo(() => {
		const words = wanted.toLocaleLowerCase();
		const titled = loaded.filter(({ title }) => title.toLocaleLowerCase().includes(words));
		const known = new Set(titled.map(({ id }) => id));
		return {
			notes: [...titled, ...found.notes.filter(({ id }) => !known.has(id))],
			isLate: titled.length === 0 && found.query !== wanted,
		};
	}, [loaded, found, wanted]);
}
