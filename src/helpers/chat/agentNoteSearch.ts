import type { NoteItem } from "#types/store.ts";
import { stripBrewChipsFromContent } from "#utils/brews/brewChipMarkdown.ts";
import { buildAgentSearchQuery, countHits, excerptAround } from "#utils/chat/agentSearch.ts";
import { brewHistory, isInScope, type NotesReader, noteSummary, type ReadScope } from "./noteRecords.ts";
import { renderTranscript } from "./renderTranscript.ts";
import { takeWithin } from "./resultBudget.ts";

/** From each of the store's sources. */
const SEARCH_CANDIDATES = 30;
/** The index also finds "cafe" for "café", which counting letters doesn't. */
const UNCOUNTED_SCORE = 0.5;

interface Found {
	note: NoteItem;
	score: number;
	field: string;
	text: string;
}

/** The notes that say most about any of the words, with the place where they say it. */
export function searchNotes(
	store: NotesReader,
	{ query, limit = 6 }: { query: string; limit?: number },
	{ scope, maxChars }: { scope: ReadScope; maxChars: number },
) {
	const { terms, match } = buildAgentSearchQuery(query);
	if (!match) return { query, results: [] };
	const candidates = store.searchNotesForAgent({
		match,
		terms,
		folderId: scope.kind === "workspace" ? scope.folderId : null,
		noteId: scope.kind === "note" ? scope.noteId : null,
		limit: SEARCH_CANDIDATES,
	});
	const { fts, texts, brews, transcripts } = candidates;
	const found = [...new Set([...fts, ...texts, ...brews, ...transcripts])].flatMap((id) => {
		const note = store.getNote(id);
		return isInScope(note, scope) ? (rate(store, note, terms, fts.includes(id)) ?? []) : [];
	});
	found.sort((a, b) => b.score - a.score || b.note.updated_at.localeCompare(a.note.updated_at));
	const folders = store.getFolders();
	const results = found.slice(0, limit).map(({ note, field, text }) => ({
		...noteSummary(note, folders),
		matched_in: field,
		excerpt: field === "title" ? "" : excerptAround(text, terms),
	}));
	return { query, results: takeWithin(results, maxChars - JSON.stringify({ query, results: [] }).length) };
}

function rate(store: NotesReader, note: NoteItem, terms: string[], isIndexed: boolean): Found | null {
	const body = stripBrewChipsFromContent(note.content);
	const brews = brewHistory(store, note).map(({ name, content }) => `${name}\n${content}`);
	const fields = [
		{ field: "title", weight: 3, text: note.title },
		{ field: "brew", weight: 2, text: brews.join("\n\n") },
		{ field: "body", weight: 1.5, text: body },
		{ field: "transcript", weight: 1, text: renderTranscript(note.transcript) },
	].map(({ weight, ...field }) => ({ ...field, score: countHits(field.text, terms) * weight }));
	const score = fields.reduce((sum, field) => sum + field.score, 0);
	if (score === 0) {
		return isIndexed ? { note, score: UNCOUNTED_SCORE, field: "body", text: body || note.title } : null;
	}
	const [first, ...others] = fields;
	return {
		note,
		...others.reduce((best, field) => (field.score > best.score ? field : best), first!),
		score,
	};
}
