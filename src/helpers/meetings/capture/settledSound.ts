import { BYTES_PER_SECOND, missingSilence } from "#utils/meetings/missingSilence.ts";

/** Whoever was busy hands over what was held back, faster than it was said: only then it shows what is really missing. */
const SETTLE_MS = 250;
/** More than how unevenly sound arrives, or how devices' clocks differ. */
const MADE_UP_BYTES = 0.05 * BYTES_PER_SECOND;

/** Sound that has come, until it is clear how much silence belongs before it. */
export class SettledSound {
	private pieces: Uint8Array[] = [];
	private bytes = 0;
	private missing = 0;
	/** What was missing when the last of it was made up for, and when that was. */
	private last = { missing: 0, elapsedMs: 0 };

	get isEmpty(): boolean {
		return this.pieces.length === 0;
	}
	/** `written`: the bytes that stand there already. Answers whether it is clear now. */
	add(sound: Uint8Array, elapsedMs: number, written: number): boolean {
		if (this.isEmpty) this.missing = this.last.missing = Number.POSITIVE_INFINITY;
		this.pieces.push(sound);
		this.bytes += sound.length;
		const arrival = { elapsedMs, bytes: written + this.bytes, isFirst: written === 0 };
		this.missing = Math.min(this.missing, missingSilence(arrival));
		const { missing } = this;
		if (missing < this.last.missing - MADE_UP_BYTES) this.last = { missing, elapsedMs };
		return missing === 0 || elapsedMs - this.last.elapsedMs >= SETTLE_MS;
	}
	take(): { missing: number; sound: Buffer } {
		const taken = { missing: this.missing, sound: Buffer.concat(this.pieces) };
		this.pieces = [];
		this.bytes = 0;
		this.missing = 0;
		return taken;
	}
}
