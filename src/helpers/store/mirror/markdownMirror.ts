import { createHash } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, renameSync, statSync } from "node:fs";
import { basename, dirname, join, resolve } from "node:path";
import type { NoteItem } from "#types/store.ts";
import { cutFileName } from "#utils/notes/fileTitle.ts";
import { type FiledNote, isWrittenByMirror, MirrorFiles, removeIfEmpty } from "./mirrorFiles.ts";
import { assertPathUnderBase } from "./noteFilesPath.ts";
import { noteFileName, noteFileText, transcriptFileName } from "./noteFileText.ts";

const MAX_NAME_BYTES = 255;

/**
 * The notes as Markdown files, one directory for each folder, for other programs to read. Nothing is read back. The base
 * may hold the user's own files, even be their home: only files that the mirror wrote are ever moved or deleted.
 */
export class MarkdownMirror {
	private base: string | null = null;
	private files = new MirrorFiles("");

	/** Nothing is written before. */
	init(base: string): void {
		this.base = resolve(base);
		this.files = new MirrorFiles(this.base);
		mkdirSync(this.base, { recursive: true, mode: 0o700 }); // who else may read in a folder of the user's own is up to them
	}
	getBasePath(): string | null {
		return this.base;
	}

	/** Comes before the note's own file, which completes the two. */
	writeTranscript(note: NoteItem, folderName: string, text: string): void {
		if (!this.base || !note.transcript?.trim()) return;
		this.files.write(this._placeOf(note, folderName).transcript, text, note);
	}
	/** Under its present name and in its present folder, and nowhere else. */
	writeNote(note: NoteItem, folderName = "Personal", parentTitle: string | null = null): void {
		if (!this.base) return;
		const place = this._placeOf(note, folderName);
		this.files.write(place.note, noteFileText(note, folderName, parentTitle), note);
		// The old files go last, so that a full disk leaves the note with one.
		const current = new Set([identityOf(place.note)]);
		if (note.transcript?.trim()) current.add(identityOf(place.transcript));
		this.files.remove(this.files.of([note]).filter((old) => !current.has(identityOf(old))));
	}
	/** Its files are there, and none is older than the note, which was changed in that second. */
	isUpToDate(note: FiledNote, folderName: string, changedAt: number): boolean {
		return this.files.writtenAt(this._folderPath(folderName), note) >= (changedAt + 1) * 1000;
	}
	deleteNote(note: FiledNote): void {
		if (this.base) this.files.remove(this.files.of([note]));
	}

	/** Also from folders that nobody writes in any more. */
	deleteFrom(bases: readonly string[], notes: readonly FiledNote[]): void {
		for (const base of bases) {
			const files = base === this.base ? this.files : new MirrorFiles(base);
			const found = files.of(notes);
			files.remove(found);
			if (base !== this.base) for (const folder of new Set(found.map(dirname))) removeIfEmpty(folder);
		}
	}

	ensureFolder(name: string): void {
		if (this.base) mkdirSync(this._folderPath(name), { recursive: true });
	}

	/** The directory moves whole when it holds nothing but note files; otherwise they leave the user's own behind. */
	renameFolder(oldName: string, newName: string): void {
		if (!this.base) return;
		const [from, to] = [this._folderPath(oldName), this._folderPath(newName)];
		if (!existsSync(from)) return;
		const files = readdirSync(from).map((name) => join(from, name));
		const isFree = !existsSync(to) || identityOf(from) === identityOf(to); // another spelling of the same directory
		if (isFree && files.every((file) => isWrittenByMirror(file))) {
			renameSync(from, to);
			return;
		}
		mkdirSync(to, { recursive: true });
		for (const file of files) {
			const target = join(to, basename(file));
			if (isWrittenByMirror(file) && !existsSync(target)) renameSync(file, target);
		}
		removeIfEmpty(from);
	}

	deleteFolder(name: string, notes: readonly FiledNote[]): void {
		if (!this.base) return;
		const folder = this._folderPath(name);
		this.files.remove(this.files.of(notes));
		if (existsSync(folder)) removeIfEmpty(folder);
	}

	getNotePath(note: FiledNote): string | null {
		if (!this.base) return null;
		// The transcript's name is the note's with an ending.
		return this.files.of([note]).toSorted((a, b) => a.length - b.length)[0] ?? null;
	}
	getFolderPath(name: string): string | null {
		const folder = this.base && this._folderPath(name);
		return folder && existsSync(folder) ? folder : null;
	}

	/**
	 * Several computers may write into one folder. Their notes have the same numbers and, untitled, the same names: whoever
	 * comes second leaves the other's file where it is.
	 */
	private _placeOf(note: NoteItem, folderName: string): { note: string; transcript: string } {
		const folder = this._folderPath(folderName);
		mkdirSync(folder, { recursive: true });
		const plain = join(folder, noteFileName(note));
		const isTaken = isWrittenByMirror(plain) && !isWrittenByMirror(plain, note);
		const madeAt = isTaken ? note.created_at : "";
		return {
			note: join(folder, noteFileName(note, madeAt)),
			transcript: join(folder, transcriptFileName(note, madeAt)),
		};
	}

	/** Always a directory right below the base, never the base itself. */
	private _folderPath(name: string): string {
		const folder = assertPathUnderBase(this.base, name === "." ? "_" : directoryName(name));
		if (dirname(folder) !== this.base) throw new Error("Path escapes note-files base directory");
		return folder;
	}
}

/** Two long names may begin alike. */
function directoryName(name: string): string {
	if (Buffer.byteLength(name) <= MAX_NAME_BYTES) return name;
	const mark = createHash("sha256").update(name).digest("hex").slice(0, 8);
	return `${cutFileName(name, MAX_NAME_BYTES - mark.length - 1)}-${mark}`;
}

/** Some systems take "Work" and "work", or two spellings of "é", for the same file. */
function identityOf(path: string): string | null {
	const stats = statSync(path, { throwIfNoEntry: false, bigint: true });
	return stats ? `${stats.dev}:${stats.ino}` : null;
}
