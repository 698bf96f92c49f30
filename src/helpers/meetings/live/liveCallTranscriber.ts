/*
 * Holds one live session at a time and turns what happens to it into numbered updates for the
 * windows. For a recorded call a timer leads to `_tick`, which has `_pass` hear one window of the
 * files and then sets the next timer through `_scheduleAfterPass`; `catchUp` runs the same pass on
 * demand. A streamed call has no passes: its lines come and go through `relayFinal` and
 * `relayRetract`. `isPassing` keeps passes from overlapping, and `next` holds the one timer. What
 * windows and tray should know goes out through `_publish`.
 */
import { LIVE_CALL_CHAT_ENABLED } from "#config/productFeatures.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { MAX_WHISPER_CHUNK_SECONDS } from "#helpers/meetings/capture/sessionChunks.ts";
import type { WithoutEcho } from "#helpers/meetings/capture/withoutEcho.ts";
import { type ChunkNeeds, transcribeBatchChunk } from "#helpers/speech/transcribeBatchChunk.ts";
import type { Broadcasting } from "#helpers/windows/broadcast.ts";
import type { TrayManager } from "#helpers/windows/menus/trayManager.ts";
import type { LiveCallCatchUp, LiveCallEngine, LiveCallSnapshot, LiveCallUpdate } from "#types/liveCall.ts";
import type { BatchOpenOptions, BatchSessionFiles, RecordingKind } from "#types/meetings.ts";
import type { CaptureSource } from "#types/transcript.ts";
import { attempt } from "#utils/lib/attempt.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import { describeBatchEngine } from "#utils/meetings/describeEngine.ts";
import {
	addRange,
	CATCH_UP_MIN_PENDING_SECONDS,
	decideCatchUp,
	lagSeconds,
	MIN_SCHEDULED_TAIL_SECONDS,
	planNextWindow,
	uncoveredGaps,
} from "#utils/meetings/liveCallState.ts";
import { DEFAULT_LIVE_TRANSCRIPT_INTERVAL_SECONDS } from "#utils/settings/clampLiveTranscriptInterval.ts";
import { LiveCallSession } from "./liveCallSession.ts";
import { type HeardWindow, hearWindow } from "./livePass.ts";

/** Between two passes over older parts. */
const BACKFILL_GAP_MS = 1000;
const scope = "live-call";

interface LiveCallNeeds extends ChunkNeeds, Pick<Broadcasting, "broadcastToWindows"> {
	trayManager: Pick<TrayManager, "setLiveCallRecording" | "updateTrayMenu">;
	withoutEcho: WithoutEcho;
	log?: Pick<Log, "warn" | "error">;
}
interface BatchCall extends Omit<BatchSessionFiles, "sessionDir"> {
	/**
	 * Becomes the session's id; `markFinishing` and `endBatch` do nothing when given another one.
	 */
	token: string;
	noteId: number | null;
	kind: RecordingKind;
	live: NonNullable<BatchOpenOptions["live"]>;
}
interface StreamedCall {
	noteId: number | null;
	startedAt: number;
	engine: LiveCallEngine;
}
/** What a service has heard, by wall-clock time. */
interface StreamedLine {
	text: string;
	source: CaptureSource;
	timestamp: number;
}
type PassReason = LiveCallCatchUp["reason"];

/**
 * The transcript that grows while a call runs. It is only looked at: the note gets its lines after the stop. A recording is
 * heard in passes, and only while somebody watches; what a service hears live is relayed.
 */
export class LiveCallTranscriber {
	private session: LiveCallSession | null = null;
	/**
	 * A set, so a page that asks twice counts once and a single `unwatch` removes it.
	 */
	private readonly watchers = new Set<number>();
	private intervalSeconds = DEFAULT_LIVE_TRANSCRIPT_INTERVAL_SECONDS;
	/** Of updates and of lines: both go on from call to call. */
	private revision = 0;
	private lineCount = 0;
	/**
	 * Belongs to the transcriber, not to the session: the pass of a call that has been replaced
	 * still holds back those of the new call until it is over.
	 */
	private isPassing = false;
	/**
	 * The only timer; null once it has fired or been cleared.
	 */
	private next: { timer: NodeJS.Timeout; at: number; isBackfill: boolean } | null = null;
	/**
	 * What the tray was told last, so that it hears of changes only.
	 */
	private toldRecording = false;
	private readonly log: Pick<Log, "warn" | "error">;

	constructor(private readonly needs: LiveCallNeeds) {
		this.log = needs.log ?? debugLogger;
	}

	/** A new call takes over from the last one. */
	beginBatch({ token, noteId, kind, startedAt, micPath, systemPath, live }: BatchCall): void {
		const { transcriptionOptions: options, vadScope: context, onlyIfIdle } = live;
		// With `onlyIfIdle` a new recording gives way to a call that is being recorded, which then
		// goes on untouched.
		if (!LIVE_CALL_CHAT_ENABLED || (onlyIfIdle && this.isRecording())) return;
		const engine = describeBatchEngine(options);
		this._replace(
			new LiveCallSession(
				{ id: token, noteId, kind, startedAt, engine },
				{
					paths: { mic: micPath, system: systemPath },
					maxChunkSeconds: engine.provider === "whisper" ? MAX_WHISPER_CHUNK_SECONDS : undefined,
					// The options stay those the call began with. The signal comes from the
					// session, so stopping the call reaches a request already under way.
					transcribeChunk: (wav, signal) =>
						transcribeBatchChunk(wav, options, { context, signal }, this.needs),
				},
			),
		);
		// With nobody watching no timer is set; `watch` sets it later.
		if (this.watchers.size > 0) this._schedule(0);
	}
	beginStreaming({ noteId, startedAt, engine }: StreamedCall): void {
		if (!LIVE_CALL_CHAT_ENABLED) return;
		// A streamed call brings no token, so its start serves: 1800000000000 gives
		// `stream-1800000000000`.
		const id = `stream-${startedAt}`;
		// The null in place of files marks a streamed call; `endStreaming` and the relays go by
		// it.
		this._replace(new LiveCallSession({ id, noteId, kind: "meeting", startedAt, engine }, null));
	}
	/**
	 * The old timer goes first, or it would fire for the new session. Publishing waits until the
	 * new session is in place, so the tray sees no gap between two recordings.
	 */
	private _replace(session: LiveCallSession): void {
		this._unschedule();
		this.session?.stop("ended", Date.now());
		this.session = session;
		this._publish({ reset: true });
	}

	/** The recording is transcribed for its note from now on. */
	markFinishing(token: string): void {
		if (this.session?.facts.id === token) this._stop(this.session, "finishing");
	}
	endBatch(token: string): void {
		if (this.session?.facts.id === token) this._stop(this.session, "ended");
	}
	endStreaming(): void {
		// Without a session the left side is undefined, not null, so nothing is stopped.
		if (this.session?.recorded === null) this._stop(this.session, "ended");
	}
	private _stop(session: LiveCallSession, status: "finishing" | "ended"): void {
		// Ended is final, while a finishing call may still become ended.
		if (session.status === "ended") return;
		this._unschedule();
		session.stop(status, Date.now());
		this._publish();
	}

	relayFinal({ text, source, timestamp }: StreamedLine): void {
		const { session } = this;
		const words = text.trim();
		// Only a streamed call that still runs takes lines, and blank text adds none.
		if (!session?.isRecording || session.recorded || !words) return;
		session.lastPassAt = Date.now();
		this._publish({ added: session.add([{ text: words, source, timestamp }], () => ++this.lineCount) });
	}
	/** It was said by somebody else, or never, or the user has struck it out. */
	relayRetract({ text, source, timestamp }: Omit<StreamedLine, "timestamp"> & { timestamp?: number }): void {
		const { session } = this;
		// Unlike `relayFinal` this doesn't ask whether the call still runs: a line can be taken
		// back after the end.
		if (!session || session.recorded) return;
		const retracted = session.lines.find(
			(line) => line.source === source && line.timestamp === timestamp && line.text === text.trim(),
		);
		if (!retracted) return;
		// A new array, so the removal doesn't alter a snapshot handed out before.
		session.lines = session.lines.filter((line) => line !== retracted);
		this._publish({ removed: [retracted.id] });
	}

	watch(pageId: number): void {
		this.watchers.add(pageId);
		// A timer already set or a pass under way is left alone, since the pass sets the next
		// timer when it ends.
		if (this.session?.needsPasses && !this.next && !this.isPassing) this._schedule(0);
	}
	unwatch(pageId: number): void {
		this.watchers.delete(pageId);
		if (this.watchers.size > 0) return;
		// A pass in flight isn't aborted: its lines are still published, but `_scheduleAfterPass`
		// then finds no watcher and sets no timer.
		this._unschedule();
		if (this.session) this._publish(); // the countdown to the next pass may still be shown elsewhere
	}

	setIntervalSeconds(seconds: number): void {
		if (seconds === this.intervalSeconds) return;
		this.intervalSeconds = seconds;
		// Counts the new interval from the same rest: going from 10 to 30 s after 4 s of rest
		// leaves 26 s. A timer for an older part stays, as the interval is read again after that
		// pass.
		if (this.nextPassAt !== null && !this.isPassing) this._scheduleAfterPass();
		if (this.session) this._publish();
	}

	/** For a question about the call: what was said last has to be known. */
	async catchUp(): Promise<LiveCallCatchUp> {
		const { session } = this;
		const intervalCall = session?.needsPasses === true;
		const pendingSeconds = intervalCall ? lagSeconds(session.ranges, session.availableSeconds()) : 0;
		const decision = decideCatchUp({ intervalCall, busy: this.isPassing, pendingSeconds });
		if (!decision.run) return { ran: false, reason: decision.reason, snapshot: this.snapshot() };
		// Needs no watcher. Afterwards a timer is set only if somebody watches.
		const reason = await this._pass(CATCH_UP_MIN_PENDING_SECONDS);
		this._scheduleAfterPass(reason === "pending");
		return { ran: reason === "pending", reason, snapshot: this.snapshot() };
	}

	isRecording(): boolean {
		return this.session?.isRecording === true;
	}
	snapshot(): LiveCallSnapshot {
		return { revision: this.revision, meta: this._describe(), segments: this.session?.lines ?? [] };
	}
	private _describe(): LiveCallSnapshot["meta"] {
		const { session, intervalSeconds, nextPassAt } = this;
		if (!session) return { active: false, sessionId: null, intervalSeconds };
		return session.describe({ intervalSeconds, watching: this.watchers.size > 0, nextPassAt });
	}

	/** Those over older parts come so soon that nobody waits for them. */
	private get nextPassAt(): number | null {
		return this.next && !this.next.isBackfill ? this.next.at : null;
	}
	private _schedule(delayMs: number, { isBackfill = false } = {}): void {
		// Read before `_unschedule` clears it. Windows get an update only if the countdown they
		// see has changed; from one older part to the next it stays null.
		const shown = this.nextPassAt;
		this._unschedule();
		const timer = setTimeout(() => {
			this.next = null;
			inBackground(this.log, "The live transcript", this._tick(isBackfill));
		}, delayMs);
		// The timer alone doesn't keep the process running.
		timer.unref();
		this.next = { timer, at: Date.now() + delayMs, isBackfill };
		if (this.nextPassAt !== shown) this._publish();
	}
	private _unschedule(): void {
		clearTimeout(this.next?.timer);
		this.next = null;
	}

	private async _tick(isBackfill: boolean): Promise<void> {
		// Taken before the wait, because another call may have taken over by the time the pass is
		// done; the rest noted below belongs to this one.
		const { session, intervalSeconds } = this;
		// A question's pass is running. `catchUp` normally replaces this timer when it is done.
		if (this.isPassing) return this._schedule(intervalSeconds * 1000);
		const reason = await this._pass(isBackfill ? intervalSeconds : MIN_SCHEDULED_TAIL_SECONDS);
		if (session && reason !== "pending") session.restsSince = Date.now(); // a failure isn't repeated at once
		this._scheduleAfterPass(reason === "pending");
	}
	/** The newest words when they are due; until then older parts, as long as there are some. */
	private _scheduleAfterPass(hasHeard = false): void {
		const { session } = this;
		if (!session?.needsPasses || this.watchers.size === 0) return;
		// Null means that no rest has begun, so the full interval is waited.
		const rested = session.restsSince === null ? 0 : Date.now() - session.restsSince;
		const wait = Math.max(0, this.intervalSeconds * 1000 - rested);
		const available = session.availableSeconds();
		// A gap that ends before the recording does is an older part; one that reaches the end is
		// the newest sound and waits its turn. With 60 s recorded and 50 to 60 heard, the gap from
		// 0 to 50 is due.
		const isBackfillDue =
			hasHeard && uncoveredGaps(session.ranges, available).some(([, to]) => to < available);
		if (isBackfillDue && wait > BACKFILL_GAP_MS) this._schedule(BACKFILL_GAP_MS, { isBackfill: true });
		else this._schedule(wait);
	}

	/**
	 * Hears one window at most. "pending" means that there was something to hear and that it has
	 * been heard.
	 */
	private async _pass(minTailSeconds: number): Promise<PassReason> {
		const { session, intervalSeconds: windowSeconds } = this;
		if (!session?.needsPasses || !session.recorded) return "no_call";
		if (this.isPassing) return "busy";
		const { ranges, recorded, stopped: signal } = session;
		const availableSeconds = session.availableSeconds();
		const plan = planNextWindow({ ranges, availableSeconds, windowSeconds, minTailSeconds });
		if (!plan) return "current";
		const beganAt = Date.now();
		session.status = "transcribing";
		this.isPassing = true;
		this._publish();
		const { startedAt } = session.facts;
		const { withoutEcho } = this.needs;
		// An error thrown on the way becomes a failed window, so `isPassing` is cleared and the
		// code below runs in either case.
		const heard = await hearWindow(session.tracks(), plan, { ...recorded, startedAt, signal, withoutEcho })
			.catch((error: unknown): HeardWindow => {
				const { from, to } = plan;
				return { from, to, lines: [], hasFailed: true, lastError: errorMessage(error) };
			})
			.finally(() => {
				this.isPassing = false;
			});
		// Has to come before the status is set, or a stopped call would be recording again and
		// show its late lines.
		if (signal.aborted) return "ended";
		session.status = "recording";
		session.lastError = heard.lastError;
		const { from, to, lines, hasFailed } = heard;
		// The range isn't added, so this window remains to be heard. If only some pieces failed,
		// the window counts as heard and `lastError` is still shown.
		if (hasFailed) {
			this.log.warn("Live call pass failed", { from, to, error: heard.lastError }, scope);
			this._publish();
			return "failed";
		}
		// The edges really heard, which may lie at a pause before the planned ones; what lies
		// outside them stays uncovered.
		session.ranges = addRange(ranges, from, to);
		session.lastPassAt = Date.now();
		// A pass over an older part leaves the rest as it is, so it doesn't put off the newest
		// words.
		if (plan.kind === "tail")
			session.restsSince = restAfter(beganAt, session.lastPassAt, windowSeconds * 1000);
		this._publish({ added: session.add(lines, () => ++this.lineCount) });
		return "pending";
	}

	/** Each change has the next number, so that a window knows when it has missed one. */
	private _publish({
		reset,
		added = [],
		removed = [],
	}: Omit<Partial<LiveCallUpdate>, "revision"> = {}): void {
		this.revision++;
		this._tellTray();
		this.needs.broadcastToWindows("live-call-updated", {
			revision: this.revision,
			...(reset && { reset }),
			...(added.length > 0 && { added }),
			...(removed.length > 0 && { removed }),
			meta: this._describe(),
		});
	}
	private _tellTray(): void {
		const isRecording = this.isRecording();
		if (isRecording === this.toldRecording) return;
		// Set before the call, so a tray that fails isn't told again with each update.
		this.toldRecording = isRecording;
		attempt(this.log, { failure: "Live call recording hook failed", scope }, () => {
			this.needs.trayManager.setLiveCallRecording(isRecording);
			this.needs.trayManager.updateTrayMenu();
		});
	}
}

/** The next pass begins an interval after this one did, but a slow engine rests as long as it has worked. */
function restAfter(beganAt: number, endedAt: number, intervalMs: number): number {
	const took = endedAt - beganAt;
	// With an interval of 10 s, 3 s of work count as rest and leave 7 s to wait. After 8 s of work
	// only 2 s count, which leaves 8 s. After 12 s the result lies 2 s past the end, and the wait
	// becomes 12 s.
	return endedAt - Math.min(took, intervalMs - took);
}
