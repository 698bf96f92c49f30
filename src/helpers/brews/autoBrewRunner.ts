import { setTimeout as wait } from "node:timers/promises";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { NoteChanges } from "#helpers/notes/noteChanges.ts";
import { type InferenceNeeds, processNoteFormatting } from "#helpers/reasoning/noteFormattingInference.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { Broadcasting } from "#helpers/windows/broadcast.ts";
import type { AppNotifier } from "#helpers/windows/notices/appNotifier.ts";
import { sendEvent } from "#helpers/windows/sendEvent.ts";
import type { WindowManager } from "#helpers/windows/windowManager.ts";
import type { AutoBrewRunResult, AutoBrewStatus } from "#types/brews.ts";
import type { NoteFormattingPreferences } from "#types/settings.ts";
import type { NoteItem } from "#types/store.ts";
import { findUnsummarised } from "#utils/brews/input/resolveAutoBrewScope.ts";
import { shouldAutoBrew } from "#utils/brews/resolveAttachedAction.ts";
import { attempt } from "#utils/lib/attempt.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { canRead, isSameReader, type TextReader, whoReads } from "#utils/reasoning/whoReads.ts";
import { type BrewWork, executeAutoBrew } from "./autoBrewExecution.ts";

/** Time to delete the note. No longer: each dictation gets a summary of its own, and the next one is soon there. */
const DICTATION_DELAY_MS = 5000;
/** So that a full queue doesn't reach the provider as a burst. */
const GAP_MS = 1500;
/** Notes whose summary the last run didn't come to. Of conversations that were heard live no recording tells. */
const LEFT = "left_summaries";

/** Also a server of one's own. */
const isService = (reader: TextReader): boolean => canRead(reader) && reader.provider !== "local";

interface RunnerNeeds extends InferenceNeeds, Pick<BrewWork, "modelContext"> {
	databaseManager: BrewWork["databaseManager"] &
		Pick<DatabaseManager, "findNotesToSummarise" | "getAppMeta" | "markAllSummarised" | "setAppMeta">;
	broadcastToWindows: Broadcasting["broadcastToWindows"];
	noteChanges: Pick<NoteChanges, "changed">;
	appNotifier: Pick<AppNotifier, "notifyBrewComplete">;
	windowManager: Pick<WindowManager, "controlPanelWindow" | "mainWindow">;
	gapMs?: number;
}

/**
 * Summaries that come by themselves, one after the other, whether or not a window is open. Each reads its note when its
 * turn comes, so a note waits at most once.
 */
export class AutoBrewRunner {
	/** Null until a window has told any. */
	private preferences: NoteFormattingPreferences | null = null;
	private readonly timers = new Map<number, NodeJS.Timeout>();
	private readonly queue: number[] = [];
	/** `readIds`: the recordings that it reads. */
	private current: { noteId: number; stop: AbortController; readIds: number[] } | null = null;
	private isPausing = false;
	/** Changed while their summary was being written: they get another one. */
	private readonly changed = new Set<number>();
	/** Windows take them for busy. */
	private readonly announced = new Set<number>();

	constructor(private readonly needs: RunnerNeeds) {}

	/**
	 * Holds no keys; these stay in the configuration. Whoever was left writes no summary to its end: it begins anew, unless a
	 * service follows this computer or nobody. What was said until then wasn't meant for it, so it is only read on demand.
	 */
	setPrefs(preferences: NoteFormattingPreferences): void {
		const [former, reader] = [this.preferences && whoReads(this.preferences), whoReads(preferences)];
		this.preferences = { ...preferences };
		if (former && !isService(former) && isService(reader)) return this._forgetMissing();
		if (canRead(reader) && !(former && canRead(former))) this.makeUp();
		if (former && !isSameReader(former, reader) && this.current) this.beginAnew(this.current.noteId);
	}
	private _forgetMissing(): void {
		this.stop();
		this.needs.databaseManager.setAppMeta(LEFT, "[]");
		this.needs.databaseManager.markAllSummarised();
	}
	/** The summary that is just being written, of words that it shall no longer have or from whoever was left. */
	beginAnew(noteId: number): void {
		if (this.current?.noteId !== noteId) return;
		this.changed.add(noteId);
		this.current.stop.abort();
	}

	scheduleFromNote(note: NoteItem, delayMs?: number): void {
		if (shouldAutoBrew(note)) this.schedule(note.id, delayMs);
	}
	/** The last call counts: a burst of changes ends in one summary. */
	schedule(noteId: number, delayMs = DICTATION_DELAY_MS): void {
		this._unschedule(noteId);
		const run = () => {
			this.timers.delete(noteId);
			inBackground(debugLogger, "Auto brew run", this._run(noteId));
		};
		this.timers.set(noteId, setTimeout(run, delayMs));
	}
	/** Without waiting for further changes. Answers once the summary is there, or waits for its turn. */
	async request(noteId: number): Promise<AutoBrewRunResult> {
		const id = Number(noteId);
		return Number.isFinite(id) ? this._run(id) : { success: false, error: "Invalid noteId" };
	}

	/** The last run was ended before their summary, or nobody could write it yet. */
	makeUp(delayMs?: number): void {
		const { databaseManager: store } = this.needs;
		const noteIds = new Set([...this._findLeft(), ...store.findNotesToSummarise()]);
		store.setAppMeta(LEFT, "[]");
		for (const noteId of noteIds) this.schedule(noteId, delayMs);
	}
	private _findLeft(): number[] {
		return JSON.parse(this.needs.databaseManager.getAppMeta(LEFT) ?? "[]") as number[];
	}

	/**
	 * The one that runs or waits. Its question to the model is called off, so that others get their turn. Nor is it made up
	 * for: no later summary begins with these words. What was said since it began gets its own.
	 */
	cancelBrew(noteId: number): void {
		if (this.current?.noteId === noteId) {
			this.current.stop.abort();
			this.wordsRead(noteId, this.current.readIds);
		} else if (this.queue.includes(noteId)) {
			const unread = this._findUnread(noteId);
			this.wordsRead(
				noteId,
				unread.map(({ id }) => id),
			);
		}
	}
	/** Of these recordings: a summary that would only come for them doesn't. */
	wordsRead(noteId: number, recordingIds: readonly number[]): void {
		this.needs.databaseManager.markSummarised(recordingIds);
		if (this._findUnread(noteId).length > 0) return;
		this.changed.delete(noteId);
		this._unschedule(noteId);
		if (!this.queue.includes(noteId)) return;
		this.queue.splice(this.queue.indexOf(noteId), 1);
		this._tell({ noteId, status: "idle" });
	}
	/** At the end of the application. */
	stop(): void {
		attempt(debugLogger, "Failed to note which summaries are missing", () => {
			const waiting = [...this.timers.keys(), ...this.queue, ...(this.current ? [this.current.noteId] : [])];
			this.needs.databaseManager.setAppMeta(LEFT, JSON.stringify([...this._findLeft(), ...waiting]));
		});
		for (const timer of this.timers.values()) clearTimeout(timer);
		this.timers.clear();
		for (const noteId of this.queue.splice(0)) this._tell({ noteId, status: "idle" });
		this.changed.clear();
		this.current?.stop.abort();
	}

	private _unschedule(noteId: number): void {
		clearTimeout(this.timers.get(noteId));
		this.timers.delete(noteId);
	}
	private _findUnread(noteId: number) {
		return findUnsummarised(this.needs.databaseManager.getRecordingTimes(noteId));
	}
	private async _run(noteId: number): Promise<AutoBrewRunResult> {
		const skipped = (reason: string) => ({ success: true, skipped: true, reason });
		if (this.current?.noteId === noteId) {
			this.changed.add(noteId);
			return skipped("already_processing");
		}
		if (this.queue.includes(noteId)) return skipped("already_queued");
		if (this.current === null && !this.isPausing) return this._execute(noteId);
		this.queue.push(noteId);
		this._tell({ noteId, status: "queued" });
		debugLogger.info("Auto brew queued", { noteId, length: this.queue.length }, "notes");
		return { success: true, queued: true };
	}

	private async _execute(noteId: number): Promise<AutoBrewRunResult> {
		const stop = new AbortController();
		const current = { noteId, stop, readIds: [] as number[] };
		this.current = current;
		this._unschedule(noteId); // the words that it would come for are read now
		try {
			current.readIds = this._findUnread(noteId).map(({ id }) => id);
			return await executeAutoBrew(noteId, this._workOn(noteId, stop.signal));
		} finally {
			this.current = null;
			if (this.announced.has(noteId)) this._tell({ noteId, status: "idle" });
			if (this.changed.delete(noteId) && !this.queue.includes(noteId)) this.queue.push(noteId);
			inBackground(debugLogger, "Auto brew run", this._takeNext());
		}
	}
	private async _takeNext(): Promise<void> {
		if (this.queue.length === 0) return;
		this.isPausing = true;
		await wait(this.needs.gapMs ?? GAP_MS);
		this.isPausing = false;
		const next = this.queue.shift();
		if (next !== undefined) await this._execute(next);
	}

	private _workOn(noteId: number, signal: AbortSignal): BrewWork {
		const { databaseManager, modelContext, noteChanges, appNotifier } = this.needs;
		const preferences = this.preferences ?? {};
		return {
			databaseManager,
			modelContext,
			preferences,
			hasModel: canRead(whoReads(preferences)),
			ask: (text, systemPrompt) => processNoteFormatting(text, systemPrompt, preferences, this.needs, signal),
			isCancelled: () => signal.aborted,
			tell: (status) => this._tell({ noteId, ...status }),
			onStored: (note, actionName) => {
				noteChanges.changed(note);
				const { title: noteTitle, folder_id: folderId } = note;
				const notice = { noteId, actionName, noteTitle, folderId };
				inBackground(debugLogger, "The notice of a summary", () => appNotifier.notifyBrewComplete(notice));
			},
		};
	}
	private _tell(status: AutoBrewStatus): void {
		const { noteId } = status;
		if (status.status === "queued" || status.status === "processing") this.announced.add(noteId);
		else this.announced.delete(noteId);
		const { broadcastToWindows: tellAll, windowManager } = this.needs;
		if (status.status !== "error") return tellAll("auto-brew-status", status);
		tellAll("auto-brew-status", { noteId, status: "idle" });
		// What went wrong is read in one window: the control panel if somebody looks at it, else the overlay.
		const { controlPanelWindow: panel, mainWindow: overlay } = windowManager;
		sendEvent((panel?.isFocused ? panel : (overlay ?? panel))?.page, "auto-brew-status", status);
	}
}
