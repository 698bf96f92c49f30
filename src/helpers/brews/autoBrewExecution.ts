/*
 * Writes the automatic summary of a note and stores it with the note. A run first finds out
 * whether there is anything to do, then chooses which words to read, has the model write, asks for
 * a title if one is wanted, and stores everything in one transaction. The note may change during
 * each wait, so it is read again before the result is stored, and a run that has been overtaken
 * ends as cancelled. Progress and errors go out through tell, while the returned result says how
 * the run ended.
 */
import { setImmediate as nextTurn } from "node:timers/promises";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { i18nMain } from "#helpers/app/i18nMain.ts";
import type { ModelContext } from "#helpers/catalogue/modelContext.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { AutoBrewRunResult, AutoBrewStatus } from "#types/brews.ts";
import type { NoteFormattingPreferences } from "#types/settings.ts";
import type { ActionItem, NoteBrew, NoteItem } from "#types/store.ts";
import type { TranscriptSegment } from "#types/transcript.ts";
import { appendBrewChipMarkdown, stripBrewChipsFromContent } from "#utils/brews/brewChipMarkdown.ts";
import { buildTranscriptBlock } from "#utils/brews/input/buildTranscriptBlock.ts";
import { MAX_BREW_CHUNKS } from "#utils/brews/input/planVeskTaskChunks.ts";
import { findUnsummarised, resolveAutoBrewScope } from "#utils/brews/input/resolveAutoBrewScope.ts";
import { resolvePriorBrewsEnabled } from "#utils/brews/input/resolveBrewContext.ts";
import { makeNoteSourceHash } from "#utils/brews/noteSourceHash.ts";
import { resolveAttachedAction, shouldAutoBrew } from "#utils/brews/resolveAttachedAction.ts";
import { type BrewRefusal, type WrittenBrew, writeBrew } from "#utils/brews/run/writeBrew.ts";
import {
	getLatestTranscriptionTimestamp,
	resolveLastBrewedTranscriptionAt,
	shouldSkipRepetitiveBrew,
} from "#utils/brews/shouldSkipRepetitiveBrew.ts";
import { taskText } from "#utils/brews/taskText.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { generateTitle } from "#utils/notes/generateTitle.ts";
import { isPlaceholderNoteTitle } from "#utils/notes/isPlaceholderNoteTitle.ts";
import { ServerFailure } from "#utils/reasoning/serverFailure.ts";
import { whoReads } from "#utils/reasoning/whoReads.ts";
import { parseStoreTime } from "#utils/store/parseStoreTime.ts";
import { resolveNoteTranscriptSlices, withRecordingIds } from "#utils/transcript/noteTranscript.ts";
import {
	existingSegmentsFromNoteTranscript,
	hasTranscript,
	legacyPlainTextSegments,
	parseTranscriptSegments,
} from "#utils/transcript/storedTranscript.ts";

/** What one summary is made with. */
export interface BrewWork {
	databaseManager: Pick<
		DatabaseManager,
		| "brewContextDefaults"
		| "createBrew"
		| "getActions"
		| "getBrewsForNote"
		| "getChatContextForNote"
		| "getNote"
		| "getRecordingTimes"
		| "getTranscriptionsForNote"
		| "markSummarised"
		| "transaction"
		| "updateNote"
	>;
	modelContext: Pick<ModelContext, "getModelContextLength">;
	preferences: NoteFormattingPreferences;
	hasModel: boolean;
	/**
	 * Used for the summary and also for the title.
	 */
	ask: (text: string, systemPrompt: string) => Promise<string>;
	/**
	 * Asked again and again during a run, so it has to give the current state.
	 */
	isCancelled: () => boolean;
	tell: (status: Omit<AutoBrewStatus, "noteId">) => void;
	/** The note has its summary. */
	onStored: (note: NoteItem, actionName: string) => void;
}

interface Source {
	note: NoteItem;
	action: ActionItem;
	/** Without its chips. */
	body: string;
	/**
	 * Empty where the note has none.
	 */
	transcript: string;
	/** Of the transcript; none where it is plain text. */
	lines: TranscriptSegment[];
	/** The newest first. */
	recordings: ReturnType<DatabaseManager["getRecordingTimes"]>;
	/**
	 * Made from body and transcript as they were at the start. It is stored with the summary, and
	 * a later run compares it to see whether the words have changed.
	 */
	sourceHash: string;
}
const log = (message: string, about: object) => debugLogger.debug(message, about, "notes");

/**
 * Makes a note's summary, if it needs one. A long transcript takes some time to be read, hashed and cut: others get their
 * turn in between.
 */
export async function executeAutoBrew(noteId: number, work: BrewWork): Promise<AutoBrewRunResult> {
	const source = await findSource(noteId, work);
	// A skip counts as success and tells nobody, so notes without work cause no messages.
	if (typeof source === "string") return { success: true, skipped: true, reason: source };
	const actionName = source.action.name;
	// Looked at after the source, so that a missing model is reported just for notes that would
	// really get a summary.
	if (!work.hasModel) {
		const message = "No AI model selected. Configure one in Settings.";
		work.tell({ status: "error", actionName, message });
		return { success: false, error: "no_model" };
	}
	work.tell({ status: "processing", actionName });
	try {
		return await brew(source, work);
	} catch (error) {
		// A call that is broken off may surface as any error. If the run was cancelled, the error
		// is taken as the result of that and isn't shown.
		if (work.isCancelled()) return refuse({ ok: false, reason: "cancelled" }, actionName, work);
		const message = errorMessage(error) || "VeskTask failed";
		debugLogger.error("Auto brew failed", { noteId, error: message }, "notes");
		const httpStatus = error instanceof ServerFailure ? error.status : undefined;
		work.tell({ status: "error", actionName, message, httpStatus });
		return { success: false, error: message };
	}
}

/** Or why there is nothing to do. */
async function findSource(noteId: number, { databaseManager: store }: BrewWork): Promise<Source | string> {
	const note = store.getNote(noteId);
	// The cheap checks come first; the transcript is hashed and its lines are parsed after they
	// have passed.
	if (!note || note.deleted_at || !shouldAutoBrew(note)) return "auto_brew_disabled";
	const attached = resolveAttachedAction(store.getActions(), note.attached_action_id);
	if (!attached) return "no_action";
	const action = { ...attached, name: taskText(i18nMain, attached, "name") };
	const body = stripBrewChipsFromContent(note.content);
	const transcript = note.transcript ?? "";
	// A transcript decides alone: if it holds no words, the note counts as empty even when its
	// body has text. The body matters here where there is no transcript.
	if (transcript ? !hasTranscript(transcript) : !body) return "empty_note";
	const recordings = store.getRecordingTimes(noteId);
	await nextTurn();
	const sourceHash = makeNoteSourceHash(body, transcript);
	const times = {
		latestTranscriptionAt: getLatestTranscriptionTimestamp(recordings),
		lastBrewedTranscriptionAt: note.last_brewed_transcription_at,
	};
	const lastBrewSourceHash = note.enhanced_at_content_hash;
	// True when at least one recording has words and every line of the transcript can be traced to
	// a recording. It is asked when no recording is left unsummarised, so everything said has then
	// been read. The hash isn't compared in that case: a changed body alone brings no new summary.
	const isRead = () => {
		if (!recordings.some((recording) => recording.has_words)) return false;
		const said = existingSegmentsFromNoteTranscript(transcript);
		return withRecordingIds(said, store.getTranscriptionsForNote(noteId)).every(
			(line) => line.transcriptionId,
		);
	};
	const findReason = () =>
		isRead() // words that belong to no recording are known by the note's text alone
			? "no_new_transcription"
			: shouldSkipRepetitiveBrew({ ...times, sourceHash, lastBrewSourceHash });
	// One unsummarised recording is enough to go on, whatever the hash says.
	const reason = findUnsummarised(recordings).length > 0 ? null : findReason();
	if (reason) log("Auto brew skipped — nothing new to brew", { noteId, reason, ...times });
	if (reason) return reason;
	await nextTurn();
	const lines = parseTranscriptSegments(transcript);
	return { note, action, body, transcript, lines, recordings, sourceHash };
}

async function brew(source: Source, work: BrewWork): Promise<AutoBrewRunResult> {
	const { note, action } = source;
	const { databaseManager: store, preferences, ask } = work;
	// Null means that no words were found to read, and findScope has already marked the
	// recordings.
	const found = await findScope(source, work);
	if (!found) return { success: true, skipped: true, reason: "no_new_transcription" };
	const { scope, readIds, aboutId, words } = found;
	await nextTurn();
	const { removedChars, ...read } = buildTranscriptBlock(words, source.lines);
	if (removedChars > 0) {
		const about = { noteId: note.id, charsRemoved: removedChars };
		debugLogger.warn("Auto brew collapsed transcription repetition loops", about, "notes");
	}
	await nextTurn();
	// Reads the store anew at each call. The value before the model is asked is kept in wasUnread,
	// so that a change from unread to read during the run can be noticed.
	const isUnread = () => findUnsummarised(store.getRecordingTimes(note.id)).length > 0;
	const wasUnread = isUnread();
	// Tells whether the result is still wanted: not after a cancel, nor when the note is gone,
	// deleted or no longer to be summarised. It is asked during the writing and again around the
	// title.
	const isOver = () => {
		const now = work.isCancelled() ? null : store.getNote(note.id);
		if (!now || now.deleted_at !== null || !shouldAutoBrew(now)) return true;
		// Somebody has asked for a summary of the same words meanwhile, and has it.
		const hash = now.enhanced_at_content_hash;
		// The hash counts if it has become ours during this run. If the note had "a" at the start
		// and we read "b", finding "b" now means another run has stored it; if it had "b" from the
		// start, that says nothing. The second half catches a run that has read the recordings
		// under a different hash.
		return (
			(hash === source.sourceHash && hash !== note.enhanced_at_content_hash) || (wasUnread && !isUnread())
		);
	};
	const { model } = whoReads(preferences);
	const written = await writeBrew(model, {
		...read,
		rawContent: scope.includeNoteBody ? source.body : "",
		actionPrompt: action.prompt,
		customDictionary: preferences.customDictionary,
		priorBrews: store.getBrewsForNote(note.id),
		chatMessages: store.getChatContextForNote(note.id),
		settings: store.brewContextDefaults,
		noteMode: note.brew_context_mode,
		contextTokens: work.modelContext.getModelContextLength(model),
		callModel: ask,
		isCancelled: isOver,
		onProgress: (chunkIndex, chunkTotal) => {
			// A text read in one go shows no count of parts.
			if (chunkTotal > 1)
				work.tell({ status: "processing", actionName: action.name, chunkIndex, chunkTotal });
		},
		onPlan: (plan, isSecond) => {
			const about = plan.ok ? { chunks: plan.chunks.length, degraded: plan.degraded } : plan;
			log(isSecond ? "Auto brew retrying at a reduced context budget" : "auto-brew chunking", about);
		},
	});
	if (!written.ok) return refuse(written, action.name, work);

	const { text, context } = written;
	const wantsTitle = preferences.autoGenerateNoteTitle && isPlaceholderNoteTitle(note.title);
	// Checked before the title, to spare a call to the model for a summary that won't be stored,
	// and once more after it, because that call takes time.
	const title = wantsTitle && !isOver() ? await titleOf(text, ask) : "";
	// Read afresh so that the chip is added to what the user has typed by now. Nothing is awaited
	// between this and storing, so the note can't change in this thread in between.
	const latest = isOver() ? null : store.getNote(note.id);
	if (!latest) return refuse({ ok: false, reason: "cancelled" }, action.name, work);
	// Only the note is replaced. Hash and recordings stay those of the start, so words that came
	// in meanwhile don't pass as summarised.
	const stored = storeBrew({ ...source, note: latest }, { text, title, readIds, aboutId }, work);
	work.onStored(stored.note, action.name);
	await nextTurn(); // windows have the note when they hear that its summary is there
	const { trimmed, droppedBrewCount, ceilingTokens, attachedTokens } = context;
	if (trimmed.length > 0) {
		const about = { trimmed, droppedBrewCount, ceilingTokens, attachedTokens };
		log("Auto brew trimmed attached context", about);
	}
	work.tell({
		status: "success",
		actionName: action.name,
		brewId: stored.brew.id,
		noteTitle: stored.note.title,
		folderId: stored.note.folder_id,
		...(trimmed.length > 0 && { contextTrimmed: trimmed }),
		...(droppedBrewCount > 0 && { droppedBrewCount }),
	});
	return { success: true };
}

/** Which words are read, and of which recordings they are. */
async function findScope(
	{ note, transcript, lines, recordings }: Source,
	{ databaseManager: store }: BrewWork,
) {
	// Lines mostly say which recording they are from. Only where they don't, its words are looked for.
	const unread = findUnsummarised(recordings);
	const owners = new Set(lines.map((line) => line.transcriptionId));
	// True if each line names its recording and each unread recording has a line. With recordings
	// 7 and 8 unread and lines from 7 alone it is false, and the stored texts are loaded to look
	// for the words of 8.
	const isMarked = !owners.has(undefined) && unread.every(({ id }) => owners.has(id));
	const stored = isMarked
		? recordings.map((recording) => ({ ...recording, text: "" }))
		: store.getTranscriptionsForNote(note.id);
	await nextTurn();
	const { slices, orphanRanges } = resolveNoteTranscriptSlices(transcript, stored);
	const textOf = (id: number | null) => stored.find((recording) => recording.id === id)?.text ?? "";
	// A summary without a recording of its own was about several of them, about the whole, or
	// about words of no recording.
	const lastOfAll = store.getBrewsForNote(note.id).find((one) => one.source_transcription_id === null);
	// Without such a summary this is 0, and every line with a time counts as new.
	const readUntil = parseStoreTime(lastOfAll?.created_at ?? "").getTime() || 0;
	// Index of the first line later than that summary, or -1. It cuts the ranges that belong to no
	// recording: with 12, a range from 10 to 15 becomes 12 to 15, and one from 3 to 8 is dropped.
	// Lines without a time count as 0 and are not new by themselves.
	const firstNew = lines.findIndex(({ timestamp = 0 }) => timestamp > readUntil);

	const { brewContextIncludePriorBrews } = store.brewContextDefaults;
	const scope = resolveAutoBrewScope({
		contextEnabled: resolvePriorBrewsEnabled(note.brew_context_mode, brewContextIncludePriorBrews),
		hasTranscript: hasTranscript(transcript),
		recordings: unread,
		slices,
		heardLive: orphanRanges.flatMap(({ start, end }) =>
			firstNew >= 0 && firstNew < end ? [{ start: Math.max(start, firstNew), end }] : [],
		),
	});
	// There is nothing to read, yet the unread recordings are marked as summarised, and the run
	// ends as a skip.
	if (!scope) {
		store.markSummarised(unread.map(({ id }) => id));
		return null;
	}
	const { reason, parts } = scope;
	const ids = parts.map(({ transcriptionId }) => transcriptionId);
	if (!scope.includeNoteBody) log("Auto brew scoped its input", { scope: scope.scope, reason, ids });

	// Lines are preferred, since they keep what the transcript knows about them. A part that has
	// none in the transcript falls back to the stored text of its recording.
	const said = parts.map(({ transcriptionId, ranges }) => {
		const own = ranges.flatMap(({ start, end }) => lines.slice(start, end));
		return own.length > 0 ? own : textOf(transcriptionId);
	});
	// Plain texts are joined as text. As soon as one part has lines, the plain ones are turned
	// into segments too, so that the reader gets a single list in the order of the parts.
	const isPlain = said.every((part) => typeof part === "string");
	const spoken = isPlain
		? said.join("\n\n")
		: said.flatMap((part) => (typeof part === "string" ? legacyPlainTextSegments(part) : part));
	const whole = lines.length > 0 ? lines : transcript;
	const hasWords = ({ has_words }: Source["recordings"][0]) => has_words === 1;
	// No parts means that the whole transcript is read, so all recordings with words are marked.
	// Otherwise it is just those of the parts; words that belong to no recording have a null id
	// and nothing to mark.
	const readIds =
		parts.length > 0 ? ids.filter((id) => id !== null) : recordings.filter(hasWords).map(({ id }) => id);
	// One part of recording 7 gives 7. Two parts, none, or a single one without a recording give
	// null, and findScope later takes such a summary as one that reached beyond a single
	// recording.
	const aboutId = parts.length === 1 ? (ids[0] ?? null) : null;
	return { scope, readIds, aboutId, words: parts.length > 0 ? spoken : whole };
}

/**
 * A failure costs only the title: the empty string makes storeBrew leave the old one, and the
 * finished summary is still stored.
 */
async function titleOf(text: string, ask: BrewWork["ask"]): Promise<string> {
	try {
		return await generateTitle(text, ask);
	} catch (error) {
		debugLogger.warn("auto-brew title generation failed", { error: errorMessage(error) }, "reasoning");
		return "";
	}
}

interface Result {
	text: string;
	/**
	 * Empty if none was wanted or none could be made.
	 */
	title: string;
	/** The recordings that were summarized. */
	readIds: readonly number[];
	/** The only one of them, if the summary is about nothing else. */
	aboutId: number | null;
}
/** All or nothing. What the user has typed meanwhile stays, the title too. */
function storeBrew(
	source: Source,
	{ text, title, readIds, aboutId }: Result,
	{ databaseManager: store }: BrewWork,
) {
	// This note is the latest one, while hash and recordings are from the start of the run.
	const { note, action, sourceHash, recordings } = source;
	return store.transaction((): { note: NoteItem; brew: NoteBrew } => {
		const made = store.createBrew(note.id, action.id, action.name, text, sourceHash, aboutId);
		// The store reports failure as a result. It is thrown here so that the transaction fails
		// as a whole and executeAutoBrew tells the user.
		if (!made.success) throw new Error(made.error || "VeskTask failed");
		const { brew } = made;
		store.markSummarised(readIds);
		const chip = { brewId: brew.id, title: brew.action_name || action.name, createdAt: brew.created_at };
		// The chip goes into the current content, and the title is set if the note still has a
		// placeholder, since the user may have named it while the model was writing. The time of
		// the last summarised recording comes from the list of the start, so a later recording
		// stays newer than it.
		const updated = store.updateNote(note.id, {
			enhanced_content: brew.content,
			enhancement_prompt: action.prompt,
			enhanced_at_content_hash: sourceHash,
			last_brewed_transcription_at: resolveLastBrewedTranscriptionAt(recordings),
			content: appendBrewChipMarkdown(note.content, chip),
			...(title && isPlaceholderNoteTitle(note.title) && { title }),
		});
		if (!updated.success || !updated.note) throw new Error(updated.error || "VeskTask failed");
		return { note: updated.note, brew };
	});
}

/**
 * Ends a run without a summary. A note that doesn't fit is told as an error with a code and its
 * numbers, whereas a cancelled run is merely logged and no status goes out. The result is a
 * failure in each case, with the reason as its error.
 */
function refuse(
	refusal: Extract<WrittenBrew, { ok: false }>,
	actionName: string,
	{ tell }: BrewWork,
): AutoBrewRunResult {
	const fail = (message: string, { errorCode, errorParams }: BrewRefusal) =>
		tell({ status: "error", actionName, message, errorCode, errorParams });
	if ("errorCode" in refusal) {
		debugLogger.warn("Auto brew skipped — the note doesn't fit", refusal, "notes");
		const { required, max, model, promptTokens } = refusal.errorParams;
		// All three texts are built although one is used, so a number that doesn't belong to the
		// given code may be undefined in the others.
		const messages = {
			brew_too_large: `This note is too long to brew (${required} passes needed, limit ${max}).`,
			brew_context_too_small: `${model} has too little context left to brew this note. Choose a model with a larger context window.`,
			brew_prompt_crowds_out_note: `The "${actionName}" prompt takes about ${promptTokens} tokens of ${model}'s context, leaving too little room to read this note.`,
		};
		fail(messages[refusal.errorCode], refusal);
	} else if (refusal.reason === "reduce_depth_exceeded") {
		// This refusal brings no numbers along, so the limit stands for both.
		const errorParams = { required: MAX_BREW_CHUNKS, max: MAX_BREW_CHUNKS };
		fail("This note is too long to brew.", { errorCode: "brew_too_large", errorParams });
	} else log("Auto brew cancelled mid-run", { actionName });
	return { success: false, error: refusal.reason };
}
