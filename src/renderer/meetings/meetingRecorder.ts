/*
 * Runs this window's recordings of conversations and writes their state to the store that the
 * views read. A start builds a Recording, which keeps the phase, and a SessionCapture, which takes
 * the sound; LiveWords joins them when the words are streamed. A stop closes the capture and, if
 * that yields a token, has the session transcribed in the background. Steps that follow an await
 * first ask recording.advance whether they may still happen, since a stop can come in between. The
 * latest recording and the overlay's call are kept apart, and _show decides which of them the
 * store gets.
 */
import type { AppBridge } from "#bridge/appBridge.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { i18n } from "#renderer/app/i18n.ts";
import { logger } from "#renderer/app/logger.ts";
import { getWorkletBlobUrl } from "#renderer/dictation/capture/captureWorklets.ts";
import { transcribeBatchSession } from "#renderer/dictation/capture/meetingRecordingBatch.ts";
import { Microphone } from "#renderer/dictation/capture/microphone.ts";
import { SessionCapture } from "#renderer/dictation/capture/sessionCapture.ts";
import { tell } from "#renderer/dictation/tell.ts";
import { getVoicesReady } from "#renderer/notices/voice.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import { hydrateFromLocalStorage } from "#renderer/settings/sync.ts";
import { useRunningRecordings } from "#renderer/windows/runningRecordings.ts";
import type { RunningRecording } from "#types/meetings.ts";
import type { NoteItem } from "#types/store.ts";
import { INTERRUPTED_CODE, type RecordingError } from "#utils/dictation/recordingErrors.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { joinStops } from "#utils/lib/joinStops.ts";
import { captureError, movedError, startError } from "#utils/meetings/captureErrors.ts";
import { LiveWords } from "./liveWords.ts";
import { type MeetingRecordingState, useMeetingRecordingStore } from "./meetingRecordingStore.ts";
import { type RecordedNote, Recording } from "./recording.ts";
import { announceRecordingAloud } from "./spokenNotice.ts";
import { resolveMeetingStreamingOptions, shouldUseBatchMode } from "./streamingOptions.ts";

/**
 * The store merges what it is given, so flags left by an earlier recording only go away when they
 * are named. This also lies under a call's state, which sets isRecording alone of the three.
 */
const idle = { isAnnouncing: false, isRecording: false, isTranscribing: false };
const showError = (error: RecordingError) => useMeetingRecordingStore.setState({ error });
/** `change` gets those without the one of this title. */
const setTroubles = (change: (others: RecordingError[]) => RecordingError[], title?: string) =>
	useMeetingRecordingStore.setState(({ troubles }) => ({
		troubles: change(troubles.filter((trouble) => trouble.title !== title)),
	}));

/** What the overlay records, as this window shows it. */
interface OtherRecording {
	/**
	 * Tells one call from the next, and is what the main process needs to stop it.
	 */
	id: number;
	state: Partial<MeetingRecordingState>;
}

/**
 * Records conversations into notes. At most one is recorded; those before it may still be transcribed. A call that the
 * overlay records is shown and stopped here like one of our own.
 */
export class MeetingRecorder {
	/**
	 * Stays after the recording has stopped, so that its transcription can be shown. Whether it
	 * still records is asked of isStoppable, not of null.
	 */
	private latest: { recording: Recording; capture: SessionCapture } | null = null;
	private call: OtherRecording | null = null;

	constructor(
		private readonly main: AppBridge,
		private readonly settings: () => SettingsValues,
	) {}

	/** Loads what a recording needs, so that it starts at once. */
	prepareMeetingCapture(): void {
		getWorkletBlobUrl();
		inBackground(logger, "Looking for voices", getVoicesReady);
	}
	/** What happens to recordings elsewhere, until the answer is called. */
	followOthers(): () => void {
		const follow = (recordings: readonly RunningRecording[]) =>
			inBackground(logger, "Showing a call", this._showCall(recordings));
		const tellInterrupted = () =>
			inBackground(logger, "Whether a recording was interrupted", async () => {
				// Asked once at the beginning and again on each event, so an interruption from
				// before this window listened is told too.
				const interrupted = await this.main.takeInterruptedRecording();
				if (!interrupted) return;
				const { noteId } = interrupted;
				const note = noteId === null ? null : await this.main.getNote(noteId).catch(() => null); // it is told all the same
				const recorded = note && !note.deleted_at ? note : undefined;
				showError({ ...captureError("notes.capture.interrupted"), code: INTERRUPTED_CODE, recorded });
			});
		// The subscription below only tells of later changes, so a call that already runs is shown
		// from here.
		follow(useRunningRecordings.getState());
		tellInterrupted();
		return joinStops([
			() => this._leave(),
			useRunningRecordings.subscribe(follow),
			this.main.onNoteUpdated((note) => this._followNote(note)),
			this.main.onRecordingInterrupted(tellInterrupted),
		]);
	}
	/** It may be renamed or moved while it is recorded. */
	private _followNote({ id, title: noteTitle, folder_id: folderId }: NoteItem): void {
		// The title and folder are changed in place, in the objects _show reads from. A note that
		// is neither recorded here nor by the overlay changes nothing.
		const recorded = this.latest?.recording.note;
		const shown = this.call?.state;
		if (recorded?.noteId === id) Object.assign(recorded, { noteTitle, folderId });
		else if (shown?.recordingNoteId === id)
			Object.assign(shown, { recordingNoteTitle: noteTitle, recordingFolderId: folderId });
		else return;
		this._show();
	}
	/** A sign-out or a first run takes the place of all that could stop it. */
	private _leave(): void {
		if (this.latest?.recording.isStoppable) inBackground(logger, "Ending a recording", this.stopRecording());
	}
	private async _showCall(recordings: readonly RunningRecording[]): Promise<void> {
		// This window's own recordings are in the list's reach as well, but they are shown from
		// `latest`.
		const running = recordings.find(({ by, isConversation }) => by === "overlay" && isConversation);
		// Also the way out when no call ran and none runs, as both are undefined then.
		if (running?.id === this.call?.id) return;
		const before = this.call;
		this.call = null;
		if (running) {
			const { id, noteId: recordingNoteId, startedAt } = running;
			const state = { isRecording: true, isSystemAudioRecorded: true, startedAt, recordingNoteId };
			const call: OtherRecording = { id, state };
			// Set before the note is read, so that a start is refused and a stop finds the call
			// while its title is still on the way.
			this.call = call;
			setTroubles(() => []);
			const note = recordingNoteId === null ? null : await this.main.getNote(recordingNoteId);
			// Filled into this call's own object. If another call has taken its place during the
			// await, that one's title isn't touched.
			Object.assign(call.state, { recordingNoteTitle: note?.title, recordingFolderId: note?.folder_id });
		}
		if (before || running) this._show();
	}

	/** Of the running recording's microphone. */
	getMeetingMicAnalyser(): AnalyserNode | null {
		return this.latest?.capture.getMicAnalyser() ?? null;
	}

	/** Only tells the user while another one runs. Resolves once it records, or doesn't. */
	async startRecording(note: RecordedNote): Promise<void> {
		// A recording that is only being transcribed doesn't stand in the way of a new one.
		if (this.latest?.recording.isStoppable || this.call) return this._refuse(note);
		hydrateFromLocalStorage(); // another window may have changed the settings just now
		const recording = new Recording(note, (changed) => {
			// An older recording goes on changing while it is transcribed. Only the latest may
			// write to the store.
			if (changed === this.latest?.recording) this._show();
		});
		// The capture's callback needs it before it exists. It is filled in further down, and
		// stays undefined when nothing is streamed.
		let words: LiveWords | undefined;
		const capture = new SessionCapture(this.main, recording, new Microphone(this.settings), {
			onStreaming: (attendee) => words?.expect(attendee),
			onSystemAudio: () => {
				this._show();
				this._announce(recording);
			},
			onError: (trouble) => {
				// A trouble of the same title is taken out first, so one that comes back is listed
				// once, at the end.
				setTroubles((others) => [...others, trouble], trouble.title);
				showError(trouble);
			},
			onRecovered: (title) => setTroubles((others) => others, title),
		});
		// Has to be read before `latest` is replaced, or the new recording would wait for its own
		// release.
		const before = this.latest?.recording;
		this.latest = { recording, capture };
		useMeetingRecordingStore.setState({ error: null, troubles: [] });
		this._show();
		logger.info("Meeting transcription starting...", undefined, "meeting");
		// Also when it never began: a planned meeting counts as being recorded until then.
		recording.hold(() =>
			tell("The recording notice could not be closed", this.main.notifyRecordingStopped()),
		);
		const follow =
			(isGone: boolean) =>
			({ id }: { id: number }) => {
				if (id === note.noteId) recording.followNote(isGone);
			};
		// Both go by the note's id: its deletion marks the note as gone, and an added note with
		// the same id makes it present again.
		recording.holdForWords(this.main.onNoteDeleted(follow(true)));
		recording.holdForWords(this.main.onNoteAdded(follow(false)));
		const announcement = new AbortController();
		// A stop cuts the spoken notice short instead of waiting for its end.
		recording.hold(() => announcement.abort());
		// The main process knows one recording of each window: the end of the one before may not come later.
		await Promise.all([announceRecordingAloud(announcement.signal), before?.released]);
		// A stop may have come during the notice or while the one before was closing. Nothing is
		// opened then.
		if (!recording.advance("announced")) return;
		try {
			const { noteId, recordingKind: kind } = note;
			const settings = this.settings();
			const streaming = !shouldUseBatchMode(settings, kind)
				? resolveMeetingStreamingOptions(settings)
				: undefined;
			// The words are followed before the capture starts, so that no early segment is missed
			// and onStreaming has somewhere to put the attendee.
			if (streaming) words = await this._followWords(recording);
			await capture.start({ kind, noteId, settings, streaming });
			if (!recording.advance("opened")) return;
			this._announce(recording);
		} catch (error) {
			// If the recording has moved on, for instance by a stop, the error isn't shown and the
			// capture isn't discarded here.
			if (!recording.advance("failed")) return;
			logger.error("Meeting transcription setup failed", { error: errorMessage(error) }, "meeting");
			// When the question about the disk fails it counts as null, so the user still learns
			// that the start failed.
			showError(startError(error, await this.main.getFullDisk().catch(() => null)));
			await capture.discard();
		}
	}

	private _refuse({ noteId }: RecordedNote): void {
		const { recordingNoteId, recordingNoteTitle } = useMeetingRecordingStore.getState();
		if (recordingNoteId === noteId) return; // it is what was asked for
		// An empty title gets the text for untitled notes too, not just a missing one.
		const values = { title: recordingNoteTitle || i18n.t("notes.list.untitledNote") };
		showError({ ...captureError("notes.capture.otherRecording"), code: INTERRUPTED_CODE, values });
	}

	private async _followWords(recording: Recording): Promise<LiveWords> {
		const { noteId } = recording.note;
		const note = await this.main.getNote(noteId);
		// This also ends the words of the recording before it, as the store holds those of one
		// note at a time.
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
		// Our own running recording goes first; the overlay's call is stopped only when there is
		// none.
		if (this.call && !this.latest?.recording.isStoppable) return this.main.stopRunningRecording(this.call.id);
		if (!this.latest) return;
		const { recording, capture } = this.latest;
		// A second stop waits for the same end as the first. In other phases there is nothing left
		// to stop.
		if (!recording.advance("stop")) return recording.phase === "stopping" ? recording.released : undefined;
		// It never came to record, so there is nothing to transcribe and no token is asked for.
		if (recording.phase === "givenUp") return capture.discard();
		const token = await capture.stop();
		recording.advance("closed");
		// Not awaited, since the caller only waits for the recording to end. Without a token there
		// is nothing to transcribe here.
		if (token) inBackground(logger, "Transcribing a recording", this._transcribe(recording, token));
	}

	private async _transcribe(recording: Recording, token: string): Promise<void> {
		const { error, noteId } = await transcribeBatchSession(this.main, {
			token,
			kind: recording.note.recordingKind,
			settings: this.settings(),
			onProgress: (completed, total) => recording.onProgress(completed, total),
		});
		// Comes before the errors are looked at, so that a failed transcription doesn't leave the
		// recording in the transcribing state.
		recording.advance("transcribed");
		// The store holds one error: if the transcription has one as well, it replaces the news
		// that the words went to another note.
		if (noteId !== null && noteId !== recording.note.noteId) showError(movedError());
		if (error) showError(error);
	}

	/** Tells the user, who tells the others; again, when the computer's sound has joined. */
	private _announce(recording: Recording): void {
		// The computer's sound may join while the capture is still opening. That call is dropped,
		// and the one after "opened" reads whether the sound is there.
		if (recording.phase !== "recording") return;
		const { note, isSystemAudioRecorded: systemAudioActive } = recording;
		const notice = { noteId: note.noteId, systemAudioActive, isConversation: true };
		tell("The recording notice could not be shown", this.main.notifyRecordingStarted(notice));
	}

	private _show(): void {
		const recording = this.latest?.recording;
		// A call hides an own recording that is only being transcribed; that one shows again when
		// the call is over.
		if (!recording?.isStoppable && this.call)
			return useMeetingRecordingStore.setState({ ...idle, ...this.call.state });
		if (!recording) return useMeetingRecordingStore.setState(idle);
		const { phase, note, progress, startedAt } = recording;
		useMeetingRecordingStore.setState({
			isAnnouncing: phase === "announcing" || phase === "opening",
			isRecording: phase === "recording",
			startedAt,
			isSystemAudioRecorded: recording.isSystemAudioRecorded,
			isTranscribing: phase === "stopping" || phase === "transcribing",
			recordingNoteId: recording.isNoteGone ? null : note.noteId,
			recordingNoteTitle: note.noteTitle,
			recordingFolderId: note.folderId,
			batchCompletedChunks: progress.completed,
			batchTotalChunks: progress.total,
		});
	}
}

/**
 * The refusal of a second recording rests on this object's fields, so the whole window has to
 * share one.
 */
export const meetingRecorder = new MeetingRecorder(bridge, getSettings);
