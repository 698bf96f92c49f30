/*
 * Keeps the running recordings in a map by token. Opening one creates its files and two tracks,
 * chunks go to a track along with the time since the opening, and closing ends both tracks and
 * measures them. A closed session stays in the map, so that its result can be asked for again,
 * until it is taken or discarded. An unknown token leads to a failure, null or no effect, not to
 * an exception.
 */
import { randomBytes } from "node:crypto";
import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { BatchSessionFiles, ClosedBatchSession, RecordingKind } from "#types/meetings.ts";
import type { Failure, Result } from "#types/result.ts";
import type { CaptureSource } from "#types/transcript.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import { BYTES_PER_SECOND } from "#utils/meetings/missingSilence.ts";
import type { KeptSettings } from "#utils/settings/keptSettings.ts";
import { SessionFiles, type SessionRecord, type StoredSession, trackPath } from "./sessionFiles.ts";
import { requireRoom, SessionTrack } from "./sessionTrack.ts";

const scope = "batch-recording";
const INVALID_TOKEN: Failure = { success: false, error: "Invalid session token" };

/** Nobody tidies up there. */
const ROOTS: Record<RecordingKind, string> = { note: "note-audio", meeting: "meeting-audio" };

interface OpenSession {
	stored: StoredSession;
	tracks: Record<CaptureSource, SessionTrack>;
	/** By a clock that stands still while the computer sleeps. */
	openedAt: number;
	/**
	 * Set when the closing begins, not when it is done.
	 */
	closed?: Promise<ClosedBatchSession>;
}
interface ManagerNeeds {
	dataPath: string;
	log?: Pick<Log, "info" | "error">;
	now?: () => number;
}

/** The recordings that run: where their two tracks lie, and what comes into them. Of notes and engines it knows nothing. */
export class BatchRecordingManager {
	readonly files: SessionFiles;
	private readonly sessions = new Map<string, OpenSession>();
	private readonly log: Pick<Log, "info" | "error">;
	private readonly now: () => number;

	constructor(private readonly needs: ManagerNeeds) {
		this.files = new SessionFiles(needs.dataPath);
		this.log = needs.log ?? debugLogger;
		this.now = needs.now ?? (() => performance.now());
	}

	get roots(): string[] {
		return Object.values(ROOTS).map((name) => join(this.needs.dataPath, name));
	}
	/** Earlier versions recorded among the note files. These may lie on a disk that answers late or never. */
	async findFormerRoots({ noteFilesEnabled, noteFilesPath }: KeptSettings): Promise<string[]> {
		// Without a folder for note files there is nothing to search.
		if (!noteFilesEnabled || !noteFilesPath) return [];
		const former = ["audio-notes", "audio-meetings"];
		// A folder that can't be read counts as empty.
		const names = await readdir(noteFilesPath).catch(() => []);
		return names.filter((name) => former.includes(name)).map((name) => join(noteFilesPath, name));
	}
	/**
	 * Holds for closed sessions too, as long as nobody has taken them.
	 */
	isOpen(folder: string): boolean {
		return [...this.sessions.values()].some(({ stored }) => stored.folder === folder);
	}

	/** Throws when the disk would take nothing of what is said now. */
	requireRoom(): void {
		// Inside the method this name means the imported function, so it doesn't call itself.
		requireRoom(this.needs.dataPath);
	}
	openSession(
		record: Omit<SessionRecord, "startedAt">,
	): BatchSessionFiles & { success: true; token: string } {
		const root = join(this.needs.dataPath, ROOTS[record.kind]);
		// Wall-clock time, for the record and the token. The offsets of chunks come from openedAt
		// instead, which a change of the system's clock doesn't move.
		const stored = this.files.create(root, { ...record, startedAt: Date.now() });
		const { startedAt } = stored;
		const [micPath, systemPath] = [trackPath(stored, "mic"), trackPath(stored, "system")];
		const tracks = { mic: new SessionTrack(micPath), system: new SessionTrack(systemPath) };
		// Four random bytes give eight hex digits, which tell apart two sessions opened in the
		// same millisecond.
		const token = `batch-${startedAt}-${randomBytes(4).toString("hex")}`;
		this.sessions.set(token, { stored, tracks, openedAt: this.now() });
		return { success: true, token, sessionDir: stored.folder, micPath, systemPath, startedAt };
	}

	/** What the next start has to know. */
	remember(token: string, about: Partial<SessionRecord>): void {
		const session = this.sessions.get(token);
		// Changes the stored object itself, so takeSession later hands out these values as well.
		if (session) this.files.write(Object.assign(session.stored, about));
	}

	writeChunk(token: string, source: CaptureSource, sound: Uint8Array): Result<object> {
		const session = this.sessions.get(token);
		if (!session) return INVALID_TOKEN;
		// Refuses from the first moment of closing, while the tracks may still be finishing.
		if (session.closed) return { success: false, error: "The recording has ended" };
		try {
			// Whatever isn't "system" goes to the microphone's track, so that an unexpected value
			// still finds one.
			const track = session.tracks[source === "system" ? "system" : "mic"];
			track.add(sound, this.now() - session.openedAt);
			return { success: true };
		} catch (error) {
			// A failed write becomes an answer with its error code, and the session stays open for
			// the next chunk.
			return { success: false, error: errorMessage(error), code: errorCode(error) };
		}
	}

	/** Whoever asks again gets the same answer. */
	async closeSession(token: string): Promise<Result<ClosedBatchSession>> {
		const session = this.sessions.get(token);
		if (!session) return INVALID_TOKEN;
		// The promise is kept, not its result, so two calls at the same moment close the tracks
		// only once.
		session.closed ??= this._close(session);
		return { success: true, ...(await session.closed) };
	}
	private async _close({ stored, tracks }: OpenSession): Promise<ClosedBatchSession> {
		// With allSettled a track that fails to close neither hides the outcome of the other nor
		// keeps the session from being closed. The loss is logged, and the result still carries
		// both byte counts.
		for (const outcome of await Promise.allSettled([tracks.mic.close(), tracks.system.close()])) {
			if (outcome.status === "fulfilled") continue;
			this.log.error("The end of a recording is lost", { error: errorMessage(outcome.reason) }, scope);
		}
		const { folder, kind, noteId, startedAt } = stored;
		const [micBytes, systemBytes] = [tracks.mic.bytes, tracks.system.bytes];
		const closed = {
			sessionDir: folder,
			micPath: trackPath(stored, "mic"),
			systemPath: trackPath(stored, "system"),
			micBytes,
			systemBytes,
			micDurationSeconds: micBytes / BYTES_PER_SECOND,
			systemDurationSeconds: systemBytes / BYTES_PER_SECOND,
			startedAt,
			kind,
			noteId,
		};
		this.log.info("Batch recording session closed", { micBytes, systemBytes }, scope);
		return closed;
	}

	/** Its files stay, for whoever takes them over. */
	takeSession(token: string): StoredSession | null {
		const stored = this.sessions.get(token)?.stored ?? null;
		this.sessions.delete(token);
		return stored;
	}
	/** Nothing of it is left. */
	async discardSession(token: string): Promise<Result<ClosedBatchSession>> {
		// The order matters: closing needs the entry in the map, and the files go only after both
		// tracks have finished with them. If the removal fails, the session is already out of the
		// map.
		const closed = await this.closeSession(token);
		const stored = this.takeSession(token);
		if (stored) await this.files.remove(stored);
		return closed;
	}
	/** At the end of the application: the next start finds them. */
	async closeAll(): Promise<void> {
		await Promise.all([...this.sessions.keys()].map((token) => this.closeSession(token)));
	}
}
