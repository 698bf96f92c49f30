import { randomUUID } from "node:crypto";
import {
	closeSync,
	type Dirent,
	existsSync,
	openSync,
	readdirSync,
	readSync,
	renameSync,
	rmdirSync,
	rmSync,
	type Stats,
	statSync,
	writeFileSync,
} from "node:fs";
import { basename, dirname, join } from "node:path";
import type { NoteItem } from "#types/store.ts";
import { errorCode } from "#utils/lib/errorMessage.ts";
import { noteFileName, titleIn, transcriptFileName } from "./noteFileText.ts";

/** The number is the note's: the user's "01-kickoff.md" has another form. */
const OWN_NAME = /^([1-9]\d*)-.*\.md$/;
const TRANSCRIPT_END = "-transcript.md";
/** A transcript of several lines begins like an exported one. */
const TRANSCRIPT_START = /^# [^\n]*\n\n\*\*Date:\*\* /;
const CREATED = /^created: (.*)$/m;
/** Holds the longest title that somebody could have typed. */
const START_BYTES = 16_384;
/** Two changes in one moment have the same time. */
const CLOCK_MS = 100;
const noteIdOf = (name: string): number | null => {
	const id = OWN_NAME.exec(name)?.[1];
	return id === undefined ? null : Number(id);
};

/** After a reset, and on another computer, the same folder has files of another note with this number. */
export type FiledNote = Pick<NoteItem, "id"> & Partial<Pick<NoteItem, "created_at">>;
type NamesByNote = Map<number, Set<string>>;
interface Listing {
	/** Somebody else has changed the folder since, when its time is another one. */
	changedMs: number;
	names: NamesByNote;
}

/**
 * The files that the mirror wrote, by note. People keep their own files in these folders too, and listing a folder of 100,000
 * files takes a sixth of a second, so it is read again only when it wasn't us who changed it.
 */
export class MirrorFiles {
	private readonly listings = new Map<string, Listing>();
	private folders: { changedMs: number; paths: readonly string[] } | undefined;

	constructor(private readonly base: string) {}

	/** In any folder. */
	of(notes: readonly FiledNote[]): string[] {
		return this._listFolders().flatMap((folder) => this._filesIn(folder, notes));
	}
	private _listFolders(): readonly string[] {
		const changed = changedMs(this.base);
		if (this.folders?.changedMs === changed) return this.folders.paths;
		const paths = foldersIn(this.base);
		const isSettled = Date.now() - changed > CLOCK_MS;
		this.folders = isSettled ? { changedMs: changed, paths } : undefined;
		return paths;
	}
	private _filesIn(folder: string, notes: readonly FiledNote[]): string[] {
		const names = this._list(folder);
		return notes.flatMap((note) =>
			[...(names.get(note.id) ?? [])]
				.map((name) => join(folder, name))
				.filter((file) => isWrittenByMirror(file, note)),
		);
	}

	/** When the oldest of the note's files in that folder was written, in milliseconds; 0 when there is none. */
	writtenAt(folder: string, note: FiledNote): number {
		const files = this._filesIn(folder, [note]);
		return files.length > 0 ? Math.min(...files.map(changedMs)) : 0;
	}

	write(file: string, text: string, note: FiledNote): void {
		// Listed before: what others changed would pass for our own change afterwards.
		this._list(dirname(file));
		const part = `${file}.${randomUUID()}.part`;
		try {
			// By chance there is another file of that very name.
			if (existsSync(file) && !isEmpty(file) && !isWrittenByMirror(file, note))
				renameSync(file, `${file}.${Date.now()}.bak`);
			writeFileSync(part, text, { flag: "wx" });
			renameSync(part, file);
		} finally {
			rmSync(part, { force: true });
		}
		this._change(file, addTo);
	}

	/** Only files that `of` has just named. */
	remove(files: readonly string[]): void {
		for (const file of files) {
			rmSync(file, { force: true });
			this._change(file, (names, id, name) => names.get(id)?.delete(name));
		}
	}

	private _change(file: string, apply: (names: NamesByNote, id: number, name: string) => void): void {
		const listing = this.listings.get(dirname(file));
		const id = noteIdOf(basename(file));
		if (!listing || id === null) return;
		apply(listing.names, id, basename(file));
		listing.changedMs = changedMs(dirname(file));
	}

	private _list(folder: string): NamesByNote {
		const changed = changedMs(folder);
		const known = this.listings.get(folder);
		if (known?.changedMs === changed) return known.names;
		const names: NamesByNote = new Map();
		for (const { name } of readable(folder)) {
			const id = noteIdOf(name);
			if (id !== null) addTo(names, id, name);
		}
		this.listings.set(folder, { changedMs: changed, names });
		return names;
	}
}

/** A link counts as what it leads to. */
function statOf(path: string): Stats | null {
	try {
		return statSync(path);
	} catch {
		return null; // gone, or it leads nowhere
	}
}
/** All that a power failure leaves of a file that was just written. */
function isEmpty(path: string): boolean {
	const stats = statOf(path);
	return stats !== null && stats.isFile() && stats.size === 0;
}
const changedMs = (path: string): number => statOf(path)?.mtimeMs ?? 0;

const addTo = (names: NamesByNote, id: number, name: string): void => {
	names.set(id, (names.get(id) ?? new Set()).add(name));
};

/** One may be a link to another disk. */
export const foldersIn = (base: string): string[] =>
	readable(base)
		.filter((entry) => entry.isDirectory() || entry.isSymbolicLink())
		.map(({ name }) => join(base, name))
		.filter((path) => statOf(path)?.isDirectory());

/** A link stays: it is the user's. */
export function removeIfEmpty(folder: string): void {
	try {
		rmdirSync(folder);
	} catch (error) {
		if (!["ENOTEMPTY", "EEXIST", "ENOTDIR"].includes(errorCode(error) ?? "")) throw error;
	}
}

/** The base may be the user's home, with folders that are closed to us. */
function readable(folder: string): Dirent[] {
	try {
		return readdirSync(folder, { withFileTypes: true });
	} catch {
		return []; // nothing of ours can be in there
	}
}

/**
 * The user's own "12-plan.md" is named like a file of note 12. Ours says whose it is in its first lines, and is named after
 * the title there: under another name it is a copy that somebody has made, perhaps to write in.
 */
export function isWrittenByMirror(file: string, note?: FiledNote): boolean {
	const name = basename(file);
	const id = noteIdOf(name);
	if (id === null) return false;
	const start = startOf(file);
	const noteFile = file.replace(TRANSCRIPT_END, ".md");
	const createdAt = CREATED.exec(TRANSCRIPT_START.test(start) ? startOf(noteFile) : start)?.[1];
	const named = { id, title: titleIn(start) };
	const names = ["", createdAt].flatMap((madeAt) => [
		noteFileName(named, madeAt),
		transcriptFileName(named, madeAt),
	]);
	if (!names.some((own) => own.normalize() === name.normalize())) return false; // some systems part accents from letters
	if (start.startsWith(`---\nid: ${id}\n`))
		return !note?.created_at || !createdAt || createdAt === note.created_at;
	if (!name.endsWith(TRANSCRIPT_END) || !TRANSCRIPT_START.test(start)) return false;
	return !note || !existsSync(noteFile) || isWrittenByMirror(noteFile, note);
}

function startOf(file: string): string {
	if (!statOf(file)?.isFile()) return ""; // a pipe would keep us waiting for a writer
	try {
		const descriptor = openSync(file, "r");
		try {
			const start = Buffer.alloc(START_BYTES);
			return start.toString("utf8", 0, readSync(descriptor, start));
		} finally {
			closeSync(descriptor);
		}
	} catch {
		return ""; // gone or closed to us
	}
}
