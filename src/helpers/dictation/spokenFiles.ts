import { close, fdatasync, fstatSync, mkdirSync, openSync, readdirSync, rmSync, writeSync } from "node:fs";
import { join } from "node:path";
import type { SpokenRecording } from "#bridge/contract/dictation.ts";

const NAME = /^(\d+)-(\d+)-([\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12})\.webm$/;

/** One file for each recording that is being spoken. What its row needs is its name: no crash can part the two. */
export class SpokenFiles {
	constructor(private readonly folder: string) {}

	pathOf({ id, noteId, startedAt }: SpokenRecording): string {
		const name = `${startedAt}-${noteId ?? 0}-${id}.webm`;
		if (!NAME.test(name)) throw new Error(`No recording can be called "${name}"`);
		return join(this.folder, name);
	}

	/** Answers the file's size. A part that doesn't follow on what is there is left out. */
	append(recording: SpokenRecording, from: number, sound: Uint8Array): number {
		const path = this.pathOf(recording);
		mkdirSync(this.folder, { recursive: true }); // deleting all sound takes the folder away, too
		const file = openSync(path, "a", 0o600);
		try {
			if (fstatSync(file).size === from) writeSync(file, sound);
			return fstatSync(file).size;
		} finally {
			fdatasync(file, () => close(file, () => {})); // an empty battery is a crash, too; nobody waits for the disk
		}
	}

	remove(recording: SpokenRecording): void {
		rmSync(this.pathOf(recording), { force: true });
	}

	list(): SpokenRecording[] {
		mkdirSync(this.folder, { recursive: true });
		return readdirSync(this.folder).flatMap((name) => {
			const [, startedAt, noteId, id] = NAME.exec(name) ?? [];
			return id ? { id, noteId: Number(noteId) || null, startedAt: Number(startedAt) } : [];
		});
	}
}
