import {
	existsSync,
	mkdirSync,
	readdirSync,
	readFileSync,
	renameSync,
	rmdirSync,
	rmSync,
	writeFileSync,
} from "node:fs";
import { rm } from "node:fs/promises";
import { hostname } from "node:os";
import { join, sep } from "node:path";
import { secureFile } from "#helpers/app/configuration/secureFile.ts";
import type { BatchTranscriptionOptions, RecordingKind } from "#types/meetings.ts";
import type { CaptureSource } from "#types/transcript.ts";

const RECORD = "session.json";
const TRACKS: Record<CaptureSource, string> = { mic: "mic.pcm", system: "system.pcm" };
/** Made while it is transcribed. */
const CLEANED = "mic-cleaned.pcm";
const HEARD = "heard.jsonl";
/** What is heard while it runs lies in folders with this beginning. */
export const LIVE_PREFIX = "live-";

/** A stretch of one side, by the clock in milliseconds. */
export interface MissingWords {
	source: CaptureSource;
	from: number;
	to: number;
}

/** What somebody needs to know who finds the two tracks after a crash. */
export interface SessionRecord {
	kind: RecordingKind;
	noteId: number | null;
	/** From the beginning, for a note that is deleted along with its folder. */
	noteTitle?: string;
	startedAt: number;
	transcriptionOptions: BatchTranscriptionOptions;
	/** How long its pieces are: another length would have all of them heard anew. */
	chunkSeconds?: number;
	/** The recording's row, once it has one. */
	transcriptionId?: number;
	/** When it was stopped; unknown after a crash. */
	endedAt?: number;
	/** Its note has the lines that were heard while it ran. */
	isStreamed?: boolean;
	/** What wasn't heard then; unknown after a crash. */
	missing?: readonly MissingWords[];
	/** From then on, for a while, the disk had no room for what was said. */
	lostAt?: readonly { source: CaptureSource; timestamp: number }[];
}
export interface StoredSession extends SessionRecord {
	folder: string;
}

export const trackPath = ({ folder }: Pick<StoredSession, "folder">, source: CaptureSource): string =>
	join(folder, TRACKS[source]);
export const cleanedPath = ({ folder }: Pick<StoredSession, "folder">): string => join(folder, CLEANED);
/** What was recognised of it so far. */
export const heardPath = ({ folder }: Pick<StoredSession, "folder">): string => join(folder, HEARD);

/** One folder for each recording: `<root>/<note>/<time>`. It goes when its words and its sound are safe elsewhere. */
export class SessionFiles {
	/** The note files' folder may be shared with other computers and with other builds of this application. */
	private readonly owner: string;

	constructor(private readonly dataPath: string) {
		this.owner = `${hostname()}:${dataPath}`;
	}

	create(root: string, record: SessionRecord): StoredSession {
		const folderAt = (time: number) => join(root, String(record.noteId ?? "unknown"), String(time));
		let { startedAt } = record;
		while (existsSync(folderAt(startedAt))) startedAt++;
		const session = { ...record, startedAt, folder: folderAt(startedAt) };
		mkdirSync(session.folder, { recursive: true, mode: 0o700 });
		this.write(session);
		return session;
	}

	/** Half a record is none. */
	write({ folder, ...record }: StoredSession): void {
		const path = join(folder, RECORD);
		writeFileSync(`${path}.part`, JSON.stringify({ owner: this.owner, ...record }), { mode: 0o600 });
		renameSync(`${path}.part`, path);
		secureFile(path); // the sound is nobody's without it
	}

	/** Without its record it is no session any more, however far this comes. Hours of sound take the disk a while. */
	async remove({ folder }: Pick<StoredSession, "folder">): Promise<void> {
		for (const name of [RECORD, `${RECORD}.part`]) rmSync(join(folder, name), { force: true });
		const live = namesIn(folder).filter((name) => name.startsWith(LIVE_PREFIX));
		const sounds = [...Object.values(TRACKS), CLEANED, HEARD, ...live];
		await Promise.all(sounds.map((name) => rm(join(folder, name), { recursive: true, force: true })));
		if (existsSync(folder) && namesIn(folder).length === 0) rmdirSync(folder);
	}

	list(roots: Iterable<string>): StoredSession[] {
		const folders = [...new Set(roots)].flatMap(foldersIn).flatMap(foldersIn);
		return folders.flatMap((folder) => this._read(folder) ?? []);
	}

	private _read(folder: string): StoredSession | null {
		try {
			const { owner, ...record } = JSON.parse(readFileSync(join(folder, RECORD), "utf8"));
			// Our own folder stays ours when it is copied, or the computer gets another name.
			const isOurs = owner === this.owner || folder.startsWith(this.dataPath + sep);
			return isOurs && Number.isFinite(record.startedAt) ? { ...record, folder } : null;
		} catch {
			return null; // somebody else's folder
		}
	}
}

function namesIn(folder: string): string[] {
	try {
		return readdirSync(folder);
	} catch {
		return []; // nothing was recorded yet, or this is no folder
	}
}
const foldersIn = (folder: string): string[] => namesIn(folder).map((name) => join(folder, name));
