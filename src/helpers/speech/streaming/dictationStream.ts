import type { SessionOptions, SpeechService } from "./speechService.ts";
import type { ConnectOptions, SpeechCallbacks, SpeechResult } from "./speechSocket.ts";
import { StreamingClient } from "./streamingClient.ts";
import { WarmSlot } from "./warmSlot.ts";

/** A recording sends sound twenty times a second. Whoever doesn't any more has crashed. */
const SILENT_MS = 30_000;

/** The dictations that one service hears, one at a time, each on a connection of its own. */
export class DictationStream {
	private client: StreamingClient | null = null;
	private isStarting = false;
	private abandoned: NodeJS.Timeout | undefined;
	private token: { value: string; fetchedAt: number } | null = null;
	private readonly warm: WarmSlot;
	private model: string;

	constructor(
		private readonly service: SpeechService,
		private readonly fetchToken: (options: SessionOptions) => Promise<string>,
	) {
		this.warm = new WarmSlot(service);
		this.model = service.modelOf({});
	}

	/** Opens a connection ahead. Answers whether there was one. */
	warmUp(options: SessionOptions): Promise<boolean> {
		return this.warm.fill(this._withToken(options));
	}

	/** Sound counts from now on. Resolves once the service listens; answers whether that needed no new connection. */
	async start(
		options: SessionOptions,
		callbacks: SpeechCallbacks,
		{ forceNew = false } = {},
	): Promise<boolean> {
		if (this.isStarting) throw new Error("Operation in progress");
		void this.client?.disconnect(false); // nobody has stopped it
		const client = Object.assign(new StreamingClient(this.service), callbacks);
		const warm = forceNew ? null : this.warm.take(options);
		const wasReady = warm?.isReady ?? false;
		this.client = client;
		this.model = this.service.modelOf(options);
		clearTimeout(this.abandoned);
		this.abandoned = setTimeout(() => void this.stop(), SILENT_MS);
		this.isStarting = true;
		try {
			await client.connect(this._withToken(options), warm);
			return wasReady;
		} finally {
			if (this.client === client) this.isStarting = false;
		}
	}
	send(pcm: Uint8Array): void {
		this.abandoned?.refresh();
		this.client?.sendAudio(pcm);
	}
	endTurn(): void {
		this.client?.endTurn();
	}
	/** The answer holds everything: what the service says meanwhile isn't told any more. */
	async stop({ discard = false } = {}): Promise<SpeechResult & { model: string; audioBytesSent: number }> {
		const { client, model } = this;
		this.client = null;
		this.isStarting = false;
		clearTimeout(this.abandoned);
		if (!client) return { text: "", isCut: true, model, audioBytesSent: 0 };
		client.mute();
		const result = await client.disconnect(!discard);
		return { ...result, model, audioBytesSent: client.audioBytesSent };
	}
	getStatus() {
		return { isConnected: this.client?.isConnected ?? false, sessionId: this.client?.sessionId ?? null };
	}
	/** Its key was replaced, or the account has signed out: what waits was opened for somebody else. */
	forgetAccess(): void {
		this.token = null;
		this.warm.empty();
	}
	/** The application ends. */
	close(): void {
		this.warm.empty();
		void this.stop({ discard: true });
	}

	private _withToken(options: SessionOptions): ConnectOptions {
		const forgetToken = () => {
			this.token = null;
		};
		return { ...options, getToken: () => this._getToken(options), forgetToken };
	}
	private async _getToken(options: SessionOptions): Promise<string> {
		const { tokenMs = 0 } = this.service;
		if (this.token && Date.now() - this.token.fetchedAt < tokenMs) return this.token.value;
		const fetchedAt = Date.now();
		const value = await this.fetchToken(options);
		this.token = { value, fetchedAt };
		return value;
	}
}
