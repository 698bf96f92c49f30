import { createStore } from "zustand/vanilla";
import type { AppBridge } from "#bridge/appBridge.ts";
import type { AutoBrewStatus } from "#types/brews.ts";
import type { ActionItem, NoteItem } from "#types/store.ts";
import { appendBrewChipMarkdown } from "#utils/brews/brewChipMarkdown.ts";
import { type BrewRunState, type BrewRunStates, formatRunKey } from "#utils/brews/run/brewRuns.ts";
import { type BrewOrder, writeBrew } from "#utils/brews/run/writeBrew.ts";
import { resolveLastBrewedTranscriptionAt } from "#utils/brews/shouldSkipRepetitiveBrew.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { generateTitle } from "#utils/notes/generateTitle.ts";
import { isPlaceholderNoteTitle } from "#utils/notes/isPlaceholderNoteTitle.ts";
import { ServerFailure } from "#utils/reasoning/serverFailure.ts";
import type { SummaryModel } from "./summaryModel.ts";

/** So that a full queue doesn't reach the provider as a burst. */
const GAP_MS = 400;
/** How long a summary that has just been stored is told of. */
const SUCCESS_MS = 600;

export type BrewErrorEvent = Pick<
	AutoBrewStatus,
	"noteId" | "message" | "httpStatus" | "errorCode" | "errorParams"
>;
interface BrewQueueState {
	/** Without an entry a note rests. */
	noteStates: BrewRunStates;
	/** Failures that nobody has been told of yet. */
	errorEvents: readonly BrewErrorEvent[];
	/** Rises with each summary of a note. */
	brewRefreshTokens: ReadonlyMap<number, number>;
	/** The last summary that was asked for in this window. */
	askedBrewId: number | null;
}

export interface BrewRequest
	extends Omit<
		BrewOrder,
		"actionPrompt" | "callModel" | "contextTokens" | "isCancelled" | "onProgress" | "onPlan" | "sleep"
	> {
	noteId: number;
	/** Of the one recording that is summarized; else it is the whole note. */
	transcriptionId?: number;
	action: Pick<ActionItem, "id" | "name" | "prompt">;
	contentHash: string;
	/** The recordings whose words it reads. */
	readIds: readonly number[];
}
type Run = BrewRequest & { key: string; model: SummaryModel; stop: AbortController; isStored?: boolean };

interface QueueNeeds {
	main: Pick<
		AppBridge,
		| "createBrew"
		| "getBrewsForNote"
		| "getNote"
		| "getTranscriptionsForNote"
		| "notifyBrewComplete"
		| "updateNote"
	>;
	findModel: () => SummaryModel;
	wantsTitle: () => boolean;
	/** Title and body as they are being typed. */
	changeNote: (
		noteId: number,
		change: (note: NoteItem) => { title?: string; content?: string },
	) => Promise<void>;
}

/** Summaries that were asked for, one after the other, and those that the main process makes by itself. */
export function createBrewQueue({ main, findModel, wantsTitle, changeNote }: QueueNeeds) {
	const store = createStore<BrewQueueState>(() => ({
		noteStates: new Map(),
		errorEvents: [],
		brewRefreshTokens: new Map(),
		askedBrewId: null,
	}));
	/** Those of this window. One that was cancelled is missing, even if its note has another by then. */
	const runs = new Map<string, Run>();
	const waiting: Run[] = [];
	let isWorking = false;

	const show = (key: string, state: BrewRunState | null) =>
		store.setState(({ noteStates }) => {
			const next = new Map(noteStates);
			if (state) next.set(key, state);
			else next.delete(key);
			return { noteStates: next };
		});
	const fail = (event: BrewErrorEvent) =>
		store.setState(({ errorEvents }) => ({ errorEvents: [...errorEvents, event] }));
	const announce = (noteId: number) =>
		store.setState(({ brewRefreshTokens: tokens }) => ({
			brewRefreshTokens: new Map(tokens).set(noteId, (tokens.get(noteId) ?? 0) + 1),
		}));
	const showSuccess = (key: string, actionName: string | null) => {
		const state: BrewRunState = { status: "success", actionName };
		show(key, state);
		setTimeout(() => {
			if (store.getState().noteStates.get(key) === state) show(key, null);
		}, SUCCESS_MS);
	};

	/** Answers false for one that waits or runs already. */
	function runBackgroundAction(request: BrewRequest): boolean {
		const key = formatRunKey(request.noteId, request.transcriptionId);
		if (store.getState().noteStates.has(key)) return false;
		const model = findModel();
		if (model.isMissing) {
			fail({ noteId: request.noteId, message: "No AI model selected. Configure one in Settings." });
			return false;
		}
		const run = { ...request, key, model, stop: new AbortController() };
		runs.set(key, run);
		waiting.push(run);
		takeNext();
		if (waiting.includes(run)) show(key, { status: "queued", actionName: request.action.name });
		return true;
	}
	function takeNext(): void {
		const run = isWorking ? undefined : waiting.shift();
		if (!run) return;
		isWorking = true;
		void work(run).finally(() => {
			isWorking = false;
			if (waiting.length > 0) setTimeout(takeNext, GAP_MS);
		});
	}
	async function work(run: Run): Promise<void> {
		const { key, noteId, action } = run;
		const isCancelled = () => runs.get(key) !== run;
		show(key, { status: "processing", actionName: action.name });
		try {
			const isStored = await brew(run, isCancelled);
			if (isStored) announce(noteId);
			if (isCancelled()) return;
			runs.delete(key);
			if (isStored) showSuccess(key, action.name);
			else show(key, null);
		} catch (error) {
			if (isCancelled()) return;
			runs.delete(key);
			show(key, null);
			const httpStatus = error instanceof ServerFailure ? error.status : undefined;
			fail({ noteId, message: errorMessage(error), httpStatus });
		}
	}

	async function brew(run: Run, isCancelled: () => boolean): Promise<boolean> {
		const { key, noteId, transcriptionId = null, action, contentHash, model, stop } = run;
		const ask = (text: string, systemPrompt: string) => model.ask(text, systemPrompt, stop.signal);
		const written = await writeBrew(model.id, {
			...run,
			actionPrompt: action.prompt,
			contextTokens: await model.contextTokens(),
			callModel: ask,
			isCancelled,
			onProgress: (chunkIndex, chunkTotal) => {
				if (chunkTotal > 1 && !isCancelled())
					show(key, { status: "processing", actionName: action.name, chunkIndex, chunkTotal });
			},
		});
		if (!written.ok) {
			const { errorCode, errorParams } = "errorCode" in written ? written : {};
			if (written.reason !== "cancelled" && !isCancelled()) fail({ noteId, errorCode, errorParams });
			return false;
		}
		const { text } = written;
		const note = await main.getNote(noteId);
		const recordings = await main.getTranscriptionsForNote(noteId).catch(() => []);
		if (await isMadeAlready(run, recordings.length)) return true;
		const isUnnamed = wantsTitle() && isPlaceholderNoteTitle(note?.title);
		const title = isUnnamed && !isCancelled() ? await generateTitle(text, ask).catch(() => "") : "";
		if (!note || note.deleted_at || isCancelled()) return false;

		const stored = await main.createBrew(
			noteId,
			action.id,
			action.name,
			text,
			contentHash,
			transcriptionId,
			run.readIds,
		);
		if (!stored.success) throw new Error(stored.error);
		run.isStored = true;
		store.setState({ askedBrewId: stored.brew.id });
		const { id: brewId, action_name, created_at: createdAt } = stored.brew;
		const chip = { brewId, title: action_name || action.name, createdAt };
		// At once: the window may be closing.
		await Promise.all([
			transcriptionId === null &&
				main.updateNote(noteId, {
					enhanced_content: stored.brew.content,
					enhancement_prompt: action.prompt,
					enhanced_at_content_hash: contentHash,
					last_brewed_transcription_at: resolveLastBrewedTranscriptionAt(recordings),
				}),
			changeNote(noteId, (now) => ({
				content: appendBrewChipMarkdown(now.content, chip),
				...(title && isPlaceholderNoteTitle(now.title) && { title }),
			})),
		]);
		void main.notifyBrewComplete({ noteId, actionName: action.name }).catch(() => {}); // the summary is there
		return true;
	}

	/** The one that comes by itself may have been faster with the same words. Of a note that has others it reads the latest only. */
	async function isMadeAlready(run: Run, recordings: number): Promise<boolean> {
		const { noteId, transcriptionId, rawContent, action, contentHash, priorBrews = [] } = run;
		const isOneRecording = recordings < 2 && !rawContent;
		const brews = await main.getBrewsForNote(noteId).catch(() => []);
		return brews.some(
			(brew) =>
				(transcriptionId
					? brew.source_transcription_id === transcriptionId
					: isOneRecording && brew.source_content_hash === contentHash) &&
				brew.action_id === action.id &&
				!priorBrews.some(({ id }) => id === brew.id),
		);
	}

	/** Nothing of it is stored, and the next one begins. */
	function cancelAction(noteId: number, transcriptionId?: number | null): void {
		const key = formatRunKey(noteId, transcriptionId);
		const run = runs.get(key);
		runs.delete(key);
		run?.stop.abort();
		if (run && waiting.includes(run)) waiting.splice(waiting.indexOf(run), 1);
		show(key, null);
	}

	/** While this window summarizes the same note, that is what is shown. */
	function applyAutoBrewStatus(brew: AutoBrewStatus): void {
		const { noteId, status, actionName = null, chunkIndex, chunkTotal } = brew;
		if (!noteId) return;
		const key = formatRunKey(noteId);
		if (status === "success") announce(noteId);
		if (status === "error") fail(brew);
		if (runs.has(key)) return;
		if (status === "queued") show(key, { status, actionName });
		else if (status === "processing") show(key, { status, actionName, chunkIndex, chunkTotal });
		else if (status === "success") showSuccess(key, actionName);
		else show(key, null);
	}

	function drainActionErrorEvents(): readonly BrewErrorEvent[] {
		const { errorEvents } = store.getState();
		if (errorEvents.length > 0) store.setState({ errorEvents: [] });
		return errorEvents;
	}
	const isOwn = (key: string) => runs.has(key);
	/** Summaries that were asked for here, and aren't there yet. */
	const listAsked = () =>
		[...runs.values()].flatMap(({ noteId, transcriptionId, action, isStored }) =>
			isStored ? [] : { noteId, transcriptionId, actionId: action.id },
		);
	return {
		store,
		isOwn,
		listAsked,
		runBackgroundAction,
		cancelAction,
		applyAutoBrewStatus,
		drainActionErrorEvents,
	};
}
