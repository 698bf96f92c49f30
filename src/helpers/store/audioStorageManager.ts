import {
	mkdirSync,
	readdirSync,
	readFileSync,
	renameSync,
	rmSync,
	statSync,
	utimesSync,
	writeFileSync,
} from "node:fs";
import { copyFile } from "node:fs/promises";
import { uptime } from "node:os";
import { extname, join } from "node:path";
import { secureFile } from "#helpers/app/configuration/secureFile.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import { clampAudioRetentionDays } from "#utils/store/clampAudioRetentionDays.ts";
import type { DatabaseManager } from "./databaseManager.ts";

const MIME_BY_EXTENSION: Record<string, string> = {
	webm: "audio/webm",
	wav: "audio/wav",
	mp3: "audio/mpeg",
	m4a: "audio/mp4",
	mp4: "audio/mp4",
	ogg: "audio/ogg",
	flac: "audio/flac",
};
const DAY_MS = 86_400_000;
/** The times of files are a little behind. */
const FILE_CLOCK_MS = 1000;
/** By the clock: it only changes when somebody sets that. */
const computerStart = () => Date.now() - uptime() * 1000;

type AudioSaved = { success: true; path: string } | { success: false };
type AudioRows = Pick<DatabaseManager, "clearAudioFlags" | "listUnheardRecordings">;
interface AudioFile {
	name: string;
	path: string;
	/** The recording's id; other text for files that somebody put there. */
	id: string;
}

const extensionOf = (name: string) => extname(name).slice(1).toLowerCase();
/** Other kinds are kept too, under the name of the usual one. */
function storedExtension(extension: string): string {
	const plain = extension.toLowerCase().replace(/[^a-z0-9]/g, "");
	return plain in MIME_BY_EXTENSION ? plain : "webm";
}

/**
 * The sound of each recording: one file, named by the time and the id of its row. The id stands last, so that 4 never
 * finds what belongs to 14; files of early releases are named by the id alone.
 */
export class AudioStorageManager {
	private readonly folder: string;
	private startedAt = Date.now();
	private computerStartedAt = computerStart();
	/** Of recordings that nobody has ended yet. They belong to no row, but all sound means them, too. */
	readonly spokenFolder: string;
	/** Conversations keep both sides apart until their words are safe; these go along. Set by whoever keeps them. */
	deleteSides: (ids: readonly number[] | "all") => void = () => {};
	/** The files that "all" means. */
	listSides: () => readonly string[] = () => [];

	constructor(
		dataPath: string,
		private readonly log: Log = debugLogger,
	) {
		this.folder = join(dataPath, "audio");
		this.spokenFolder = join(this.folder, "spoken");
		this._orNull("Failed to create audio directory", undefined, () => {
			mkdirSync(this.folder, { recursive: true });
			// Left behind by a crash while they were written.
			for (const name of readdirSync(this.folder))
				if (name.endsWith(".part")) rmSync(join(this.folder, name));
		});
	}

	saveAudio(id: number, bytes: Uint8Array, timestamp?: string | null, extension = "webm"): AudioSaved {
		return this._save("Failed to save audio", id, timestamp, extension, (path) =>
			writeWhole(path, (part) => writeFileSync(part, bytes)),
		);
	}

	/** A copy of somebody's file, which may be large. */
	saveAudioFromFile(id: number, sourcePath: string, timestamp?: string | null): Promise<AudioSaved> {
		return this.writeAudio(id, timestamp, storedExtension(extensionOf(sourcePath)), (path) =>
			copyFile(sourcePath, path),
		);
	}

	/** The file itself, from a folder of ours: nothing is copied, so that a full disk doesn't matter. */
	adoptAudio(id: number, sourcePath: string, timestamp?: string | null): AudioSaved {
		return this._save("Failed to adopt audio", id, timestamp, extensionOf(sourcePath), (path) => {
			const now = new Date();
			utimesSync(sourcePath, now, now); // its days count from now on: nobody could see it before
			renameSync(sourcePath, path);
		});
	}

	/** For sound that is too long for the memory: `write` fills the file. */
	async writeAudio(
		id: number,
		timestamp: string | null | undefined,
		extension: string,
		write: (path: string) => Promise<void>,
	): Promise<AudioSaved> {
		const part = join(this.folder, `${id}.${extension}.part`);
		try {
			await write(part);
		} catch (error) {
			this.log.error("Failed to write audio", { id, error: errorMessage(error) }, "audio-storage");
			rmSync(part, { force: true });
			return { success: false };
		}
		return this._save("Failed to save audio", id, timestamp, extension, (path) => renameSync(part, path));
	}

	getAudioPath(id: number): string | null {
		return this._newestOf(id)?.path ?? null;
	}
	getAudioMime(id: number): string | null {
		const file = this._newestOf(id);
		return file ? (MIME_BY_EXTENSION[extensionOf(file.name)] ?? null) : null;
	}
	getAudioBuffer(id: number): Uint8Array | null {
		const path = this.getAudioPath(id);
		return path ? this._orNull("Failed to read audio", { id }, () => readFileSync(path)) : null;
	}

	/** Success also when there was nothing to delete. */
	deleteAudio(id: number): { success: boolean } {
		return { success: this.deleteAudioOf([id]) };
	}
	/** False when a file is still there. */
	deleteAudioOf(ids: readonly number[]): boolean {
		this.deleteSides(ids);
		const wanted = new Set(ids.map(String));
		const files = this._list().filter((file) => wanted.has(file.id));
		return this._remove(files, "Failed to delete audio").length === files.length;
	}

	/** What resisted is still there and isn't counted. */
	deleteAllAudio(): { deleted: number } {
		const deleted = this._remove(this._list(), "Failed to delete audio file").length;
		this.deleteSides("all");
		this._orNull("Failed to delete unfinished recordings", undefined, () =>
			rmSync(this.spokenFolder, { recursive: true, force: true }),
		);
		this.log.info("All audio deleted", { deleted }, "audio-storage");
		return { deleted };
	}

	/** For whoever promised the user that nothing is left. */
	assertEmpty(): void {
		const left = readdirSync(this.folder);
		if (left.length > 0) throw new Error(`Still there in ${this.folder}: ${left.join(", ")}`);
	}

	/** The recordings that have sound. */
	storedIds(): number[] {
		return this._list().flatMap(({ id }) => (/^\d+$/.test(id) ? Number(id) : []));
	}

	getStorageUsage(): { fileCount: number; totalBytes: number } {
		const files = [...this._list().map(({ path }) => path), ...this.listSides()];
		const sizes = files.map((path) => statSync(path, { throwIfNoEntry: false })?.size ?? 0);
		return { fileCount: files.length, totalBytes: sizes.reduce((sum, size) => sum + size, 0) };
	}

	/**
	 * No recording outlives the retention, whatever a caller asks for, unless nobody has recognised it yet. Its row stays and
	 * says that the sound is gone.
	 */
	cleanupExpiredAudio(days: unknown, databaseManager?: AudioRows): { deleted: number; kept: number } {
		this._correctTimes();
		const expired = this._findExpired(days, databaseManager);
		const files = this._list();
		const removed = this._remove(expired, "Failed to process audio file during cleanup");
		const gone = new Set(removed.map(({ name }) => name));
		const left = new Set(files.filter(({ name }) => !gone.has(name)).map(({ id }) => id));
		const silent = removed.map(({ id }) => id).filter((id) => !left.has(id));
		if (silent.length > 0) {
			this.deleteSides(silent.map(Number));
			this._orNull("Audio cleanup failed", undefined, () => databaseManager?.clearAudioFlags(silent));
		}
		const result = { deleted: removed.length, kept: files.length - expired.length };
		this.log.info("Audio cleanup complete", result, "audio-storage");
		return result;
	}
	/** What a clean-up would delete now. */
	countExpired(days: unknown, databaseManager: AudioRows): number {
		this._correctTimes();
		return this._findExpired(days, databaseManager).length;
	}
	private _findExpired(days: unknown, databaseManager?: AudioRows): AudioFile[] {
		const cutoff = Date.now() - clampAudioRetentionDays(days) * DAY_MS;
		const unheard = new Set(databaseManager?.listUnheardRecordings().map(String));
		return this._list().filter(({ id, path }) => {
			const stats = statSync(path, { throwIfNoEntry: false });
			return stats !== undefined && stats.mtimeMs < cutoff && !unheard.has(id);
		});
	}

	/** A computer without a clock of its own may learn the date late: what was recorded until then is younger than it seems. */
	private _correctTimes(): void {
		const lateMs = computerStart() - this.computerStartedAt;
		if (lateMs < DAY_MS) return;
		const setAt = Date.now() - lateMs;
		for (const { path } of this._list()) {
			const { mtimeMs } = statSync(path);
			const time = new Date(mtimeMs + lateMs);
			const isOurs = mtimeMs > this.startedAt - FILE_CLOCK_MS && mtimeMs < setAt + FILE_CLOCK_MS;
			if (isOurs) utimesSync(path, time, time);
		}
		this.startedAt += lateMs;
		this.computerStartedAt += lateMs;
	}

	private _save(
		failure: string,
		id: number,
		timestamp: string | null | undefined,
		extension: string,
		write: (path: string) => void,
	): AudioSaved {
		const name = fileName(Number(id), timestamp, storedExtension(extension));
		const path = join(this.folder, name);
		const isSaved = this._orNull(failure, { id }, () => {
			write(path);
			secureFile(path);
			return true;
		});
		if (!isSaved) return { success: false };
		const older = this._list().filter((file) => file.id === String(id) && file.name !== name);
		this._remove(older, "Failed to delete audio");
		this.log.debug("Audio saved", { id, name }, "audio-storage");
		return { success: true, path };
	}

	private _newestOf(id: number): AudioFile | undefined {
		const changed = ({ path }: AudioFile) => statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0;
		const files = this._list().filter((file) => file.id === String(id));
		return files.length > 1 ? files.toSorted((a, b) => changed(b) - changed(a))[0] : files[0];
	}

	private _list(): AudioFile[] {
		const names = this._orNull("Failed to list audio", undefined, () => readdirSync(this.folder)) ?? [];
		return names
			.filter((name) => extensionOf(name) in MIME_BY_EXTENSION)
			.map((name) => {
				const id = name.slice(0, name.lastIndexOf(".")).replace(/^.*-/, "");
				return { name, path: join(this.folder, name), id };
			});
	}

	/** Answers the files that are gone. */
	private _remove(files: readonly AudioFile[], failure: string): AudioFile[] {
		return files.filter((file) =>
			this._orNull(failure, { file: file.name }, () => {
				rmSync(file.path, { force: true });
				return true;
			}),
		);
	}

	private _orNull<T>(failure: string, about: object | undefined, run: () => T): T | null {
		try {
			return run();
		} catch (error) {
			this.log.error(failure, { ...about, error: errorMessage(error) }, "audio-storage");
			return null;
		}
	}
}

/** A full disk leaves the recording as it was. */
function writeWhole(path: string, write: (part: string) => void): void {
	const part = `${path}.part`;
	try {
		write(part);
		renameSync(part, path);
	} finally {
		rmSync(part, { force: true });
	}
}

/** The digits of the row's own time, which is UTC: the same name in every time zone. */
function fileName(id: number, timestamp: string | null | undefined, extension: string): string {
	const digits = /^(\d{4}-\d\d-\d\d)[ T](\d\d):(\d\d):(\d\d)/.exec(timestamp ?? "")?.slice(1) ?? [];
	return `${["Corvalen", ...digits, id].join("-")}.${extension}`;
}
