import type { AppBridge } from "#bridge/appBridge.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { getWorkletBlobUrl } from "#renderer/dictation/capture/captureWorklets.ts";
import { Microphone } from "#renderer/dictation/capture/microphone.ts";
import { tell } from "#renderer/dictation/tell.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import type { RecordingError } from "#utils/dictation/recordingErrors.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { captureError, startError } from "#utils/meetings/captureErrors.ts";
import { LiveWords } from "./liveWords.ts";
import { transcribeBatchSession } from "./meetingRecordingBatch.ts";
import { useMeetingRecordingStore } from "./meetingRecordingStore.ts";
import { type RecordedNote, Recording } from "./recording.ts";
import { SessionCapture } from "./sessionCapture.ts";
import { announceRecordingAloud, getVoicesReady } from "./spokenNotice.ts";
import { resolveMeetingStreamingOptions, shouldUseBatchMode } from "./streamingOptions.ts";

/** Outlives the page, when that crashes or loads again in the middle of a recording. */
const RUNNING_KEY = "isConversationRecorded";
const showError = (error: RecordingError) => useMeetingRecordingStore.setState({ error });

/** Records conversations into notes. At most one is recorded; those before it may still be transcribed. */
export class MeetingRecorder {
	private latest: { recording: Recording; capture: SessionCapture } | null = null;

	constructor(
		private readonly main: AppBridge,
		private readonly settings: () => SettingsValues,
	) {}

	/** Loads what a recording needs, so that it starts at once. Whoever speaks on must know that one has ended. */
	prepareMeetingCapture(): void {
		if (!this.latest && sessionStorage.getItem(RUNNING_KEY)) {
			sessionStorage.removeItem(RUNNING_KEY);
			showError(captureError("notes.capture.interrupted"));
		}
		getWorkletBlobUrl();
		inBackground(logger, "Looking for voices", getVoicesReady);
	}
	/** Of the running recording's microphone. */
	getMeetingMicAnalyser(): AnalyserNode | null {
		return this.latest?.capture.getMicAnalyser() ?? null;
	}

	/** Does nothing while another one runs. Resolves once it records, or doesn't. */
	async startRecording(note: RecordedNote): Promise<void> {
		if (this.latest?.recording.isStoppable) return;
		const recording = new Recording(note, (changed) => this.show(changed));
		let words: LiveWords | undefined;
		const capture = new SessionCapture(this.main, recording, new Microphone(this.settings), {
			onStreaming: (attendee) => words?.expect(attendee),
			onSystemAudio: () => this.announce(recording),
			onError: showError,
		});
		this.latest = { recording, capture };
		this.show(recording);
		logger.info("Meeting transcription starting...", undefined, "meeting");
		// Also when it never began: a planned meeting counts as being recorded until then.
		recording.hold(() =>
			tell("The recording notice could not be closed", this.main.notifyRecordingStopped()),
		);
		recording.holdForWords(
			this.main.onNoteDeleted(({ id }) => {
				if (id === note.noteId) recording.loseNote();
			}),
		);
		const announcement = new AbortController();
		recording.hold(() => announcement.abort());
		await announceRecordingAloud(announcement.signal);
		if (!recording.advance("announced")) return;
		try {
			const { noteId, recordingKind: kind } = note;
			const settings = this.settings();
			const streaming = !shouldUseBatchMode(settings, kind)
				? resolveMeetingStreamingOptions(settings)
				: undefined;
			if (streaming) words = await this.followWords(recording);
			await capture.start({ kind, noteId, settings, streaming });
			if (!recording.advance("opened")) return;
			this.announce(recording);
			sessionStorage.setItem(RUNNING_KEY, "true");
			recording.hold(() => sessionStorage.removeItem(RUNNING_KEY));
		} catch (error) {
			if (!recording.advance("failed")) return;
			logger.error("Meeting transcription setup failed", { error: errorMessage(error) }, "meeting");
			showError(startError(error));
			await capture.discard();
		}
	}

	private async followWords(recording: Recording): Promise<LiveWords> {
		const { noteId } = recording.note;
		const note = await this.main.getNote(noteId);
		const words = new LiveWords(noteId, note?.transcript, this.main);
		recording.holdForWords(() => words.end());
		recording.holdForWords(
			this.main.onMeetingTranscriptionError((error) => {
				logger.error("Meeting transcription stream error", { error }, "meeting");
				showError(captureError("notes.capture.wordsLate", error));
			}),
		);
		return words;
	}

	/** Resolves when nothing is recorded any more; the words follow. */
	async stopRecording(): Promise<void> {
		if (!this.latest) return;
		const { recording, capture } = this.latest;
		if (!recording.advance("stop")) return recording.phase === "stopping" ? recording.released : undefined;
		if (recording.phase === "givenUp") return capture.discard();
		const token = await capture.stop();
		recording.advance("closed");
		if (token) inBackground(logger, "Transcribing a recording", this.transcribe(recording, token));
	}

	private async transcribe(recording: Recording, token: string): Promise<void> {
		const { error } = await transcribeBatchSession(this.main, {
			token,
			kind: recording.note.recordingKind,
			settings: this.settings(),
			onProgress: (completed, total) => recording.onProgress(completed, total),
		});
		recording.advance("transcribed");
		if (error) showError(error);
	}

	/** Tells the user, who tells the others; again, when the computer's sound has joined. */
	private announce(recording: Recording): void {
		if (recording.phase !== "recording") return;
		const { note, isSystemAudioHeard: systemAudioActive } = recording;
		const notice = { noteId: note.noteId, systemAudioActive, isConversation: true };
		tell("The recording notice could not be shown", this.main.notifyRecordingStarted(notice));
	}

	private show(recording: Recording): void {
		if (recording !== this.latest?.recording) return;
		const { phase, note, progress, startedAt } = recording;
		useMeetingRecordingStore.setState({
			isAnnouncing: phase === "announcing" || phase === "opening",
			isRecording: phase === "recording",
			startedAt,
			isTranscribing: phase === "stopping" || phase === "transcribing",
			recordingNoteId: recording.isNoteGone ? null : note.noteId,
			recordingNoteTitle: note.noteTitle,
			recordingFolderId: note.folderId,
			batchCompletedChunks: progress.completed,
			batchTotalChunks: progress.total,
		});
	}
}

export const meetingRecorder = new MeetingRecorder(bridge, getSettings);
