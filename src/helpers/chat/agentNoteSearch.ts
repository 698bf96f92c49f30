import type { NoteItem } from "#types/store.ts";
import { stripBrewChipsFromContent } from "#utils/brews/brewChipMarkdown.ts";
import { buildAgentSearchQuery, countHits, excerptAround } from "#utils/chat/agentSearch.ts";
import { brewHistory, isInScope, type NotesReader, noteSummary, type ReadScope } from "./noteRecords.ts";
import { renderTranscript } from "./renderTranscript.ts";
import { takeWithin } from "./resultBudget.ts";

/** From each of the store's sources. */
const SEARCH_CANDIDATES = 30;
/** The index also has the names of summaries that a text only points to. */
const UNCOUNTED_SCORE = 0.5;

interface Field {
	field: string;
	weight: number;
	text: string;
	/** Of each term. */
	hits: number[];
}

/** The notes that say most about any of the words, with the place where they say it. */
export function searchNotes(
	store: NotesReader,
	{ query, limit = 6 }: { query: string; limit?: number },
	{ scope, maxChars }: { scope: ReadScope; maxChars: number },
) {
	const { terms, match } = buildAgentSearchQuery(query);
	if (!match) return { query, results: [] };
	const folderId = scope.kind === "workspace" ? scope.folderId : null;
	const candidates = (scope.kind === "attached" ? scope.noteIds : [null]).map((noteId) =>
		store.searchNotesForAgent({ match, terms, folderId, noteId, limit: SEARCH_CANDIDATES }),
	);
	const fts = candidates.flatMap((found) => found.fts);
	const others = candidates.flatMap(({ texts, brews, transcripts }) => [...texts, ...brews, ...transcripts]);
	const candidateNotes = [...new Set([...fts, ...others])].flatMap((id) => {
		const note = store.getNote(id);
		return isInScope(note, scope) ? { note, fields: fieldsOf(store, note, terms) } : [];
	});
	// Who asks for "Marta's budget" means the few notes that have "Marta", not the many that have "budget" more often
	const rarity = terms.map((_term, at) => {
		const having = candidateNotes.filter(({ fields }) => fields.some(({ hits }) => hits[at]));
		return Math.log(1 + candidateNotes.length / Math.max(1, having.length));
	});
	const found = candidateNotes.flatMap(({ note, fields }) => {
		const rated = rate(fields, rarity);
		if (rated.score > 0) return { note, ...rated };
		const text = fields.find(({ field }) => field === "body")?.text || note.title;
		return fts.includes(note.id) ? { note, score: UNCOUNTED_SCORE, field: "body", text } : [];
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

function fieldsOf(store: NotesReader, note: NoteItem, terms: readonly string[]): Field[] {
	const brews = brewHistory(store, note).map(({ name, content }) => `${name}\n${content}`);
	const transcript = renderTranscript(note.transcript, store.getSpeakerMappings(note.id));
	return [
		{ field: "title", weight: 3, text: note.title },
		{ field: "brew", weight: 2, text: brews.join("\n\n") },
		{ field: "body", weight: 1.5, text: stripBrewChipsFromContent(note.content) },
		{ field: "transcript", weight: 1, text: transcript },
	].map((field) => ({ ...field, hits: countHits(field.text, terms) }));
}

/** All fields together, and the one that has the telling words. Two words say more than one that is repeated. */
function rate(fields: readonly Field[], rarity: readonly number[]) {
	const scoresBy = (power: number) =>
		fields.map(({ hits, weight }) =>
			hits.reduce((sum, count, at) => sum + count ** 0.25 * weight * (rarity[at] ?? 0) ** power, 0),
		);
	const telling = scoresBy(2);
	const best = fields[telling.indexOf(Math.max(...telling))];
	const score = scoresBy(1).reduce((sum, one) => sum + one, 0);
	return { score, field: best?.field ?? "", text: best?.text ?? "" };
}
