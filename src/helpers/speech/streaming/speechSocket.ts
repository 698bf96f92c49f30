import { WebSocket } from "ws";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { rememberRefusal } from "#shell/messages/serverReplies.ts";
import { findSystemTunnel } from "#shell/messages/systemTunnel.ts";
import { isSecureEndpoint } from "#utils/app/secureEndpoint.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { joinTexts } from "#utils/speech/joinTexts.ts";
import { HeardTurns, type TurnId } from "./heardTurns.ts";
import type {
	Dialogue,
	Frame,
	HeardWords,
	SessionOptions,
	SpeechNews,
	SpeechService,
} from "./speechService.ts";

export interface ConnectOptions extends SessionOptions {
	/** The user's own key, or what was issued for a session. Asked for each connection that is opened. */
	getToken(): string | Promise<string>;
	/** It opened nothing, or the next connection needs a new one. */
	forgetToken?(): void;
}
export interface SpeechResult {
	text: string;
	/** Seconds, as the service counts them. */
	audioDuration?: number;
	/** The service didn't hear or answer everything: words may be missing. */
	isCut?: true;
}
export interface SpeechCallbacks {
	/** What is being said; it replaces what came before. */
	onPartialTranscript?: (text: string) => void;
	/** All that was said so far, and when the newest turn was begun. */
	onFinalTranscript?: (text: string, startedAt: number) => void;
	/** A turn that is over; again, when the service corrects it. */
	onTurn?: (
		turn: TurnId,
		text: string,
		startedAt: number,
		place: Pick<HeardWords, "startMs" | "endMs">,
	) => void;
	/** With a lost connection, too. `isTurnLost`: the service can't say what it has heard. */
	onError?: (error: Error, isTurnLost?: boolean) => void;
	/** The service has ended the session by itself. */
	onSessionEnd?: (result: SpeechResult) => void;
}

const NORMAL_CLOSURES = [1000, 1005];
/** After a change of network a line may take sound for a quarter of an hour without anybody at its end. */
const PING_MS = 10_000;

/**
 * One connection to a service, from the first attempt to its end. It takes sound from the first moment and sends it as
 * soon as the service listens. Whoever has let go of it takes its callbacks away.
 */
export class SpeechSocket {
	callbacks: SpeechCallbacks = {};
	readonly heard = new HeardTurns();
	/** Settles once: the service listens, or never will. */
	readonly ready: Promise<void>;
	readonly closed: Promise<void>;
	sessionId: string | null = null;
	audioBytesSent = 0;
	isReady = false;
	isClosed = false;
	/** The service has said something of the sound. */
	hasAnswered = false;
	private isEnding = false;
	private isCut = false;
	private audioDuration: number | undefined;
	private socket: WebSocket | null = null;
	private readonly dialogue: Dialogue;
	private waiting: Frame[] = [];
	private readonly limit: NodeJS.Timeout;
	private keepAlive: NodeJS.Timeout | undefined;
	private pings: NodeJS.Timeout | undefined;
	private onReady = () => {};
	private onFailed = (_error: Error) => {};
	private onClosed = () => {};

	constructor(
		private readonly service: SpeechService,
		readonly options: ConnectOptions,
	) {
		this.dialogue = service.open(options, this.heard);
		this.ready = new Promise((resolve, reject) => {
			this.onReady = resolve;
			this.onFailed = reject;
		});
		this.ready.catch(() => {}); // nobody may be waiting for it
		this.closed = new Promise((resolve) => {
			this.onClosed = resolve;
		});
		const tooLate = () => this._lose(new Error(`${service.name} connection timeout`));
		this.limit = setTimeout(tooLate, service.connectMs);
		void this._open();
	}

	private async _open(): Promise<void> {
		const { service, options } = this;
		try {
			const token = await options.getToken();
			if (this.isClosed) return;
			if (!token) throw new Error("Streaming token is required");
			const url = new URL(service.url);
			url.search = new URLSearchParams(service.query(options, token)).toString();
			if (!isSecureEndpoint(url.href.replace(/^ws/, "http"))) throw new Error(`${url.host} isn't protected`);
			const socket = new WebSocket(url, {
				headers: service.headers(token),
				perMessageDeflate: false,
				createConnection: url.protocol === "wss:" ? findSystemTunnel(url.hostname) : undefined,
			});
			this.socket = socket;
			socket.on("open", () => service.isReadyWhenOpen && this._listen());
			socket.on("message", (data) => this._read((data as Buffer).toString()));
			socket.on("error", (error) => this._lose(error));
			socket.on("close", (code) => this._onClose(code));
		} catch (error) {
			this._lose(error instanceof Error ? error : new Error(errorMessage(error)));
		}
	}

	/** Answers whether the service hears it. */
	sendAudio(pcm: Uint8Array): boolean {
		if (this.isClosed) this.isCut = true;
		if (this.isClosed || this.isEnding) return false;
		clearInterval(this.keepAlive);
		this.audioBytesSent += pcm.length;
		this._send(this.dialogue.sound(pcm));
		return true;
	}
	endTurn(): void {
		if (!this.isEnding) this._send(this.dialogue.endTurn?.() ?? []);
	}
	private _send(frames: Frame[]): void {
		if (this.isClosed) return;
		if (!this.isReady) this.waiting.push(...frames);
		else for (const frame of frames) this._write(frame);
	}
	private _write(frame: Frame): void {
		this.socket?.send(frame instanceof Uint8Array ? frame : JSON.stringify(frame));
	}

	private _listen(): void {
		if (this.isReady || this.isClosed) return;
		this.isReady = true;
		clearTimeout(this.limit);
		this._watchLine();
		const { keepAlive } = this.dialogue;
		if (keepAlive && this.audioBytesSent === 0) {
			const show = () => this._write(keepAlive.frame());
			show();
			this.keepAlive = setInterval(show, keepAlive.everyMs);
		}
		this._send(this.waiting.splice(0));
		this.onReady();
	}

	private _watchLine(): void {
		let isAlive = true;
		this.socket?.on("pong", () => {
			isAlive = true;
		});
		this.pings = setInterval(() => {
			if (!isAlive) return this._lose(new Error("Connection lost (no answer)"));
			isAlive = false;
			this.socket?.ping();
		}, PING_MS);
	}

	private _read(message: string): void {
		if (this.isClosed) return;
		let news: SpeechNews;
		try {
			news = this.dialogue.read(JSON.parse(message));
		} catch (error) {
			const text = `${this.service.name} message parse error`;
			debugLogger.error(text, { error: errorMessage(error) }, "streaming");
			return;
		}
		if (news.sessionId) this.sessionId = news.sessionId;
		if (news.reply) this._write(news.reply);
		if (news.isReady) this._listen();
		if (news.words) this._hear(news.words);
		if (news.error) {
			this.isCut = true;
			rememberRefusal(news.error);
			this.callbacks.onError?.(new Error(news.error), news.words !== undefined);
		}
		if (news.end) this._end(news.end);
		else if (this.isEnding && this.dialogue.isAnswered?.()) this.close();
	}
	private _hear({ turn, text, isFinal, startedAt = Date.now(), ...place }: HeardWords): void {
		this.hasAnswered = true;
		const heard = this.heard.hear(turn, text, isFinal, startedAt);
		if (!text.trim()) return;
		if (!isFinal) return this.callbacks.onPartialTranscript?.(text);
		const since = heard.startedAt ?? startedAt;
		this.callbacks.onTurn?.(turn, text, since, place);
		this.callbacks.onFinalTranscript?.(joinTexts(this.heard.finals), since);
	}
	private _end({ audioDuration }: { audioDuration?: number }): void {
		this.audioDuration = audioDuration;
		this.callbacks.onSessionEnd?.(this._result());
		this.close();
	}

	/** Has the service say all that it has heard, and closes. What it doesn't say in time is missing. */
	async finish(limitMs = this.service.endMs): Promise<SpeechResult> {
		if (!this.isClosed && this.audioBytesSent > 0) {
			this._send(this.dialogue.end());
			this.isEnding = true;
			await within(limitMs, Promise.race([this.ready, this.closed]));
			if (this.isReady) await within(limitMs, this.closed);
			if (!this.isClosed) {
				this.isCut = true;
				debugLogger.warn(`${this.service.name} didn't answer in time`, {}, "streaming");
			}
		}
		this.close();
		return this._result();
	}
	private _result(): SpeechResult {
		const { audioDuration } = this;
		return {
			text: this.heard.everything,
			...(audioDuration !== undefined && { audioDuration }),
			...(this.isCut && { isCut: true }),
		};
	}

	private _onClose(code: number): void {
		if (this.isClosed) return;
		const isAnswered = this.dialogue.isAnswered?.() ?? NORMAL_CLOSURES.includes(code);
		if (this.isEnding && this.isReady && isAnswered) this.close();
		else
			this._lose(
				new Error(
					this.isReady ? `Connection lost (code: ${code})` : `WebSocket closed before ready (code: ${code})`,
				),
			);
	}
	private _lose(error: Error): void {
		if (this.isClosed) return;
		this.isCut = true;
		const { isReady, isEnding } = this;
		if (!isReady) this.options.forgetToken?.();
		this.close(error);
		if (isReady && !isEnding) this.callbacks.onError?.(error);
	}
	close(reason = new Error("The connection was given up")): void {
		if (this.isClosed) return;
		this.isClosed = true;
		clearTimeout(this.limit);
		clearInterval(this.keepAlive);
		clearInterval(this.pings);
		this.socket?.close();
		this.onFailed(reason); // says nothing once it was ready
		this.onClosed();
	}
}

async function within(limitMs: number, event: Promise<unknown>): Promise<void> {
	let timer: NodeJS.Timeout | undefined;
	const tooLate = new Promise((resolve) => {
		timer = setTimeout(resolve, limitMs);
	});
	await Promise.race([event.catch(() => {}), tooLate]);
	clearTimeout(timer);
}
