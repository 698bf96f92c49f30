/*
 * Takes up recordings that an earlier run left behind, and answers for their sound from then on.
 * Building KeptSessions hooks it into the audio store and the retranscription, so that deleting,
 * listing and hearing again go through the stored sessions. recover() walks the current roots,
 * then the former ones, and each session is removed, left to its jobs, or registered and queued.
 * Sessions are listed anew for each call; only the former roots are remembered, so what lies there
 * is out of reach until recover() has found them.
 */
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { AudioStorageManager } from "#helpers/store/audioStorageManager.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { Retranscription } from "#helpers/transcript/retranscription.ts";
import type { TranscriptionJobQueue } from "#helpers/transcript/transcriptionJobQueue.ts";
import { attempt } from "#utils/lib/attempt.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import { clampAudioRetentionDays } from "#utils/store/clampAudioRetentionDays.ts";
import { captureChoice } from "#utils/transcript/captureChoice.ts";
import type { BatchRecordingManager } from "./batchRecordingManager.ts";
import type { RunningRecordings } from "./runningRecordings.ts";
import type { StoredSession } from "./sessionFiles.ts";
import { type RecordingTranscription, tracksOf } from "./transcribeRecording.ts";

const DAY_MS = 86_400_000;

interface KeptNeeds {
	batchRecordings: Pick<BatchRecordingManager, "files" | "roots" | "findFormerRoots" | "isOpen">;
	recordingTranscription: Pick<RecordingTranscription, "register" | "isBusy" | "clear" | "again">;
	audioStorageManager: Pick<AudioStorageManager, "deleteSides" | "listSides">;
	databaseManager: Pick<
		DatabaseManager,
		"audioRetentionDays" | "getKeptSettings" | "getTranscriptionById" | "listTranscriptionJobs" | "getNote"
	>;
	googleCalendarManager: { isRecordedByItself(eventId: string): boolean };
	retranscription: Pick<Retranscription, "findSides"> & { queue: Pick<TranscriptionJobQueue, "enqueue"> };
	runningRecordings: Pick<RunningRecordings, "interrupt">;
	log?: Pick<Log, "info" | "error">;
}

/** Recordings that have ended, but whose two sides are still the only way to all of their words. */
export class KeptSessions {
	/** Known once they have been found. */
	private formerRoots: string[] = [];

	constructor(private readonly needs: KeptNeeds) {
		const { audioStorageManager, retranscription, recordingTranscription } = needs;
		// These hooks are assigned, not called: whoever asks the two managers for sides ends up in
		// this class.
		audioStorageManager.deleteSides = (which) => this._delete(which);
		const listIdle = () => this._list().filter((session) => !recordingTranscription.isBusy(session));
		audioStorageManager.listSides = () =>
			listIdle()
				.flatMap(tracksOf)
				.map(({ path }) => path);
		// Binds the session found now to the job that comes later; without a session the answer is
		// null.
		retranscription.findSides = (transcriptionId) => {
			const session = this.find(transcriptionId);
			return session && ((...job) => recordingTranscription.again(session, ...job));
		};
	}

	find(transcriptionId: number | null): StoredSession | null {
		// Strict comparison keeps null apart from undefined, which a session holds before it is
		// registered.
		return this._list().find((session) => session.transcriptionId === transcriptionId) ?? null;
	}

	/** Along with the sound of their recordings. */
	private _delete(which: readonly number[] | "all"): void {
		const { batchRecordings, recordingTranscription, log = debugLogger } = this.needs;
		for (const session of this._list()) {
			const { transcriptionId: id } = session;
			// Only "all" spares the folder of a busy session and clears it through its
			// transcription; given ids are removed without asking whether they are busy.
			if (which === "all" && recordingTranscription.isBusy(session)) recordingTranscription.clear(session);
			else if (which === "all" || which.includes(id ?? 0))
				inBackground(log, "Deleting a conversation's sides", batchRecordings.files.remove(session));
		}
	}

	/** What the last run left in the middle gets a row and a job. Comes after the queue has taken up its own. */
	async recover(): Promise<void> {
		// The former roots are still empty in a first run of this, so the second pass doesn't meet
		// the same sessions again.
		await this._takeUpAll(this._list());
		const { batchRecordings, databaseManager } = this.needs;
		this.formerRoots = await batchRecordings.findFormerRoots(databaseManager.getKeptSettings());
		await this._takeUpAll(this._listIn(this.formerRoots));
	}
	private async _takeUpAll(sessions: readonly StoredSession[]): Promise<void> {
		const { log = debugLogger } = this.needs;
		for (const session of sessions) {
			const { folder } = session;
			// One after the other, each in an attempt of its own, with the folder to tell which
			// one failed.
			await attempt(log, { failure: "Failed to recover a recording", about: { folder } }, () =>
				this._takeUp(session),
			);
		}
	}
	private async _takeUp(session: StoredSession): Promise<void> {
		const { databaseManager: store, batchRecordings, recordingTranscription, retranscription } = this.needs;
		const { transcriptionId: known, startedAt, endedAt, noteId } = session;
		const row = known === undefined ? null : store.getTranscriptionById(known);
		const jobs = known === undefined ? [] : store.listTranscriptionJobs({ transcriptionId: known });
		const isExpired = startedAt < Date.now() - clampAudioRetentionDays(store.audioRetentionDays) * DAY_MS;
		// Jobs decide before text does: with one unfinished job it is unheard even if the row has
		// text, and with all finished it counts as heard even if the row has none.
		const isUnheard = jobs.length > 0 ? jobs.some((job) => job.finished_at === null) : !row?.text;
		// Age alone removes nothing. With 30 days kept, a session begun 31 days ago goes if its
		// row has text and no job is open, but stays while it is unheard. Without an id it can't
		// be over, however old.
		const isOver = known !== undefined && (!row || row.deleted_at !== null || (isExpired && !isUnheard));
		if (isOver || tracksOf(session).length === 0) return batchRecordings.files.remove(session);
		// Its jobs exist already; another would transcribe the same sound twice.
		if (jobs.length > 0) return;
		await recordingTranscription.register(session);
		// Read from the session again, because registering may have given it the id that `known`
		// lacks.
		const { transcriptionId = null, transcriptionOptions } = session;
		if (transcriptionId === null) return; // the store can't take it now
		// An id or an end from before means that it didn't break off while recording, so nobody is
		// told of an interruption.
		const wasStopped = known !== undefined || endedAt !== undefined;
		if (!wasStopped && !this._goesOn(noteId)) this.needs.runningRecordings.interrupt(noteId);
		retranscription.queue.enqueue({
			transcriptionId,
			noteId,
			kind: "initial",
			choice: captureChoice(transcriptionOptions),
		});
	}

	/** Its meeting is recorded again in a moment: nobody has to press anything. */
	private _goesOn(noteId: number | null): boolean {
		const { databaseManager: store, googleCalendarManager } = this.needs;
		const eventId = noteId === null ? null : store.getNote(noteId)?.calendar_event_id;
		return Boolean(eventId && googleCalendarManager.isRecordedByItself(eventId));
	}

	private _list(): StoredSession[] {
		return this._listIn([...this.needs.batchRecordings.roots, ...this.formerRoots]);
	}
	private _listIn(roots: readonly string[]): StoredSession[] {
		const { batchRecordings } = this.needs;
		// An open folder is still being recorded into, so neither recovery nor deletion may touch
		// it.
		return batchRecordings.files.list(roots).filter(({ folder }) => !batchRecordings.isOpen(folder));
	}
}
