import { existsSync, readdirSync, rmSync } from "node:fs";
import { join, resolve } from "node:path";
import { setImmediate as nextTurn } from "node:timers/promises";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import { speakerLabels } from "#helpers/store/speakerLabels.ts";
import type { Failure } from "#types/result.ts";
import type { NoteItem } from "#types/store.ts";
import { wholeNoteText } from "#utils/brews/wholeNoteText.ts";
import { attempt } from "#utils/lib/attempt.ts";
import type { Log } from "#utils/lib/log.ts";
import { MarkdownMirror } from "./markdownMirror.ts";
import { type FiledNote, foldersIn, isWrittenByMirror, removeIfEmpty } from "./mirrorFiles.ts";
import { assertValidNoteFilesPath } from "./noteFilesPath.ts";

/** So many notes are written before others get their turn. */
const BATCH = 50;
/** Set once each note's file is as this version writes it: earlier ones left out the text of notes with a summary. */
const ARE_WHOLE = "note_files_whole_v1";

interface NoteFilesNeeds {
	databaseManager: Pick<
		DatabaseManager,
		| "getAppMeta"
		| "setAppMeta"
		| "getShownBrews"
		| "getFolderName"
		| "getKeptSettings"
		| "getNote"
		| "getNotesAfter"
		| "getNoteTimes"
		| "getSpeakerMappings"
		| "getRecordingTimes"
	>;
	dataPath: string;
	/** False when nobody has heard it. */
	tellFailure?: (path: string) => boolean;
	log?: Log;
}

/**
 * Keeps the Markdown files in step with the store while the user wants them. A failed file never fails the note: each
 * change is logged and answers whether it worked.
 */
export class NoteFiles {
	/** Off until `followSetting`. */
	isEnabled = false;
	readonly defaultPath: string;
	private readonly mirror = new MarkdownMirror();
	private readonly store: NoteFilesNeeds["databaseManager"];
	private readonly log: Log;
	private readonly tellFailure: (path: string) => boolean;
	private isFailureKnown = false;

	constructor({ databaseManager, dataPath, tellFailure, log = debugLogger }: NoteFilesNeeds) {
		this.store = databaseManager;
		this.defaultPath = join(dataPath, "notes");
		this.tellFailure = tellFailure ?? (() => false);
		this.log = log;
	}

	/** At the start, and when a window has told the setting: does what it says, if that isn't done yet. */
	async followSetting(): Promise<void> {
		const { noteFilesEnabled: isWanted, noteFilesPath } = this.store.getKeptSettings();
		const base = resolve(noteFilesPath || this.defaultPath);
		if (isWanted === this.isEnabled && (!isWanted || base === this.mirror.getBasePath())) return;
		try {
			await this.setEnabled(isWanted, base, { skipRebuild: true });
		} catch (error) {
			this.isFailureKnown ||= this.tellFailure(base); // the settings may have come from another home folder
			throw error;
		}
		if (isWanted) await this.catchUp();
	}

	async setEnabled(isEnabled: boolean, customPath?: string, { skipRebuild = false } = {}): Promise<void> {
		this.isEnabled = isEnabled;
		if (!isEnabled) return;
		this.mirror.init(this.checkPath(customPath || this.defaultPath));
		if (!skipRebuild) await this.rebuild();
	}

	/** Where a folder takes no files the former one stays in use, as the settings go on saying. */
	async setPath(path: string): Promise<void> {
		this.assertEnabled();
		const former = this.mirror.getBasePath() ?? this.defaultPath;
		const wanted = this.checkPath(path);
		try {
			this.mirror.init(wanted);
			await this.rebuild();
		} catch (error) {
			this.mirror.init(former);
			throw error;
		}
	}

	/** Writes every note; deletes nothing. Rejects when one could not be written, after trying them all. */
	async rebuild(): Promise<void> {
		this.assertEnabled();
		let count = 0;
		let failure: Failure | void = undefined;
		let last: NoteItem | undefined;
		do {
			const notes = this.store.getNotesAfter(last?.id ?? 0, BATCH);
			for (const note of notes) failure = this.copy(note) ?? failure;
			count += notes.length;
			last = notes.at(-1);
			await nextTurn();
		} while (last && this.isEnabled);
		if (failure) throw new Error(failure.error);
		this.isFailureKnown = false;
		this.log.info("Markdown mirror rebuild complete", { count }, "note-files");
	}

	/** Notes whose files are missing or older: they changed while nobody wrote files, or these could not be written. */
	private async catchUp(): Promise<void> {
		let count = 0;
		let isAnyMissing = false;
		const areWhole = this.store.getAppMeta(ARE_WHOLE) !== null;
		for (const [index, { id, folder_id, changedAt }] of this.store.getNoteTimes().entries()) {
			if (index % BATCH === 0) await nextTurn();
			if (!this.isEnabled) return;
			const folder = this.store.getFolderName(folder_id);
			if (areWhole && this.mirror.isUpToDate({ id }, folder, changedAt)) continue;
			const note = this.store.getNote(id);
			if (!note || note.deleted_at) continue; // deleted meanwhile
			if (areWhole && this.mirror.isUpToDate(note, folder, changedAt)) continue; // the older file is another note's
			isAnyMissing = !this.isWritten(note) || isAnyMissing;
			count++;
		}
		if (!areWhole && !isAnyMissing) this.store.setAppMeta(ARE_WHOLE, 1);
		this.log.info("Markdown mirror caught up", { count }, "note-files");
	}

	/** Nobody waits for an answer: a failure is told. */
	write(note: NoteItem): void {
		this.isWritten(note);
	}
	private isWritten(note: NoteItem): boolean {
		const hasFailed = this.copy(note) !== undefined;
		this.isFailureKnown =
			hasFailed && (this.isFailureKnown || this.tellFailure(this.mirror.getBasePath() ?? ""));
		return !hasFailed;
	}
	private copy(note: NoteItem): Failure | void {
		const { id, folder_id, parent_note_id, transcript } = note;
		return this.change("Failed to write note file", { id }, () => {
			const folder = this.store.getFolderName(folder_id);
			const parent = parent_note_id ? this.store.getNote(parent_note_id) : null;
			if (transcript) this.mirror.writeTranscript(note, folder, speakerLabels(this.store, id));
			const content = wholeNoteText(note, this.store.getShownBrews(note));
			this.mirror.writeNote({ ...note, content }, folder, parent?.title);
		});
	}
	remove(id: number): void {
		this.change("Failed to delete note file", { id }, () =>
			this.mirror.deleteNote(this.store.getNote(id) ?? { id }),
		);
	}
	createFolder(name: string): void {
		this.change("Failed to ensure folder", { name }, () => this.mirror.ensureFolder(name));
	}
	renameFolder(oldName: string, newName: string): void {
		this.change("Failed to rename folder", { oldName, newName }, () =>
			this.mirror.renameFolder(oldName, newName),
		);
	}
	removeFolder(name: string, notes: readonly FiledNote[]): void {
		this.change("Failed to delete folder", { name }, () => this.mirror.deleteFolder(name, notes));
	}

	/** Also while switched off: the files are still there. */
	pathOf(noteId: number): string | null {
		return this.mirror.getNotePath(this.store.getNote(noteId) ?? { id: noteId });
	}
	folderPath(name: string): string | null {
		return this.mirror.getFolderPath(name);
	}

	/** Only what the application wrote, and only in its own place: a folder that the user chose is the user's. */
	deleteOwnFolder(): void {
		const base = this.defaultPath;
		if (!existsSync(base)) return;
		for (const folder of ["audio-notes", "audio-meetings"])
			rmSync(join(base, folder), { recursive: true, force: true });
		for (const path of [...foldersIn(base), base]) {
			const files = readdirSync(path).map((name) => join(path, name));
			for (const file of files.filter((file) => isWrittenByMirror(file))) rmSync(file);
			removeIfEmpty(path);
		}
	}

	private change(failure: string, about: object, run: () => void): Failure | void {
		if (this.isEnabled) return attempt(this.log, { failure, scope: "note-files", about }, run);
		this.log.debug("Mirror write skipped: note files disabled", undefined, "note-files");
	}
	/** The same path, if files of ours may lie there; throws otherwise. */
	checkPath(path: string): string {
		return assertValidNoteFilesPath(path, { approvedPath: this.mirror.getBasePath() ?? this.defaultPath });
	}
	private assertEnabled(): void {
		if (!this.isEnabled) throw new Error("Note files not enabled");
	}
}
