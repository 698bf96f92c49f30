import { missingSilence } from "#utils/meetings/missingSilence.ts";

/** Whoever was busy hands over at once what was held back: only then it shows what is really missing. */
const SETTLE_MS = 250;

/** Sound that has come, until it is clear how much silence belongs before it. */
export class SettledSound {
	private pieces: Uint8Array[] = [];
	private bytes = 0;
	private since = 0;
	private missing = 0;

	get isEmpty(): boolean {
		return this.pieces.length === 0;
	}
	/** `written`: the bytes that stand there already. Answers whether it is clear now. */
	add(sound: Uint8Array, elapsedMs: number, written: number): boolean {
		if (this.isEmpty) {
			this.since = elapsedMs;
			this.missing = Number.POSITIVE_INFINITY;
		}
		this.pieces.push(sound);
		this.bytes += sound.length;
		const arrival = { elapsedMs, bytes: written + this.bytes, isFirst: written === 0 };
		this.missing = Math.min(this.missing, missingSilence(arrival));
		return this.missing === 0 || elapsedMs - this.since >= SETTLE_MS;
	}
	take(): { missing: number; sound: Buffer } {
		const taken = { missing: this.missing, sound: Buffer.concat(this.pieces) };
		this.pieces = [];
		this.bytes = 0;
		this.missing = 0;
		return taken;
	}
}
