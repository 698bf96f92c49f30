/*
 * Takes a meeting from an optional line opened ahead, through a start that ties a new streamed
 * meeting to a recording token, to a stop that has the recording transcribed and returns its text.
 * Sound is written under the token of the latest meeting, and what is heard comes back through the
 * callbacks built in `_create`, which pass it to the page and to the live call transcriber.
 * `latest` is the state that joins these steps. Since an older meeting can still be finishing
 * while a newer one runs, the callbacks for segments and for the end check it before they act.
 */
import { setTimeout as pause } from "node:timers/promises";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { PageRecordings } from "#helpers/meetings/capture/pageRecordings.ts";
import type { RecordingRows } from "#helpers/meetings/capture/recordingRows.ts";
import type { SystemAudioPlan } from "#helpers/meetings/capture/systemAudioPlan.ts";
import type { LiveCallTranscriber } from "#helpers/meetings/live/liveCallTranscriber.ts";
import type { SpeechInForce } from "#helpers/speech/speechInForce.ts";
import { NO_KEY_CODE } from "#helpers/speech/streaming/streamingCredentials.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import { resolveOneOnOneOtherParticipant } from "#helpers/transcript/oneOnOne.ts";
import { sendEvent } from "#helpers/windows/sendEvent.ts";
import type {
	BatchTranscriptionOptions,
	MeetingStartOptions,
	MeetingStreamingOptions,
	OneOnOneAttendee,
} from "#types/meetings.ts";
import type { SystemAudioMode, SystemAudioStrategy } from "#types/platform.ts";
import type { Failure, Result } from "#types/result.ts";
import type { ShellPage } from "#types/shell.ts";
import type { CaptureSource } from "#types/transcript.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import { describeStreamingEngine } from "#utils/meetings/describeEngine.ts";
import { segmentsToTranscript } from "#utils/meetings/recordingSegments.ts";
import { existingSegmentsFromNoteTranscript } from "#utils/transcript/storedTranscript.ts";
import { type EarNeeds, isSupported, MeetingEars } from "./meetingEars.ts";
import type { Canceller } from "./micPath.ts";
import { type NoteBefore, StreamedLines } from "./streamedLines.ts";
import { StreamedMeeting } from "./streamedMeeting.ts";

const scope = "meeting";
/** Nobody waits longer for a service before they are recorded. */
const READY_LIMIT_MS = 1500;
/**
 * Both `prepare` and `start` answer with this while a start is in progress, instead of queueing
 * the second request.
 */
const BUSY: Failure = { success: false, error: "Operation in progress" };
const refuse = (provider: string): Failure => ({
	success: false,
	error: `Unsupported provider: ${provider}`,
});

/**
 * The same object is handed whole to `MeetingEars`, which is why this extends what the ears need.
 */
interface TranscriptionNeeds extends EarNeeds {
	pageRecordings: Pick<
		PageRecordings,
		"open" | "transcribeRunning" | "write" | "startSystemCapture" | "transcribe" | "discard"
	>;
	recordingRows: Pick<RecordingRows, "changeTranscript">;
	systemAudioPlan: Pick<SystemAudioPlan, "getSystemAudioAccess">;
	liveCallTranscriber: Pick<
		LiveCallTranscriber,
		"beginStreaming" | "relayFinal" | "relayRetract" | "endStreaming"
	>;
	databaseManager: EarNeeds["databaseManager"] &
		Pick<DatabaseManager, "getNote" | "getGoogleAccounts" | "getSpeakerMappings" | "isLiveNote">;
	/** Each meeting has its own: the last one may still be at its end. */
	createCanceller(): Canceller;
	speechInForce: Pick<SpeechInForce, "onChange" | "isListening">;
}
type Started = Result<{
	systemAudioMode: SystemAudioMode;
	systemAudioStrategy: SystemAudioStrategy;
	/**
	 * Null when the meeting has no note.
	 */
	oneOnOneAttendee: OneOnOneAttendee | null;
}>;

/** Whoever hears a recording as a whole, when some of it was missed. */
function recordedBy({ provider, localProvider, localModel, language, mode }: MeetingStreamingOptions) {
	// The local branch leaves out `mode`, the cloud branch the local model's fields. A cloud
	// provider loses the suffix "-realtime", but only at the end of its name: "abc-realtime"
	// becomes "abc", while "abc" stays as it is.
	const options: BatchTranscriptionOptions =
		provider === "local"
			? { provider, localProvider, localModel, language }
			: { provider: "cloud", mode, cloudProvider: provider.replace(/-realtime$/, ""), language };
	return options;
}

/** Recordings that are transcribed while they run. One begins at a time; those before it may still be at their end. */
export class MeetingTranscription {
	/**
	 * Null before the first start, after `stop` and once the latest meeting has ended. Token and
	 * meeting are set together, so sound can't go to one recording while events are judged by
	 * another.
	 */
	private latest: { token: string; meeting: StreamedMeeting } | null = null;
	/**
	 * Set in `start` before its first await and cleared in its `finally`, so neither an early
	 * failure nor a late one leaves it set.
	 */
	private isStarting = false;
	private readonly ears: MeetingEars;
	private readonly log: Log;

	constructor(private readonly needs: TranscriptionNeeds) {
		this.ears = new MeetingEars(needs);
		this.log = needs.log ?? debugLogger;
		// A line opened ahead belongs to the speech settings of that moment, so a change closes it
		// rather than letting the next meeting take it.
		needs.speechInForce.onChange(() => this.ears.close());
	}

	/** Opens a line ahead, so that the next start needs no handshake. Answers whether there was one. */
	async prepare(options: MeetingStreamingOptions): Promise<Result<{ alreadyPrepared?: true }>> {
		if (!isSupported(options.provider)) return refuse(options.provider);
		// A running start works with the same ears, so no line is prepared beside it.
		if (this.isStarting) return BUSY;
		try {
			const wasOpen = await this.ears.prepare(options);
			// Spreading `false` adds nothing, so the field is absent, not false, when the line is
			// new.
			return { success: true, ...(wasOpen && { alreadyPrepared: true }) };
		} catch (error) {
			this.log.error("Meeting transcription prepare error", { error: errorMessage(error) }, scope);
			return { success: false, error: errorMessage(error) };
		}
	}
	/** No meeting will begin after all. */
	cancel(): { success: true } | { success: false; reason: "recording-active" } {
		// The ears are left alone while a recording runs; the caller learns why from `reason`.
		if (this.latest) return { success: false, reason: "recording-active" };
		this.ears.close();
		return { success: true };
	}

	/**
	 * Sound counts from now on; resolves once somebody hears it. `token` names a recording that is open already: its window
	 * ends it, also when this fails.
	 */
	async start(page: ShellPage, options: MeetingStartOptions): Promise<Started> {
		const { provider, noteId = null, token: given } = options;
		if (!isSupported(provider)) return refuse(provider);
		if (this.isStarting) return BUSY;
		// From here until `latest` is set nothing is awaited, so no other call can come in between
		// and see a half-made meeting.
		this.isStarting = true;
		let token = given;
		try {
			// A recording is opened only if the caller brought no token. `given` stays unchanged,
			// so that the error path can tell whose recording it is.
			token ??= this._open(page, options);
			const note = noteId === null ? null : this.needs.databaseManager.getNote(noteId);
			const oneOnOneAttendee =
				note && resolveOneOnOneOtherParticipant(this.needs.databaseManager, note.participants);
			// Lines the note already has are handed to the new meeting, so it begins with them and
			// not with an empty transcript.
			const before = existingSegmentsFromNoteTranscript(note?.transcript);
			const meeting = this._create(page, options, { before, attendee: oneOnOneAttendee });
			// The meeting must be accepted by the recording before it becomes `latest`. If the
			// token is refused, the meeting is ended here, since no recording will do it.
			if (!this.needs.pageRecordings.transcribeRunning(token, meeting)) {
				meeting.end();
				throw new Error("Invalid session token");
			}
			this.latest = { token, meeting };
			const engine = describeStreamingEngine(options);
			this.needs.liveCallTranscriber.beginStreaming({ noteId, startedAt: Date.now(), engine });
			// Asked before the wait for the service, so that both run at the same time.
			const asked = this.needs.systemAudioPlan.getSystemAudioAccess();
			// A missing key, or a meeting that is no longer the latest, is thrown on and makes the
			// start fail if it happens within the limit. Other errors only send an event to the
			// page, and the start succeeds.
			const listening = meeting.ready.catch((error: unknown) => {
				if (errorCode(error) === NO_KEY_CODE || this.latest?.meeting !== meeting) throw error;
				// The line is tried again, and what it misses is heard at the end.
				sendEvent(page, "meeting-transcription-error", errorMessage(error));
			});
			// With a service ready after 400 ms the race ends at 400; with one that needs 4000 it
			// ends at 1500 and the start succeeds without it. The access answer has no such limit.
			// A rejection after the race is settled changes nothing, and is still handled by it.
			const [{ mode, strategy = "unsupported" }] = await Promise.all([
				asked,
				Promise.race([listening, pause(READY_LIMIT_MS)]),
			]);
			return { success: true, systemAudioMode: mode, systemAudioStrategy: strategy, oneOnOneAttendee };
		} catch (error) {
			this.log.error("Meeting transcription start error", { error: errorMessage(error) }, scope);
			// Only a recording opened in this call is discarded; one that was given is left to its
			// window.
			if (token && !given) await this.needs.pageRecordings.discard(token);
			return { success: false, error: errorMessage(error) };
		} finally {
			this.isStarting = false;
		}
	}

	/** For the recording that was started last. */
	send(buffer: Uint8Array, source: CaptureSource): void {
		// Sound that comes before a start or after a stop is dropped without an error.
		if (this.latest) this.needs.pageRecordings.write({ token: this.latest.token, source, buffer });
	}

	/** The note has the last words before this answers. */
	async stop(): Promise<Result<{ transcript: string; diarizationSessionId: string }>> {
		const { latest } = this;
		// Cleared before the await: later sound is no longer written, a second stop gets an empty
		// transcript, and a new meeting can start while this one finishes.
		this.latest = null;
		const diarizationSessionId = `diar-${Date.now()}`;
		if (!latest) return { success: true, transcript: "", diarizationSessionId };
		const heard = await this.needs.pageRecordings.transcribe({ token: latest.token });
		// The failure is passed on as it is. `latest` stays null, so calling `stop` again doesn't
		// repeat the attempt.
		if (!heard.success) return heard;
		return { success: true, transcript: segmentsToTranscript(heard.segments), diarizationSessionId };
	}

	private _open(page: ShellPage, options: MeetingStartOptions): string {
		const { pageRecordings } = this.needs;
		const { noteId } = options;
		const transcriptionOptions = recordedBy(options);
		const opened = pageRecordings.open(page, { kind: "meeting", noteId, transcriptionOptions });
		// Thrown so that `start` logs it and turns it into its own failure result.
		if (!opened.success) throw new Error(opened.error);
		const { token } = opened;
		// Not awaited: the token is needed at once, and the start goes on while the computer's
		// sound is being set up.
		inBackground(this.log, "System audio", () => pageRecordings.startSystemCapture(token));
		return token;
	}

	private _create(page: ShellPage, options: MeetingStartOptions, note: NoteBefore): StreamedMeeting {
		const { databaseManager, recordingRows: rows, createCanceller, speechInForce } = this.needs;
		const { liveCallTranscriber: call } = this.needs;
		const { log } = this;
		const { noteId = null } = options;
		const startedAt = Date.now();
		// A meeting with a cloud provider leaves its service as soon as that one may no longer
		// listen; a local one is unaffected. The callback uses `meeting`, declared further down,
		// so it must not run during the subscription itself.
		const stopFollowing = speechInForce.onChange(() => {
			if (options.provider !== "local" && !speechInForce.isListening(options.provider)) meeting.leave();
		});
		// Null counts as latest, because `stop` clears the field while the last words are still
		// coming. Once meeting B has started, A's segments no longer reach the page, and A's end
		// can't end B's live call.
		const isLatest = () => this.latest === null || this.latest.meeting === meeting;
		const meeting: StreamedMeeting = new StreamedMeeting({
			startedAt,
			canceller: createCanceller(),
			lines: new StreamedLines({ rows, databaseManager, noteId, ...note, log }),
			createEar: (news) => this.ears.create(options, news),
			tell: (event) => {
				if (!isLatest()) return; // its note has them all the same
				sendEvent(page, "meeting-transcription-segment", event);
				// An event without its own time gets the start of the meeting.
				const { text, source, timestamp = startedAt } = event;
				// Partial text is shown on the page but not relayed to the call, which gets only
				// finals and retractions.
				if (event.type === "partial") return;
				if (event.type === "final") call.relayFinal({ text, source, timestamp });
				else call.relayRetract({ text, source, timestamp });
			},
			onError: ({ message }) => sendEvent(page, "meeting-transcription-error", message),
			onEnd: () => {
				// Done for older meetings too, before the check, or their subscriptions would stay
				// behind.
				stopFollowing();
				if (!isLatest()) return;
				call.endStreaming();
				this.latest = null;
			},
			log,
		});
		return meeting;
	}
}
