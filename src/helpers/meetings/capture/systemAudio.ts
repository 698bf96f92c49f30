import { setTimeout as pause } from "node:timers/promises";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import type { CaptureSinks } from "./captureChild.ts";

/**
 * What the computer plays: 16-bit PCM, mono, 24,000 samples a second, silence included, in whole samples.
 * One helper program serves all listeners and ends with the last of them.
 */
export interface SystemAudio {
	/**
	 * Resolves once sound comes or can't come: `armed` is false where a window must capture it, the user said no, or the
	 * token has left meanwhile. Rejects if the helper can't start. `onLost` hears that sound stays away, and null once it
	 * comes again.
	 */
	listen(
		token: string,
		onChunk: (pcm: Buffer) => void,
		onLost: (error: Error | null) => void,
	): Promise<{ armed: boolean }>;
	/** Also ends a `listen` that still waits. Nothing is heard after it resolved. */
	leave(token: string): Promise<void>;
}

/** A program that hears it. Answers false when the user doesn't want that, or nobody does any more. */
export interface SystemAudioHelper {
	start(sinks: CaptureSinks, isWanted: () => boolean): Promise<boolean>;
	/** Resolves once the last sound was heard. */
	stop(): Promise<void>;
}
interface Listener {
	onChunk: (pcm: Buffer) => void;
	onLost: (error: Error | null) => void;
	/** It still hears what the helper writes at its end. */
	isLeaving: boolean;
}

const RESTART_PAUSES_MS = [250, 1000, 2000]; // sound servers need a moment when they begin anew
const STEADY_MS = 60_000;
/** A start that fails later than that has waited for an answer: another one would only wait again. */
const QUICK_MS = 5000;

export class SharedSystemAudio implements SystemAudio {
	private readonly listeners = new Map<string, Listener>();
	private running: Promise<boolean> | null = null;
	private restarts = 0;
	private isLost = false;
	private startedAt = 0;
	private begun = 0;

	constructor(
		/** Null where a window must capture it. */
		private readonly helper: SystemAudioHelper | null,
		private readonly log: Pick<Log, "warn" | "error"> = debugLogger,
		private readonly restartPausesMs: readonly number[] = RESTART_PAUSES_MS,
	) {}

	async listen(token: string, onChunk: Listener["onChunk"], onLost: Listener["onLost"]) {
		if (!this.helper) return { armed: false };
		const listener: Listener = { onChunk, onLost, isLeaving: false };
		this.listeners.set(token, listener);
		const isThere = () => this.listeners.get(token) === listener && !listener.isLeaving;
		try {
			this.running ??= this._begin(this.helper);
			const armed = (await this.running) && isThere();
			if (!armed && isThere()) await this.leave(token);
			return { armed };
		} catch (error) {
			if (!isThere()) return { armed: false };
			await this.leave(token);
			throw error;
		}
	}

	async leave(token: string): Promise<void> {
		const listener = this.listeners.get(token);
		if (!listener) return;
		listener.isLeaving = true;
		if (!this._isWanted()) {
			this.running = null;
			this.restarts = 0;
			this.isLost = false;
			await this.helper?.stop();
		}
		if (this.listeners.get(token) === listener) this.listeners.delete(token);
	}
	async end(): Promise<void> {
		await Promise.all([...this.listeners.keys()].map((token) => this.leave(token)));
	}

	private readonly _isWanted = () => [...this.listeners.values()].some(({ isLeaving }) => !isLeaving);

	private async _begin(helper: SystemAudioHelper): Promise<boolean> {
		const id = ++this.begun;
		const askedAt = performance.now();
		for (const waitMs of this.restartPausesMs) {
			try {
				return await this._start(helper);
			} catch (error) {
				if (performance.now() - askedAt > QUICK_MS) throw error;
				this.log.warn("System audio is asked for again", { error: errorMessage(error) }, "meeting");
				await pause(waitMs);
				if (id !== this.begun || !this._isWanted()) throw error;
			}
		}
		return this._start(helper);
	}
	private async _start(helper: SystemAudioHelper): Promise<boolean> {
		const hear = (pcm: Buffer) => {
			this._tell(null);
			for (const { onChunk } of this.listeners.values()) onChunk(pcm);
		};
		const onError = (error: Error) =>
			inBackground(this.log, "System audio", () => this._restart(helper, error));
		const hasStarted = await helper.start({ onChunk: hear, onError }, this._isWanted);
		this.startedAt = performance.now();
		if (hasStarted && !this._isWanted()) await helper.stop();
		return hasStarted;
	}

	/** A sound server may be away for long. It is asked for as long as somebody listens, who is told after a moment. */
	private async _restart(helper: SystemAudioHelper, reason: Error): Promise<void> {
		if (performance.now() - this.startedAt > STEADY_MS) this.restarts = 0;
		const pauses = this.restartPausesMs;
		let { running } = this;
		for (let error = reason; this.running === running; ) {
			if (this.restarts < pauses.length)
				this.log.warn("System audio begins anew", { error: errorMessage(error) }, "meeting");
			else this._tell(error);
			await helper.stop();
			await pause(pauses[this.restarts++] ?? pauses.at(-1));
			if (this.running !== running || !this._isWanted()) return;
			running = this._start(helper);
			this.running = running;
			try {
				if (!(await running) && this._isWanted()) this._tell(error);
				return;
			} catch (failure) {
				error = failure as Error;
			}
		}
	}
	private _tell(lost: Error | null): void {
		if (this.isLost === (lost !== null)) return;
		this.isLost = lost !== null;
		for (const { onLost } of this.listeners.values()) onLost(lost);
	}
}
