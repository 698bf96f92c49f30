import {
	appendFileSync,
	closeSync,
	fdatasync,
	fstatSync,
	ftruncateSync,
	openSync,
	statfsSync,
} from "node:fs";
import { dirname } from "node:path";
import { promisify } from "node:util";
import { BYTES_PER_SECOND } from "#utils/meetings/missingSilence.ts";
import { SettledSound } from "./settledSound.ts";

/** An empty battery costs no more than this. */
const SYNC_BYTES = 5 * BYTES_PER_SECOND;
/** Left for the words of what was recorded. */
const RESERVED_BYTES = 20_000_000;

const sync = promisify(fdatasync);

/** Beside what the store needs to go on. */
export function hasRoomFor(bytes: number, folder: string): boolean {
	const { bavail, bsize } = statfsSync(folder);
	return bavail * bsize >= bytes + RESERVED_BYTES;
}
/** Throws when only that is left. */
export function requireRoom(folder: string): void {
	if (!hasRoomFor(0, folder))
		throw Object.assign(new Error("ENOSPC: no space left on device"), { code: "ENOSPC" });
}

/** One side of a conversation on the disk, where each place is a moment since the recording began. */
export class SessionTrack {
	/** On the disk. */
	bytes = 0;
	private readonly file: number;
	private readonly arrived = new SettledSound();
	private safeBytes = -SYNC_BYTES;
	private syncing: Promise<unknown> = Promise.resolve();

	constructor(private readonly path: string) {
		this.file = openSync(path, "a", 0o600);
	}

	/** Throws when the disk doesn't take it. Time goes on, so that later sound is in its place all the same. */
	add(sound: Uint8Array, elapsedMs: number): void {
		if (this.arrived.add(sound, elapsedMs, this.bytes)) this._write();
	}

	private _write(): void {
		const { missing, sound } = this.arrived.take();
		try {
			this._secure();
			if (missing > 0) ftruncateSync(this.file, this.bytes + missing); // zeros that take no room
			appendFileSync(this.file, sound);
			this.bytes += missing + sound.length;
		} catch (error) {
			const { size } = fstatSync(this.file);
			this.bytes = size - (size % 2);
			if (size % 2 === 1) ftruncateSync(this.file, this.bytes);
			throw error;
		}
	}
	private _secure(): void {
		if (this.bytes < this.safeBytes + SYNC_BYTES) return;
		requireRoom(dirname(this.path));
		this.safeBytes = this.bytes;
		this.syncing = sync(this.file).catch(() => {}); // the end asks once more, and tells
	}

	async close(): Promise<void> {
		try {
			if (!this.arrived.isEmpty) this._write();
		} finally {
			await this.syncing.then(() => sync(this.file)).finally(() => closeSync(this.file));
		}
	}
}
