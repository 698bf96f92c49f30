import type { AppBridge } from "#bridge/appBridge.ts";
import type { SpokenRecording } from "#bridge/contract/dictation.ts";
import { tell } from "#renderer/dictation/tell.ts";
import type { AudioMetadata } from "#types/storeResults.ts";

type SoundBridge = Pick<AppBridge, "keepSpokenSound" | "storeSpokenSound" | "discardSpokenSound">;

/**
 * Brings a recording to the disk while it is spoken: a crash takes the last second at most. The main process says how much
 * it has, so that what found no room, or was deleted with all other sound, is sent again.
 */
export class SpokenSound {
	private recording: SpokenRecording;
	/** Bytes on the disk. */
	private kept = 0;
	private isStored = false;
	private work: Promise<unknown> = Promise.resolve();

	constructor(
		private readonly bridge: SoundBridge,
		noteId: number | null,
		/** Asked each time: a recording can be discarded, and keeping any can be switched off. */
		private readonly isWanted: () => boolean,
	) {
		this.recording = { id: crypto.randomUUID(), noteId, startedAt: Date.now() };
	}
	/** Its row carries it as well. */
	get id(): string {
		return this.recording.id;
	}

	/** `sound` is all that was said so far. Answers whether all of it is on the disk. */
	keep(sound: Blob): Promise<boolean> {
		return this._inTurn(() => this._send(sound));
	}
	private async _send(sound: Blob): Promise<boolean> {
		let before = -1;
		while (this.isWanted() && this.kept < sound.size && this.kept !== before) {
			before = this.kept;
			const rest = new Uint8Array(await sound.slice(before).arrayBuffer());
			if (this.isWanted()) this.kept = await this.bridge.keepSpokenSound(this.recording, before, rest);
		}
		if (this.isWanted()) return this.kept >= sound.size;
		if (this.kept > 0) this.discard();
		return false;
	}

	/** The recording has ended, and belongs to this row from now on. Answers whether its sound does. */
	store(transcriptionId: number, sound: Blob, metadata: AudioMetadata): Promise<boolean> {
		return this._inTurn(async () => {
			if (this.isStored || !(await this._send(sound))) return this.isStored;
			const { success } = await this.bridge.storeSpokenSound(this.recording, transcriptionId, metadata);
			this.isStored = success;
			if (!success) this.kept = 0; // the main process will say what is there
			return success;
		});
	}

	/** A file has its note in its name, so that another one gets all that was said so far. */
	moveTo(noteId: number, sound: Blob): void {
		const moved = this._inTurn(() => {
			this.discard();
			this.recording = { ...this.recording, noteId };
			return this._send(sound);
		});
		tell("What is said could not be kept yet", moved);
	}

	private _inTurn<T>(act: () => Promise<T>): Promise<T> {
		const done = this.work.then(act);
		this.work = done.catch(() => {}); // whoever asked hears of it
		return done;
	}

	discard(): void {
		this.kept = 0;
		tell("A recording could not be discarded", this.bridge.discardSpokenSound(this.recording));
	}
}
