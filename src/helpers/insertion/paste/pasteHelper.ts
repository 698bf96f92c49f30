import { chmodSync } from "node:fs";
import {
	type AppFolders,
	isExecutable,
	resolveListenerBinary,
} from "#helpers/hotkeys/listeners/listenerProcess.ts";

/** The program of ours that presses the paste keys, where it is shipped. Looked for once. */
export class PasteHelper {
	private found: string | null | undefined;

	constructor(
		private readonly fileNames: readonly string[],
		private readonly folders: AppFolders,
	) {}

	get path(): string | null {
		if (this.found === undefined) this.found = this._find();
		return this.found;
	}

	/** It failed, and would fail again. */
	drop(): void {
		this.found = null;
	}

	private _find(): string | null {
		const path = resolveListenerBinary(this.fileNames, this.folders);
		if (!path || isExecutable(path)) return path;
		try {
			chmodSync(path, 0o755);
			return path;
		} catch {
			return null; // not ours to change: as if it weren't there
		}
	}
}
