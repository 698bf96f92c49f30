import { debugLogger } from "#helpers/app/debugLogger.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { SessionOptions, SpeechService } from "./speechService.ts";
import { type ConnectOptions, SpeechSocket } from "./speechSocket.ts";

const FIRST_REOPENING_MS = 2000;
const MAX_REOPENING_MS = 60_000;
const MAX_REOPENINGS = 10;

/** Whoever has just put a name right, and speaks on, expects it to be known. */
const isSameSession = (one: SessionOptions, other: SessionOptions): boolean =>
	(["language", "model", "mode", "sampleRate", "keyterms"] as const).every(
		(name) => String(one[name]) === String(other[name]),
	);

/** Holds a connection that was opened ahead, so that the next recording needs no handshake. */
export class WarmSlot {
	private socket: SpeechSocket | null = null;
	private timer: NodeJS.Timeout | undefined;
	/** By the clock of the day: timers stand still while the computer sleeps. */
	private closesAt = Number.POSITIVE_INFINITY;
	private reopenings = 0;

	constructor(private readonly service: SpeechService) {}

	/** Resolves once a connection waits; answers whether one did already. */
	async fill(options: ConnectOptions): Promise<boolean> {
		if (this.socket && !this._fits(this.socket, options)) this.empty();
		if (this.socket?.isReady) return true;
		this.reopenings = 0;
		await (this.socket ?? this._open(options)).ready;
		return false;
	}
	private _fits(socket: SpeechSocket, options: SessionOptions): boolean {
		return isSameSession(socket.options, options) && Date.now() <= this.closesAt;
	}
	private _open(options: ConnectOptions): SpeechSocket {
		clearTimeout(this.timer);
		const socket = new SpeechSocket(this.service, options);
		this._hold(socket);
		return socket;
	}
	private _hold(socket: SpeechSocket): void {
		this.socket = socket;
		this.closesAt = Number.POSITIVE_INFINITY;
		const { closeAfterMs, renewAfterMs } = this.service.warm;
		const plan = () => {
			if (this.socket !== socket) return;
			if (closeAfterMs) {
				this.closesAt = Date.now() + closeAfterMs;
				this.timer = setTimeout(() => this.empty(), closeAfterMs);
			}
			if (renewAfterMs) this.timer = setTimeout(() => this._renew(socket), renewAfterMs);
		};
		socket.ready.then(plan, (error: unknown) =>
			debugLogger.debug("A warm connection could not be opened", { error: errorMessage(error) }, "streaming"),
		);
		void socket.closed.then(() => this._onClosed(socket));
	}

	/** Before its token grows old. Until the next one is there, the old one stays. */
	private _renew(old: SpeechSocket): void {
		old.options.forgetToken?.();
		const next = new SpeechSocket(this.service, old.options);
		next.ready.then(
			() => {
				if (this.socket !== old) return next.close();
				this.reopenings = 0;
				this._hold(next);
				old.close();
			},
			(error: unknown) =>
				debugLogger.warn("A warm connection is not renewed", { error: errorMessage(error) }, "streaming"),
		);
	}

	/** Services close what isn't used. */
	private _onClosed(socket: SpeechSocket): void {
		if (this.socket !== socket) return;
		this.empty();
		if (!socket.isReady || !this.service.warm.isReopened) return;
		if (this.reopenings >= MAX_REOPENINGS) {
			debugLogger.debug("Warm connections don't last, the next recording opens its own", {}, "streaming");
			return;
		}
		const delay = Math.min(FIRST_REOPENING_MS * 2 ** this.reopenings++, MAX_REOPENING_MS);
		this.timer = setTimeout(() => this._open(socket.options), delay);
	}

	/** The caller's from now on, also while it is still being opened. */
	take(options: SessionOptions): SpeechSocket | null {
		const { socket } = this;
		this.socket = null;
		clearTimeout(this.timer);
		if (!socket || socket.isClosed) return null;
		if (this._fits(socket, options)) return socket;
		socket.close();
		return null;
	}
	empty(): void {
		const { socket } = this;
		this.socket = null;
		clearTimeout(this.timer);
		socket?.close();
	}
}
