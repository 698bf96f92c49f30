import { chmodSync } from "node:fs";
import {
	type AppFolders,
	isExecutable,
	resolveListenerBinary,
} from "#helpers/hotkeys/listeners/listenerProcess.ts";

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
