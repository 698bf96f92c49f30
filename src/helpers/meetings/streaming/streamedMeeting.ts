/*
 * Takes the sound of a running conversation to an ear and the recognised turns to the note.
 * Microphone sound passes through MicPath first, while system sound goes to the echo detector, the
 * canceller and the ear. Turns come back through `_hearLine`, wait in FinalSegments and leave
 * through `_tell`, where their times are converted by the clock. After `leave` no more sound is
 * taken, though late turns still arrive; `finish` drains these stages in order and reports what
 * was not heard.
 */
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { RunningTranscript } from "#helpers/meetings/capture/pageRecordings.ts";
import type { MissingWords } from "#helpers/meetings/capture/sessionFiles.ts";
import type { StreamedTranscript } from "#helpers/meetings/capture/transcribeRecording.ts";
import type { MeetingSegmentEvent } from "#types/meetings.ts";
import type { CaptureSource } from "#types/transcript.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import type { HeardLine } from "#utils/meetings/duplicateMicLines.ts";
import { MeetingEchoLeakDetector } from "#utils/meetings/echoLeakDetector.ts";
import { findUntold } from "#utils/meetings/spokenOver.ts";
import { WakingClock } from "#utils/meetings/wakingClock.ts";
import { FinalSegments } from "./finalSegments.ts";
import type { EarSurroundings } from "./meetingEars.ts";
import { type Canceller, MicPath } from "./micPath.ts";
import type { HeardTurn, SpeechEar } from "./speechEar.ts";
import type { StreamedLines } from "./streamedLines.ts";

/**
 * Both sides with an open end; `finish` puts the moment after leaving in place of `from`.
 */
const EVERYTHING = (["mic", "system"] as const).map((source) => ({
	source,
	from: 0,
	to: Number.MAX_SAFE_INTEGER,
}));

interface MeetingNeeds {
	startedAt: number;
	canceller: Canceller;
	createEar(surroundings: EarSurroundings): SpeechEar;
	lines: StreamedLines;
	/** The window that shows it, and whoever else listens. */
	tell(event: MeetingSegmentEvent): void;
	onError(error: Error): void;
	onEnd(): void;
	log?: Log;
}

/** One conversation that is transcribed while it runs, from its sound to the lines in its note. */
export class StreamedMeeting implements RunningTranscript {
	private readonly detector = new MeetingEchoLeakDetector();
	private readonly ear: SpeechEar;
	private readonly mic: MicPath;
	private readonly finals: FinalSegments;
	private readonly heard = new Map<string, HeardLine>();
	private readonly clock = new WakingClock();
	private isOver = false;
	private leftAt: number | null = null;
	/**
	 * Infinite until `finish` sets it, so that it limits no turn while the conversation runs.
	 */
	private endedAt = Number.POSITIVE_INFINITY;
	private ending: Promise<void> | undefined;

	constructor(private readonly needs: MeetingNeeds) {
		const { canceller, startedAt, createEar, log } = needs;
		const { detector } = this;
		// The ear comes first because FinalSegments needs its `holdbackMs`. Its callbacks
		// therefore look up `this.finals` when they are called, and must not be called before the
		// constructor has set it.
		this.ear = createEar({
			detector,
			onPartial: (source, text) => this.finals.partial(source, text),
			onLine: (turn) => this._hearLine(turn),
			onError: needs.onError,
		});
		const tell = (event: MeetingSegmentEvent) => this._tell(event);
		const { holdbackMs } = this.ear;
		this.finals = new FinalSegments({ detector, startedAt, holdbackMs, tell, log });
		const onSound = (pcm: Uint8Array, isMuted: boolean, at?: number) => {
			// MicPath may hand over sound after the conversation was left, when the ear is already
			// finishing.
			if (this.leftAt === null) this.ear.hear(pcm, "mic", isMuted, at);
		};
		this.mic = new MicPath({ canceller, detector, onSound, log });
	}
	get ready(): Promise<void> {
		return this.ear.ready;
	}

	hear(source: CaptureSource, pcm: Uint8Array): void {
		if (this.isOver || this.leftAt !== null) return;
		const lastTime = this.clock.tick();
		// A time here means that the clock went back. Later times would no longer fit the earlier
		// ones, so the ear is left as of the last good time.
		if (lastTime !== null) {
			this.needs.onError(new Error("The computer's clock was set back"));
			return this.leave(lastTime);
		}
		if (source === "mic") return this.mic.hear(pcm);
		this.detector.recordSystemChunk(pcm);
		this.mic.hearSystem(pcm);
		this.ear.hear(pcm, "system", false);
	}
	/** What is said from now on is recognised from the recording, as when the user has chosen somebody else to hear them. */
	leave(at = Date.now()): void {
		// The first moment counts; leaving again doesn't move it.
		this.leftAt ??= at;
		inBackground(this.needs.log ?? debugLogger, "The end of a line", () => this._finishEar());
	}
	private _finishEar(): Promise<void> {
		// `leave` and `finish` may both come here, and share one promise so that the ear is
		// finished once.
		this.ending ??= this.ear.finish();
		return this.ending;
	}
	/**
	 * A known id is a correction: the old line is retracted and the new one keeps its timestamp.
	 * Empty text just takes the old line back. The same text again changes nothing.
	 */
	private _hearLine({ id, source, text, startedAt, endedAt = Date.now() }: HeardTurn): void {
		const before = this.heard.get(id);
		if (before?.text === text) return;
		if (before) this.finals.retract(before);
		const latest = Math.min(this.leftAt ?? this.endedAt, this.endedAt); // nobody has heard what began after that
		// Keeps the start within the recording: with a start at 1000 and leaving at 5000, a turn
		// from 800 is set to 1000 and one from 5200 to 5000.
		const beganAt = Math.max(this.needs.startedAt, Math.min(startedAt, latest));
		const line = { source, text, timestamp: before?.timestamp ?? beganAt, endedAt };
		// `heard` and `finals` must get the same object, since `_findUntold` looks it up there by
		// identity.
		this.heard.set(id, line);
		if (text) this.finals.add(line);
	}
	private _tell(event: MeetingSegmentEvent): void {
		if (this.isOver) return;
		const { timestamp } = event;
		const told = timestamp === undefined ? event : { ...event, timestamp: this.clock.at(timestamp) };
		this.needs.lines.hear(told);
		this.needs.tell(told);
	}

	async finish(endedAt: number): Promise<StreamedTranscript> {
		const { lines } = this.needs;
		this.endedAt = endedAt;
		try {
			// The order matters: the microphone's path may still yield sound for the ear, the ear
			// tells its last turns before it resolves, and the forced flush releases what is held
			// back.
			await this.mic.finish();
			await this._finishEar();
			this.finals.flush({ force: true });
			const { leftAt } = this;
			// Left at 5000, both sides are missing from 5001 on, and the recording has to supply
			// them.
			const unheard = leftAt === null ? [] : EVERYTHING.map((part) => ({ ...part, from: leftAt + 1 }));
			const missing = [...this.ear.missing, ...this._findUntold(), ...unheard].map(
				({ source, from, to }): MissingWords => ({
					source,
					from: this.clock.at(from),
					to: this.clock.at(to),
				}),
			);
			return { segments: [...lines.lines], missing, isStored: lines.write() };
		} finally {
			this.end();
		}
	}
	/** With the others' voices in the room, not even a line that is an echo tells whether the user spoke, too. */
	private _findUntold(): MissingWords[] {
		// Told are the microphone's lines that `finals` has kept, untold those it hasn't.
		// Corrections to empty text count as neither.
		const spans = (isTold: boolean) =>
			[...this.heard.values()]
				.filter((line) => line.source === "mic" && line.text && this.finals.lines.includes(line) === isTold)
				.map(({ timestamp: from, endedAt: to }) => ({ from, to }));
		const untold = findUntold(this.detector.micStretches.list, spans(true), spans(false));
		return untold.map((span) => ({ source: "mic", ...span }));
	}
	discard(): void {
		// Before `end`, which writes whatever lines are left.
		this.needs.lines.discard();
		this.end();
	}
	end(): void {
		if (this.isOver) return;
		this.needs.lines.write();
		// Set before the parts are ended, so that `_tell` drops anything they still send.
		this.isOver = true;
		this.finals.end();
		this.ear.end();
		inBackground(this.needs.log ?? debugLogger, "Ending echo cancellation", () => this.mic.end());
		this.needs.onEnd();
	}
}
