import {
	type AppFolders,
	makeExecutable,
	resolveHelperBinary,
} from "#helpers/app/processes/helperPrograms.ts";

/** The program of ours that presses the paste keys, where it is shipped. Looked for until it is there. */
export class PasteHelper {
	private path: string | null | undefined;

	constructor(
		private readonly fileNames: readonly string[],
		private readonly folders: AppFolders,
	) {}

	find(): string | null {
		if (this.path === undefined) this.path = this._lookUp() ?? undefined;
		return this.path ?? null;
	}

	/** It failed, and would fail again. */
	drop(): void {
		this.path = null;
	}

	private _lookUp(): string | null {
		const path = resolveHelperBinary(this.fileNames, this.folders);
		try {
			if (path) makeExecutable(path);
			return path;
		} catch {
			return null; // not ours to change: as if it weren't there
		}
	}
}
