import { stripBrewChipsFromContent } from "#utils/brews/brewChipMarkdown.ts";
import { buildAgentSearchQuery } from "#utils/chat/agentSearch.ts";
import { brewHistory, isInScope, type NotesReader, noteSummary, type ReadScope } from "./noteRecords.ts";
import { renderTranscript } from "./renderTranscript.ts";
import { allocate, fit, fitAround, sizeOf } from "./resultBudget.ts";

/** Kept back for names and dates. */
const ENVELOPE_CHARS = 600;
/** Body, brews, transcript. */
const SECTION_WEIGHTS = [0.35, 0.4, 0.25];
/** An older brew that would get less is named only. */
const MIN_BREW_CHARS = 200;

export const noteNotFound = (id: number): Error =>
	Object.assign(new Error(`Note ${id} not found`), { code: "NOT_FOUND" });

interface Wanted {
	id: number;
	include?: ("body" | "brews" | "transcript")[];
	brew_ids?: number[];
}

/** One note with everything in it that fits. */
export function readNote(
	store: NotesReader,
	{ id, include = [], brew_ids = [] }: Wanted,
	{ scope, maxChars, question = "" }: { scope: ReadScope; maxChars: number; question?: string },
) {
	const note = store.getNote(id);
	if (!isInScope(note, scope)) throw noteNotFound(id);
	const isWanted = (section: (typeof include)[number]) => include.length === 0 || include.includes(section);
	const body = isWanted("body") ? stripBrewChipsFromContent(note.content) : "";
	const history = isWanted("brews") ? brewHistory(store, note) : [];
	const brews = brew_ids.length > 0 ? history.filter((brew) => brew_ids.includes(brew.id ?? 0)) : history;
	const transcript = isWanted("transcript")
		? renderTranscript(note.transcript, store.getSpeakerMappings(id))
		: "";

	const brewsLength = brews.reduce((sum, { content }) => sum + sizeOf(content), 0);
	const sizes = [sizeOf(body), brewsLength, sizeOf(transcript)];
	const [bodyShare = 0, brewShare = 0, transcriptShare = 0] = allocate(
		sizes,
		SECTION_WEIGHTS,
		Math.max(0, maxChars - ENVELOPE_CHARS),
	);
	const { terms } = buildAgentSearchQuery(question);
	const fittedBody = fitAround(body, bodyShare, terms);
	const fittedTranscript = fitAround(transcript, transcriptShare, terms);
	return {
		...noteSummary(note, store.getFolders()),
		body: fittedBody.text,
		body_truncated: fittedBody.truncated,
		...fitBrews(brews, brewShare),
		transcript: fittedTranscript.text,
		transcript_truncated: fittedTranscript.truncated,
	};
}

/** The newest is always shown, at least its beginning. A short old one may still fit behind a long one that doesn't. */
function fitBrews(history: ReturnType<typeof brewHistory>, share: number) {
	const brews: ((typeof history)[number] & { truncated: boolean })[] = [];
	const omitted: string[] = [];
	let left = share;
	for (const brew of history) {
		const size = sizeOf(brew.content);
		if (size > left && left < MIN_BREW_CHARS && brews.length > 0) {
			omitted.push(brew.name);
			continue;
		}
		const cap = size <= left || left >= MIN_BREW_CHARS ? left : MIN_BREW_CHARS;
		const { text: content, truncated } = fit(brew.content, cap);
		brews.push({ ...brew, content, truncated });
		left -= sizeOf(content);
	}
	return { brews, brews_omitted: omitted };
}
