import { existsSync, readdirSync, rmSync } from "node:fs";
import { join, resolve } from "node:path";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import { speakerLabels } from "#helpers/store/speakerLabels.ts";
import type { Failure } from "#types/result.ts";
import type { NoteItem } from "#types/store.ts";
import { wholeNoteText } from "#utils/brews/wholeNoteText.ts";
import { attempt } from "#utils/lib/attempt.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import { hasTranscript } from "#utils/transcript/storedTranscript.ts";
import type { MarkdownMirror } from "./markdownMirror.ts";
import { type FiledNote, foldersIn, isWrittenByMirror, removeIfEmpty } from "./mirrorFiles.ts";
import { type AskMirror, mirrorHere } from "./mirrorThread.ts";
import { assertValidNoteFilesPath } from "./noteFilesPath.ts";
import { transcriptFileText } from "./noteFileText.ts";

/** So many notes are read at once. */
const BATCH = 50;
/** Set once each note's file is as this version writes it: earlier ones left out the text of notes with a summary. */
const ARE_WHOLE = "note_files_whole_v1";
/** All folders that have ever been in use: their files stay when another one is chosen, or none. */
const USED_FOLDERS = "note_files_folders";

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
	/** Without a thread of its own, whoever writes waits for the disk. */
	askMirror?: AskMirror;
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
	/** Null until they are switched on. */
	private base: string | null = null;
	private readonly askMirror: AskMirror;
	private readonly store: NoteFilesNeeds["databaseManager"];
	private readonly log: Log;
	private readonly tellFailure: (path: string) => boolean;
	private isFailureKnown = false;
	/** Files are missing that could not be written, as while a disk was away. */
	private isBehind = false;
	/** Only the latest goes on. */
	private catchUps = 0;

	constructor({ databaseManager, dataPath, askMirror, tellFailure, log = debugLogger }: NoteFilesNeeds) {
		this.store = databaseManager;
		this.defaultPath = join(dataPath, "notes");
		this.askMirror = askMirror ?? mirrorHere();
		this.tellFailure = tellFailure ?? (() => false);
		this.log = log;
	}

	/** At the start, and when a window has told the setting: does what it says, if that isn't done yet. */
	async followSetting(): Promise<void> {
		const { noteFilesEnabled: isWanted, noteFilesPath } = this.store.getKeptSettings();
		const base = resolve(noteFilesPath || this.defaultPath);
		if (isWanted === this.isEnabled && (!isWanted || base === this.base)) return;
		try {
			await this.setEnabled(isWanted, base, { skipRebuild: true });
		} catch (error) {
			this.isFailureKnown ||= this.tellFailure(base); // the settings may have come from another home folder
			throw error;
		}
		if (isWanted) await this._catchUp();
	}

	async setEnabled(isEnabled: boolean, customPath?: string, { skipRebuild = false } = {}): Promise<void> {
		this.isEnabled = isEnabled;
		if (!isEnabled) return;
		await this._use(this.checkPath(customPath || this.defaultPath));
		if (!skipRebuild) await this._begin();
	}

	/** Where a folder takes no files the former one stays in use, as the settings go on saying. */
	async setPath(path: string): Promise<void> {
		this._assertEnabled();
		const former = this.base;
		try {
			await this._use(this.checkPath(path));
			await this._begin();
		} catch (error) {
			this.base = former;
			throw error;
		}
	}

	/** A folder that doesn't take the first note is refused. Years of notes take minutes, and nobody waits for the others. */
	private async _begin(): Promise<void> {
		const [first] = this.store.getNotesAfter(0, 1);
		const failure = first && (await this._copy(first));
		if (failure) throw new Error(failure.error);
		inBackground(this.log, "The Markdown copies", this._catchUp());
	}

	private async _use(base: string): Promise<void> {
		this.base = base;
		await this._ask("init", base);
		const used = this._usedFolders();
		if (!used.includes(base)) this.store.setAppMeta(USED_FOLDERS, JSON.stringify([...used, base]));
	}
	/** They are the user's: a reset leaves the copies there. */
	chosenFolders(): string[] {
		return this._usedFolders().filter((folder) => folder !== this.defaultPath);
	}
	private _usedFolders(): string[] {
		const stored = this.store.getAppMeta(USED_FOLDERS);
		const { noteFilesPath } = this.store.getKeptSettings();
		const latest = noteFilesPath ? [resolve(noteFilesPath)] : []; // earlier versions remembered no other
		const chosen = stored ? (JSON.parse(stored) as string[]) : latest;
		// The data folder may have been copied or moved, and our own lies in it.
		return existsSync(this.defaultPath) ? [...new Set([this.defaultPath, ...chosen])] : chosen;
	}
	private async _ask<O extends keyof MarkdownMirror>(
		operation: O,
		...args: Parameters<MarkdownMirror[O]>
	): Promise<ReturnType<MarkdownMirror[O]>> {
		const question = { base: this.base ?? this.defaultPath, operation, args };
		return (await this.askMirror(question)) as ReturnType<MarkdownMirror[O]>;
	}
	/** All that was asked for until now is done, as far as it can be. */
	async finish(): Promise<void> {
		if (this.base) await this._ask("getBasePath");
	}

	/** Writes every note; deletes nothing. Rejects when one could not be written, after trying them all. */
	async rebuild(): Promise<void> {
		this._assertEnabled();
		if (!this.base) this.checkPath(this.store.getKeptSettings().noteFilesPath); // says why it is refused
		let count = 0;
		let failure: Failure | void = undefined;
		let last: NoteItem | undefined;
		do {
			const notes = this.store.getNotesAfter(last?.id ?? 0, BATCH);
			for (const note of notes) failure = (await this._copy(note)) ?? failure;
			count += notes.length;
			last = notes.at(-1);
		} while (last && this.isEnabled);
		if (failure) throw new Error(failure.error);
		this.isFailureKnown = false;
		this.log.info("Markdown mirror rebuild complete", { count }, "note-files");
	}

	/** Notes whose files are missing or older: they changed while nobody wrote files, or these could not be written. */
	private async _catchUp(): Promise<void> {
		const turn = ++this.catchUps;
		let count = 0;
		let isAnyMissing = false;
		const areWhole = this.store.getAppMeta(ARE_WHOLE) !== null;
		for (const { id, created_at, folder_id, changedAt } of this.store.getNoteTimes()) {
			if (!this.isEnabled || turn !== this.catchUps) return;
			const folder = this.store.getFolderName(folder_id);
			if (areWhole && (await this._ask("isUpToDate", { id, created_at }, folder, changedAt))) continue;
			const note = this.store.getNote(id);
			if (!note || note.deleted_at) continue; // deleted meanwhile
			isAnyMissing = !(await this._isWritten(note)) || isAnyMissing;
			count++;
		}
		if (!areWhole && !isAnyMissing) this.store.setAppMeta(ARE_WHOLE, 1);
		this.log.info("Markdown mirror caught up", { count }, "note-files");
	}

	/** A failure is told, and made up for as soon as another note can be written. */
	async write(note: NoteItem): Promise<void> {
		if (!this.base) return; // the chosen folder is refused, as its owner has heard
		const isWritten = await this._isWritten(note);
		const isBack = isWritten && this.isBehind;
		this.isBehind = !isWritten;
		if (isBack) await this._catchUp();
	}
	private async _isWritten(note: NoteItem): Promise<boolean> {
		const hasFailed = (await this._copy(note)) !== undefined;
		this.isFailureKnown = hasFailed && (this.isFailureKnown || this.tellFailure(this.base ?? ""));
		return !hasFailed;
	}
	private _copy(stored: NoteItem): Promise<Failure | void> {
		const { id, folder_id, parent_note_id } = stored;
		const transcript = hasTranscript(stored.transcript) ? stored.transcript : null;
		const note = { ...stored, transcript };
		return this._change("Failed to write note file", { id }, async () => {
			const folder = this.store.getFolderName(folder_id);
			const parent = parent_note_id ? this.store.getNote(parent_note_id) : null;
			const content = wholeNoteText(note, this.store.getShownBrews(note));
			const spoken = transcript && transcriptFileText(note, folder, speakerLabels(this.store, id));
			await Promise.all([
				spoken && this._ask("writeTranscript", note, folder, spoken),
				this._ask("writeNote", { ...note, content }, folder, parent?.title),
			]);
		});
	}
	async remove(id: number): Promise<void> {
		await this._change("Failed to delete note file", { id }, () =>
			this._ask("deleteNote", this.store.getNote(id) ?? { id }),
		);
	}
	/**
	 * Once a deletion can't be undone, and not before: while they are switched off, nobody would write the files again. People
	 * were recorded there who believe them deleted.
	 */
	async forget(notes: readonly FiledNote[]): Promise<void> {
		const folders = this._usedFolders();
		if (notes.length === 0 || folders.length === 0) return;
		await this.askMirror({ base: null, operation: "deleteFrom", args: [folders, notes] });
	}
	async createFolder(name: string): Promise<void> {
		await this._change("Failed to ensure folder", { name }, () => this._ask("ensureFolder", name));
	}
	async renameFolder(oldName: string, newName: string): Promise<void> {
		await this._change("Failed to rename folder", { oldName, newName }, () =>
			this._ask("renameFolder", oldName, newName),
		);
	}
	async removeFolder(name: string, notes: readonly FiledNote[]): Promise<void> {
		await this._change("Failed to delete folder", { name }, () => this._ask("deleteFolder", name, notes));
	}

	/** Also while switched off: the files are still there. */
	async pathOf(noteId: number): Promise<string | null> {
		return this.base && this._ask("getNotePath", this.store.getNote(noteId) ?? { id: noteId });
	}
	async folderPath(name: string): Promise<string | null> {
		return this.base && this._ask("getFolderPath", name);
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

	private async _change(failure: string, about: object, run: () => Promise<void>): Promise<Failure | void> {
		if (this.isEnabled && this.base) return attempt(this.log, { failure, scope: "note-files", about }, run);
		this.log.debug("Mirror write skipped: no folder is in use", undefined, "note-files");
	}
	/** The same path, if files of ours may lie there; throws otherwise. */
	checkPath(path: string): string {
		return assertValidNoteFilesPath(path, { approvedPath: this.base ?? this.defaultPath });
	}
	private _assertEnabled(): void {
		if (!this.isEnabled) throw new Error("Note files not enabled");
	}
}
