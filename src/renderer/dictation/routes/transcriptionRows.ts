import type { AppBridge } from "#bridge/appBridge.ts";
import { logger } from "#renderer/app/logger.ts";
import type { Capture, CaptureRow } from "#renderer/dictation/capture/capture.ts";
import type { TranscriptionOutcome } from "#types/storeResults.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

type RowsBridge = Pick<
	AppBridge,
	| "createPendingTranscription"
	| "finalizeTranscription"
	| "saveTranscription"
	| "tieTranscriptionToNote"
	| "deleteTranscription"
>;
/** A disk is full for a while. */
const AGAIN_MS = 10_000;
const warn = (message: string, error: unknown) =>
	logger.warn(message, { error: errorMessage(error) }, "audio");

/**
 * Every dictation leaves a row with its recording, from the moment the recorder stops: whatever fails later, it can be
 * tried again. Nothing here ever rejects, and with data retention off nothing is stored.
 */
export class TranscriptionRows {
	constructor(
		private readonly bridge: RowsBridge,
		private readonly settings: () => { dataRetentionEnabled: boolean },
		/** Something found no room. The promise settles once it did: with its row, if it has to be tried again. */
		private readonly onWaiting: (stored: Promise<number | null>) => void,
	) {}

	/** The row shows up in its note while recognition still runs. */
	register(capture: Capture): Promise<CaptureRow | null> {
		capture.row = this._createRow(capture);
		return capture.row;
	}
	private async _createRow(capture: Capture): Promise<CaptureRow | null> {
		if (!this.settings().dataRetentionEnabled || !capture.audio) return null;
		try {
			const { noteId } = capture.target;
			const links = { noteId, clientTranscriptionId: capture.spoken?.id };
			const answer = await this.bridge.createPendingTranscription(links);
			if (!answer?.id) return null;
			const row = { id: answer.id, hasAudio: false, isClosed: false };
			await this._storeAudio(capture, row);
			return row;
		} catch (error) {
			warn("Failed to register pending recording", error);
			return null;
		}
	}

	/**
	 * Writes what became of a capture, once: the first outcome stands. Answers the row's id when its recording can be tried
	 * again.
	 */
	async close(
		capture: Capture,
		outcome: TranscriptionOutcome,
		clientTranscriptionId?: string,
	): Promise<number | null> {
		const { provider, model } = capture.metadata; // known only now, and the sound is stored already
		const write = () => this._write(capture, { ...outcome, provider, model }, clientTranscriptionId);
		await write();
		const row = await capture.row;
		if (!this.settings().dataRetentionEnabled) {
			logger.debug("Skipping transcription save — data retention disabled", {}, "audio");
			await this.discard(capture); // it may have been switched off since the recorder stopped
			return null;
		}
		if (!row?.isClosed || !row.hasAudio) this.onWaiting(this._writeLater(capture, outcome, write));
		return row?.hasAudio ? row.id : null;
	}

	/** Its words were pasted into this note. */
	async tieToNote(capture: Capture, noteId: number): Promise<void> {
		const row = await capture.row;
		if (row) await this.bridge.tieTranscriptionToNote(row.id, noteId);
	}

	/** Nothing stays of it. */
	async discard(capture: Capture): Promise<void> {
		const row = await capture.row;
		capture.spoken?.discard();
		if (!row) return;
		row.isClosed = true;
		await this.bridge
			.deleteTranscription(row.id)
			.catch((error: unknown) => warn("Failed to remove an unwanted recording", error));
	}

	/** Until then it stays in memory, the sound only as long as it isn't recognised. */
	private async _writeLater(
		capture: Capture,
		{ status }: TranscriptionOutcome,
		write: () => Promise<void>,
	): Promise<number | null> {
		let row = await capture.row;
		const isStored = () => row?.isClosed && (row.hasAudio || status === "completed");
		while (this.settings().dataRetentionEnabled && !isStored()) {
			await new Promise((resolve) => setTimeout(resolve, AGAIN_MS));
			await write();
			row = await capture.row;
		}
		if (!isStored()) {
			await this.discard(capture); // nothing is kept any more
			return null;
		}
		if (!row?.hasAudio) capture.spoken?.discard(); // a part of it may have found room
		return row?.hasAudio && status === "failed" ? row.id : null;
	}

	private async _write(
		capture: Capture,
		outcome: TranscriptionOutcome,
		clientTranscriptionId?: string,
	): Promise<void> {
		const known = await capture.row;
		if (!this.settings().dataRetentionEnabled) return;
		const row = known ?? (await this._insert(capture, outcome, clientTranscriptionId));
		if (!row) return;
		if (!row.isClosed) {
			row.isClosed = true; // at once: a second outcome may come while this one is written
			try {
				await this.bridge.finalizeTranscription(row.id, outcome);
			} catch (error) {
				warn("Failed to finalize pending recording", error);
				row.isClosed = false;
			}
		}
		await this._storeAudio(capture, row);
	}

	private async _insert(
		capture: Capture,
		{ text = "", rawText, ...outcome }: TranscriptionOutcome,
		clientTranscriptionId = capture.spoken?.id,
	): Promise<CaptureRow | null> {
		try {
			const options = { ...outcome, noteId: capture.target.noteId, clientTranscriptionId };
			const answer = await this.bridge.saveTranscription(text, rawText ?? null, options);
			if (!answer?.id) return null;
			const row = { id: answer.id, hasAudio: false, isClosed: true };
			capture.row = Promise.resolve(row);
			return row;
		} catch (error) {
			logger.error("Failed to save the transcription's record", { error: errorMessage(error) }, "audio");
			return null;
		}
	}

	/** What couldn't be stored when the recorder stopped is tried again with the outcome. */
	private async _storeAudio(capture: Capture, row: CaptureRow): Promise<void> {
		const { audio, spoken, durationMs, metadata } = capture;
		if (row.hasAudio || !audio || !spoken) return;
		try {
			row.hasAudio = await spoken.store(row.id, audio, { durationMs, ...metadata });
		} catch (error) {
			warn("Failed to save transcription audio", error);
		}
	}
}
