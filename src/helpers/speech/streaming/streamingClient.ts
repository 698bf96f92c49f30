import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { SpeechService } from "./speechService.ts";
import {
	type ConnectOptions,
	type SpeechCallbacks,
	type SpeechResult,
	SpeechSocket,
} from "./speechSocket.ts";

/** What recognises while somebody speaks, whichever service it is. */
export interface RealtimeSttClient extends SpeechCallbacks {
	/** Sound is taken from now on. Resolves once the service listens. */
	connect(options: ConnectOptions): Promise<void>;
	/** 16-bit samples, mono. Answers whether they will be heard. */
	sendAudio(pcm: Uint8Array): boolean;
	/** Answers all that was said. `finish`: the service may still say what it has heard. */
	disconnect(finish?: boolean): Promise<SpeechResult>;
	readonly isConnected: boolean;
	/** The turns that are final. */
	readonly completedSegments: readonly string[];
}

export class StreamingClient implements RealtimeSttClient {
	onPartialTranscript: SpeechCallbacks["onPartialTranscript"];
	onFinalTranscript: SpeechCallbacks["onFinalTranscript"];
	onError: SpeechCallbacks["onError"];
	onSessionEnd: SpeechCallbacks["onSessionEnd"];
	private socket: SpeechSocket | null = null;
	/** Until the service has answered on a connection that was opened ahead: it may have died unnoticed. */
	private unproven: { sound: Uint8Array[]; timer: NodeJS.Timeout } | null = null;

	constructor(private readonly service: SpeechService) {}

	/** `warm` was opened ahead. */
	connect(options: ConnectOptions, warm: SpeechSocket | null = null): Promise<void> {
		if (!this.socket || this.socket.isClosed) {
			this._use(warm ?? new SpeechSocket(this.service, options));
			const { answersWithinMs } = this.service;
			if (warm?.isReady && answersWithinMs) {
				const timer = setTimeout(() => this._replaceSilent(options), answersWithinMs);
				this.unproven = { sound: [], timer };
			}
		}
		return this.socket!.ready;
	}
	private _use(socket: SpeechSocket): void {
		this.socket = socket;
		socket.callbacks = this;
	}

	sendAudio(pcm: Uint8Array): boolean {
		if (this.socket?.hasAnswered) this._trust();
		this.unproven?.sound.push(pcm);
		return this.socket?.sendAudio(pcm) ?? false;
	}
	private _trust(): void {
		clearTimeout(this.unproven?.timer);
		this.unproven = null;
	}
	/** The next connection hears everything again. */
	private _replaceSilent(options: ConnectOptions): void {
		const { socket, unproven } = this;
		this._trust();
		if (!socket || socket.hasAnswered || socket.isClosed) return;
		debugLogger.warn(`${this.service.name}: a warm connection is silent, reconnecting`, {}, "streaming");
		socket.callbacks = {};
		socket.close();
		this._use(new SpeechSocket(this.service, options));
		for (const pcm of unproven?.sound ?? []) this.socket?.sendAudio(pcm);
	}

	/** What is still said isn't told any more, only answered. */
	mute(): void {
		if (this.socket) this.socket.callbacks = {};
	}
	endTurn(): void {
		this.socket?.endTurn();
	}
	async disconnect(finish = true): Promise<SpeechResult> {
		const { socket } = this;
		if (!socket) return { text: "" };
		const limitMs = this.unproven && !socket.hasAnswered ? this.service.answersWithinMs : undefined;
		this._trust();
		if (finish) return socket.finish(limitMs);
		socket.callbacks = {};
		socket.close();
		return { text: socket.heard.everything };
	}

	get isConnected(): boolean {
		return this.socket !== null && this.socket.isReady && !this.socket.isClosed;
	}
	get completedSegments(): readonly string[] {
		return this.socket?.heard.finals ?? [];
	}
	get sessionId(): string | null {
		return this.socket?.sessionId ?? null;
	}
	get audioBytesSent(): number {
		return this.socket?.audioBytesSent ?? 0;
	}
}
