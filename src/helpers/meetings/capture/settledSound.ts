import { levelOf } from "#utils/meetings/micGate.ts";
import { BYTES_PER_SECOND, missingSilence } from "#utils/meetings/missingSilence.ts";

/** Whoever was busy hands over what was held back, faster than it was said: only then it shows what is really missing. */
const SETTLE_MS = 250;
/** After a standstill of the whole computer everybody is late, in proportion. */
const settleMs = (missing: number) => Math.min(3000, Math.max(SETTLE_MS, (missing / BYTES_PER_SECOND) * 100));
/** More than how unevenly sound arrives, or how devices' clocks differ. */
const MADE_UP_BYTES = 0.05 * BYTES_PER_SECOND;
/** No room is quite silent. */
const QUIET_RMS = 0.003;
/** Before some consonants a word is silent, too, but never for so long. */
const PAUSE_BYTES = 0.2 * BYTES_PER_SECOND;
/** A busy computer hangs again and again, and makes up for it slowly. */
const LONGEST_HANG_BYTES = 2 * BYTES_PER_SECOND;

/** Sound that has come, until it is clear how much silence belongs before it. */
export class SettledSound {
	private pieces: Uint8Array[] = [];
	private bytes = 0;
	private missing = 0;
	/** What was missing when the last of it was made up for, and when that was. */
	private last = { missing: 0, elapsedMs: 0 };
	private quietBytes = 0;

	get isEmpty(): boolean {
		return this.pieces.length === 0;
	}
	/** `written`: the bytes that stand there already. Answers whether it is clear now. */
	add(sound: Uint8Array, elapsedMs: number, written: number): boolean {
		const isWithinWord = this.isEmpty && written > 0 && this.quietBytes < PAUSE_BYTES;
		this.quietBytes = levelOf(sound).rms < QUIET_RMS ? this.quietBytes + sound.length : 0;
		if (this.isEmpty) this.missing = this.last.missing = Number.POSITIVE_INFINITY;
		this.pieces.push(sound);
		this.bytes += sound.length;
		const arrival = { elapsedMs, bytes: written + this.bytes, isFirst: written === 0 };
		this.missing = Math.min(this.missing, missingSilence(arrival));
		// Silence there would cost the sentence: it is put into the next pause, if it is still missing then.
		if (isWithinWord && this.missing < LONGEST_HANG_BYTES) this.missing = 0;
		const { missing } = this;
		if (missing < this.last.missing - MADE_UP_BYTES) this.last = { missing, elapsedMs };
		return missing === 0 || elapsedMs - this.last.elapsedMs >= settleMs(missing);
	}
	take(): { missing: number; sound: Buffer } {
		const taken = { missing: this.missing, sound: Buffer.concat(this.pieces) };
		this.pieces = [];
		this.bytes = 0;
		this.missing = 0;
		return taken;
	}
}
