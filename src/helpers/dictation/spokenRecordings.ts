import type { SpokenRecording } from "#bridge/contract/dictation.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { FFmpegUtils } from "#helpers/speech/ffmpegUtils.ts";
import type { AudioStorageManager } from "#helpers/store/audioStorageManager.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { RecordingChanges } from "#helpers/transcript/recordingChanges.ts";
import type { AudioMetadata } from "#types/storeResults.ts";
import { attempt } from "#utils/lib/attempt.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import { isJoined } from "#utils/speech/audioType.ts";
import { formatStoreTime } from "#utils/store/formatStoreTime.ts";
import { SpokenFiles } from "./spokenFiles.ts";

const INTERRUPTED = "Interrupted";
/** Enough to count milliseconds by. */
const MEASURED_RATE = 1000;
const WAV_HEADER_BYTES = 44;

interface SpokenNeeds {
	databaseManager: Pick<
		DatabaseManager,
		| "getTranscriptions"
		| "getTranscriptionById"
		| "saveTranscription"
		| "updateTranscriptionStatus"
		| "getActiveTranscriptionJobForTranscription"
	>;
	audioStorageManager: Pick<
		AudioStorageManager,
		"spokenFolder" | "adoptAudio" | "getAudioBuffer" | "getAudioPath" | "saveAudio"
	>;
	recordingChanges: Pick<RecordingChanges, "added" | "changed" | "audioStored">;
	ffmpeg: Pick<FFmpegUtils, "convertBufferToWav" | "toSpeechMp3">;
	dataPath: string;
	log?: Pick<Log, "error">;
}

/**
 * What is said reaches the disk while it is spoken. When it has ended, the file becomes the sound of its row; when window,
 * browser or application have ended before, the next overlay finds a row that can be tried again.
 */
export class SpokenRecordings {
	private readonly files: SpokenFiles;
	private readonly log: Pick<Log, "error">;
	/** Rows whose words an overlay still waits for, unless they have come. */
	private readonly awaited = new Set<number>();
	/** Rows that nobody works on any more, and of which nobody has been told. */
	private readonly interrupted: Set<number>;

	constructor(private readonly needs: SpokenNeeds) {
		this.files = new SpokenFiles(needs.audioStorageManager.spokenFolder);
		this.log = needs.log ?? debugLogger;
		const latest = needs.databaseManager.getTranscriptions();
		this.interrupted = new Set(latest.flatMap(({ id, status }) => (status === "processing" ? id : [])));
	}

	keep(recording: SpokenRecording, from: number, sound: Uint8Array): number {
		return this.files.append(recording, from, sound);
	}
	discard(recording: SpokenRecording): void {
		this.files.remove(recording);
	}

	store(recording: SpokenRecording, transcriptionId: number, metadata?: AudioMetadata): boolean {
		const { databaseManager, audioStorageManager, recordingChanges } = this.needs;
		this.awaited.add(transcriptionId);
		const time = databaseManager.getTranscriptionById(transcriptionId)?.timestamp;
		const path = this.files.pathOf(recording);
		if (!audioStorageManager.adoptAudio(transcriptionId, path, time).success) return false;
		recordingChanges.audioStored(transcriptionId, metadata);
		inBackground(this.log, "Joining a recording", this._join(transcriptionId, time));
		return true;
	}
	/** Of several microphones, one after the other, players know the first part only. */
	private async _join(id: number, time: string | undefined): Promise<void> {
		const { audioStorageManager, ffmpeg } = this.needs;
		const sound = audioStorageManager.getAudioBuffer(id);
		if (!sound || !isJoined(sound)) return;
		const whole = await ffmpeg.toSpeechMp3(sound);
		const isStillWanted = audioStorageManager.getAudioPath(id) !== null;
		if (isStillWanted) audioStorageManager.saveAudio(id, whole, time, "mp3");
	}

	/** Only while no dictation runs. Answers the rows that can be tried again. */
	takeUp(): number[] {
		const { databaseManager: store, recordingChanges } = this.needs;
		for (const recording of this.files.list()) {
			attempt(this.log, { failure: "Failed to rescue a recording", about: recording }, () =>
				this._rescue(recording),
			);
		}
		for (const id of this.awaited) {
			if (store.getTranscriptionById(id)?.status !== "processing") continue;
			store.updateTranscriptionStatus(id, "failed", INTERRUPTED);
			recordingChanges.changed(store.getTranscriptionById(id)!);
			this.interrupted.add(id);
		}
		this.awaited.clear();
		const found = [...this.interrupted].filter((id) => {
			const row = store.getTranscriptionById(id);
			const isTriedAgain = store.getActiveTranscriptionJobForTranscription(id) !== null;
			return row?.status === "failed" && row.has_audio && !row.deleted_at && !isTriedAgain;
		});
		this.interrupted.clear();
		return found;
	}

	private _rescue(recording: SpokenRecording): void {
		const { databaseManager: store, recordingChanges } = this.needs;
		const { id: clientTranscriptionId, noteId, startedAt } = recording;
		// Its window may have ended between writing the row and handing over the sound.
		let row = store
			.getTranscriptions()
			.find(({ client_transcription_id }) => client_transcription_id === clientTranscriptionId);
		if (!row) {
			const timestamp = formatStoreTime(new Date(startedAt));
			const options = { status: "processing", clientTranscriptionId, noteId, timestamp } as const;
			row = store.saveTranscription("", null, options).transcription;
			recordingChanges.added(row);
		}
		if (this.store(recording, row.id)) inBackground(this.log, "Measuring a recording", this._measure(row.id));
	}

	/** The sound doesn't say how long it is, since nobody has ended it. */
	private async _measure(id: number): Promise<void> {
		const { databaseManager, audioStorageManager, recordingChanges, ffmpeg } = this.needs;
		const sound = audioStorageManager.getAudioBuffer(id);
		if (!sound) return;
		const wav = await ffmpeg.convertBufferToWav(sound, { sampleRate: MEASURED_RATE });
		const durationMs = (wav.length - WAV_HEADER_BYTES) / 2;
		const { provider, model } = databaseManager.getTranscriptionById(id) ?? {}; // it may have been tried again by now
		recordingChanges.audioStored(id, { durationMs, provider, model });
	}
}
