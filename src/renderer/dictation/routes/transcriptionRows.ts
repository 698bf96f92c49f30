import type { AppBridge } from "#bridge/appBridge.ts";
import { logger } from "#renderer/app/logger.ts";
import type { Capture, CaptureRow } from "#renderer/dictation/capture/capture.ts";
import type { TranscriptionOutcome } from "#types/storeResults.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

type RowsBridge = Pick<
	AppBridge,
	"createPendingTranscription" | "finalizeTranscription" | "saveTranscription" | "saveTranscriptionAudio"
>;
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
	) {}

	/** The row shows up in its note while recognition still runs. */
	register(capture: Capture): Promise<CaptureRow | null> {
		capture.row = this.createRow(capture);
		return capture.row;
	}
	private async createRow(capture: Capture): Promise<CaptureRow | null> {
		if (!this.settings().dataRetentionEnabled || !capture.audio) return null;
		try {
			const answer = await this.bridge.createPendingTranscription({ noteId: capture.target.noteId });
			if (!answer?.id) return null;
			const row = { id: answer.id, hasAudio: false, isClosed: false };
			await this.storeAudio(capture, row);
			return row;
		} catch (error) {
			warn("Failed to register pending recording", error);
			return null;
		}
	}

	/** Writes what became of a capture, once; answers the row's id. The first outcome stands. */
	async close(
		capture: Capture,
		outcome: TranscriptionOutcome,
		clientTranscriptionId?: string,
	): Promise<number | null> {
		const row = await capture.row;
		if (!this.settings().dataRetentionEnabled) {
			logger.debug("Skipping transcription save — data retention disabled", {}, "audio");
			return null;
		}
		if (!row) return this.insert(capture, outcome, clientTranscriptionId);
		if (row.isClosed) return row.id;
		row.isClosed = true;
		try {
			await this.bridge.finalizeTranscription(row.id, outcome);
		} catch (error) {
			warn("Failed to finalize pending recording", error);
		}
		await this.storeAudio(capture, row);
		return row.id;
	}

	private async insert(
		capture: Capture,
		{ text = "", rawText, ...outcome }: TranscriptionOutcome,
		clientTranscriptionId?: string,
	): Promise<number | null> {
		try {
			const { noteId } = capture.target;
			const options = { ...outcome, noteId, ...(clientTranscriptionId && { clientTranscriptionId }) };
			const answer = await this.bridge.saveTranscription(text, rawText ?? null, options);
			if (!answer?.id) return null;
			const row = { id: answer.id, hasAudio: false, isClosed: true };
			capture.row = Promise.resolve(row);
			await this.storeAudio(capture, row);
			return row.id;
		} catch (error) {
			logger.error("Failed to save the transcription's record", { error: errorMessage(error) }, "audio");
			return null;
		}
	}

	/** What couldn't be stored when the recorder stopped is tried again with the outcome. */
	private async storeAudio(capture: Capture, row: CaptureRow): Promise<void> {
		if (row.hasAudio || !capture.audio) return;
		try {
			const bytes = new Uint8Array(await capture.audio.arrayBuffer());
			const { durationMs, metadata } = capture;
			const answer = await this.bridge.saveTranscriptionAudio(row.id, bytes, { durationMs, ...metadata });
			row.hasAudio = answer?.success === true;
		} catch (error) {
			warn("Failed to save transcription audio", error);
		}
	}
}
