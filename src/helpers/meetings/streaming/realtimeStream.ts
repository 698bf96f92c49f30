import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { SpeechService } from "#helpers/speech/streaming/speechService.ts";
import { type ConnectOptions, SpeechSocket } from "#helpers/speech/streaming/speechSocket.ts";
import type { Log } from "#utils/lib/log.ts";
import { levelOf } from "#utils/meetings/micGate.ts";
import { BYTES_PER_SECOND } from "#utils/meetings/missingSilence.ts";

const FIRST_PAUSE_MS = 1000;
const MAX_PAUSE_MS = 30_000;
const QUIET_RMS = 0.003;
/** Between two turns. */
const TURN_PAUSE_MS = 300;
/** Nothing is answered later than that while the line stands. */
const MAX_ANSWER_MS = 10_000;
/** What a service doesn't answer in this time is no speech. */
const MAX_UNANSWERED_MS = 60_000;
/** A line may be lost for so long, and no word is. */
const MAX_HELD_MS = 300_000;

interface Piece {
	pcm: Uint8Array;
	at: number;
	isQuiet: boolean;
}
type Place = [from: number | undefined, to: number | undefined];
const NOTHING = new Uint8Array();
const durationOf = ({ pcm }: Piece) => (pcm.length / BYTES_PER_SECOND) * 1000;

interface StreamNeeds {
	service: SpeechService;
	options: ConnectOptions;
	/** Opened ahead. */
	warm?: SpeechSocket | null;
	onPartial(text: string): void;
	/** The same turn again, when the service corrects it. */
	onTurn(turn: string, text: string, startedAt: number): void;
	/** Some words are lost. */
	onError(error: Error): void;
	log?: Pick<Log, "warn" | "info">;
}

/**
 * One side of a conversation on its way to a service. Lines break: what the service hasn't answered by then is held, and the
 * next line begins with it.
 */
export class RealtimeStream {
	/** By the clock, in milliseconds: words that the service will never say. */
	readonly missing: { from: number; to: number }[] = [];
	private socket: SpeechSocket;
	private unanswered: Piece[] = [];
	/** What the line was sent: when it was said, and where it lies there. */
	private sent: { at: number; startMs: number }[] = [];
	private sentMs = 0;
	/** Taken for noise, since the service has said nothing of it so far. */
	private passedOver: Piece[] = [];
	private readonly answered = new Set<string>();
	/** When the answered turns were begun. */
	private readonly starts: number[] = [];
	private spokeAt = 0;
	private count = 0;
	private pauseMs = FIRST_PAUSE_MS;
	private opensAt = 0;
	/** What was said before was sent again. */
	private resentUntil = 0;
	private isOver = false;

	constructor(private readonly needs: StreamNeeds) {
		this.socket = this._open(needs.warm);
	}
	/** The service listens, or says why it doesn't. */
	get ready(): Promise<void> {
		return this.socket.ready;
	}

	hear(pcm: Uint8Array): void {
		if (this.isOver) return;
		const at = Date.now();
		const isQuiet = levelOf(pcm).rms < QUIET_RMS;
		if (!isQuiet) this.spokeAt = at;
		const piece = { pcm, at, isQuiet };
		this.unanswered.push(piece);
		this._forgetOld(at);
		if (!this.socket.isClosed) this._send(piece);
		else if (at >= this.opensAt) this._reopen();
	}

	/** Its last words are told before this resolves. */
	async finish(): Promise<void> {
		if (this.socket.isClosed && this._hasUnheardSpeech()) this._reopen();
		this.isOver = true;
		const { isCut } = await this.socket.finish();
		const isSilent = Date.now() - this.spokeAt > MAX_ANSWER_MS;
		if (isCut && (!isSilent || this._hasUnheardSpeech())) this._loseLatest();
	}
	end(): void {
		this.isOver = true;
		this.socket.callbacks = {};
		this.socket.close();
	}

	private _send(piece: Piece): void {
		this.sent.push({ at: piece.at - durationOf(piece), startMs: this.sentMs });
		this.sentMs += durationOf(piece);
		this.socket.sendAudio(piece.pcm);
	}
	private _timeAt(ms = -1): number | undefined {
		const piece = this.sent.findLast(({ startMs }) => startMs <= ms);
		return piece && piece.at + ms - piece.startMs;
	}

	private _open(warm?: SpeechSocket | null): SpeechSocket {
		this.sent = [];
		this.sentMs = 0;
		const { service, options, log = debugLogger } = this.needs;
		const socket = warm ?? new SpeechSocket(service, options);
		const name = ++this.count;
		socket.callbacks = {
			onPartialTranscript: (text) => this.needs.onPartial(text),
			onTurn: (turn, text, startedAt, { startMs, endMs }) =>
				this._answer(`${name}:${turn}`, text, startedAt, [this._timeAt(startMs), this._timeAt(endMs)]),
			onError: (error, isTurnLost) => {
				log.warn(`${service.name}: ${error.message}`, undefined, "meeting");
				if (!isTurnLost) return; // what isn't answered is sent again
				this._loseLatest();
				this.needs.onError(error);
			},
		};
		void socket.closed.then(() => {
			if (this.isOver) return;
			this.opensAt = Date.now() + this.pauseMs;
			this.pauseMs = Math.min(2 * this.pauseMs, MAX_PAUSE_MS);
		});
		return socket;
	}
	private _reopen(): void {
		this.socket = this._open();
		for (const piece of this.passedOver.splice(0)) this._lose(piece); // nobody may have heard it
		this.resentUntil = Date.now();
		for (const piece of this.unanswered) this._send(piece);
	}

	/** `place`: from when to when it was said by its place in the sound, which may have been sent much later. */
	private _answer(turn: string, text: string, startedAt: number, [saidAt, endedAt]: Place): void {
		if (this.answered.has(turn)) return this.needs.onTurn(turn, text, startedAt);
		this.answered.add(turn);
		this.pauseMs = FIRST_PAUSE_MS; // a service may also take a line only to close it
		this.passedOver = [];
		if (saidAt !== undefined) this.unanswered = this.unanswered.filter(({ at }) => at > saidAt);
		const first = this.unanswered.find(({ isQuiet }) => !isQuiet);
		const isResent = first !== undefined && first.at < this.resentUntil;
		if (endedAt === undefined) this.unanswered.splice(0, this._findPause(isResent));
		else this.unanswered = this.unanswered.filter(({ at }) => at > endedAt);
		const start = saidAt ?? (isResent ? first.at : startedAt);
		this.starts.push(start);
		this.needs.onTurn(turn, text, start);
	}
	/** Where the answered turn ends: what is sent again is answered much later than it was said. */
	private _findPause(isResent: boolean): number {
		const pieces = this.unanswered;
		const hasBegun = pieces.findIndex(({ isQuiet }) => !isQuiet);
		let [quietMs, last] = [0, pieces.length];
		for (let index = Math.max(0, hasBegun); index < pieces.length; index++) {
			quietMs = pieces[index]!.isQuiet ? quietMs + durationOf(pieces[index]!) : 0;
			if (quietMs < TURN_PAUSE_MS) continue;
			last = index;
			if (isResent) break;
		}
		return last;
	}

	/** From the beginning of a line on, so that no word will stand there twice. */
	private _loseLatest(): void {
		const to = Date.now();
		this._miss(this.starts.findLast((start) => start <= to - MAX_ANSWER_MS) ?? 0, to);
	}
	private _lose({ at, isQuiet }: Piece): void {
		if (!isQuiet) this._miss(at - TURN_PAUSE_MS, at);
	}
	private _miss(from: number, to: number): void {
		const last = this.missing.at(-1);
		if (last && from <= last.to) Object.assign(last, { from: Math.min(from, last.from), to });
		else this.missing.push({ from, to });
	}
	private _hasUnheardSpeech(): boolean {
		return [...this.passedOver, ...this.unanswered].some(({ isQuiet }) => !isQuiet);
	}
	private _forgetOld(now: number): void {
		while (this.sent[0] && this.sent[0].at < now - MAX_HELD_MS) this.sent.shift();
		const { isReady, isClosed } = this.socket;
		const isHeard = isReady && !isClosed;
		const since = now - (isHeard ? MAX_UNANSWERED_MS : MAX_HELD_MS);
		while (this.unanswered[0] && this.unanswered[0].at < since) {
			const old = this.unanswered.shift()!;
			if (!isHeard) this._lose(old);
			else if (!old.isQuiet) this.passedOver.push({ ...old, pcm: NOTHING });
		}
	}
}
