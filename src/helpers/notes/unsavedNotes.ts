import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { attempt } from "#utils/lib/attempt.ts";
import { errorCode } from "#utils/lib/errorMessage.ts";
import type { UnsavedNote } from "#utils/notes/editedText.ts";

const NAME = /^\d+\.json$/;

/**
 * Typed words that the store hasn't got yet, one file for each note. The windows' own storage would write them half a second
 * later, and keep them for days after their note was deleted.
 */
export class UnsavedNotes {
	private readonly folder: string;

	constructor(dataPath: string) {
		this.folder = join(dataPath, "unsaved-notes");
		// Left behind by a crash while they were written.
		for (const name of this._names()) if (name.endsWith(".part")) rmSync(join(this.folder, name));
	}
	private _names(): string[] {
		return existsSync(this.folder) ? readdirSync(this.folder) : [];
	}
	private _fileOf(noteId: number): string {
		return join(this.folder, `${Number(noteId)}.json`);
	}

	/** Half a file would hide the words that were there before. Null: the store has them. */
	keep(noteId: number, unsaved: UnsavedNote | null): void {
		const file = this._fileOf(noteId);
		const part = `${file}.part`; // a full disk leaves it behind
		attempt(debugLogger, { failure: "Unsaved words have no copy", scope: "notes" }, () => {
			if (!unsaved) return [file, part].forEach((path) => rmSync(path, { force: true }));
			mkdirSync(this.folder, { recursive: true, mode: 0o700 });
			writeFileSync(part, JSON.stringify(unsaved), { mode: 0o600 });
			renameSync(part, file);
		});
	}
	find(noteId: number): UnsavedNote | null {
		try {
			return JSON.parse(readFileSync(this._fileOf(noteId), "utf8")) as UnsavedNote;
		} catch (error) {
			if (errorCode(error) !== "ENOENT") debugLogger.warn("Unsaved words can't be read", error, "notes");
			return null;
		}
	}
	ids(): number[] {
		return this._names()
			.filter((name) => NAME.test(name))
			.map((name) => Number.parseInt(name, 10));
	}

	deleteAll(): void {
		rmSync(this.folder, { recursive: true, force: true });
	}
}
