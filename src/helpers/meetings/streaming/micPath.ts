import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { MeetingAecManager } from "#helpers/meetings/meetingAecManager.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import type { MeetingEchoLeakDetector } from "#utils/meetings/echoLeakDetector.ts";

/** So long the computer's sound may take until it is here, too. */
const MEETING_MIC_REFERENCE_ALIGNMENT_MS = 320;
/** Whoever says nothing for so long hangs. */
const HANGING_MS = 2000;

export type Canceller = Pick<
	MeetingAecManager,
	"isAvailable" | "start" | "stop" | "processMicBuffer" | "processSystemBuffer"
>;
interface MicPathNeeds {
	canceller: Canceller;
	detector: Pick<MeetingEchoLeakDetector, "analyzeMicChunk" | "hasReference">;
	/** In its order, and as much as came. `isMuted`: there is nothing but an echo in it. `at`: when it came, if it had to wait. */
	onSound(pcm: Uint8Array, isMuted: boolean, at?: number): void;
	log?: Log;
}

/**
 * The microphone's way to whoever recognises it, without what loudspeakers play. A helper program takes that out; without
 * it, or when it fails, pieces that are nothing but echo are muted.
 */
export class MicPath {
	/** Sound that still waits to be compared with the computer's. */
	private pending: { pcm: Uint8Array; at: number; isCancelled: boolean }[] = [];
	/** The helper has it, and hasn't given it back. */
	private lent: Uint8Array[] = [];
	private lentAt = 0;
	/** The helper. */
	private silentSince = 0;
	private isCancelling = false;
	private isOver = false;
	private readonly log: Log;

	constructor(private readonly needs: MicPathNeeds) {
		this.log = needs.log ?? debugLogger;
		if (needs.canceller.isAvailable()) inBackground(this.log, "Echo cancellation", () => this._start());
	}

	private async _start(): Promise<void> {
		const hasStarted = await this.needs.canceller.start({
			onMicChunk: (pcm) => this._takeBack(pcm),
			onError: (error) => this._giveUp(error),
			onWarning: (line) => this.log.debug("Meeting AEC helper warning", line, "meeting"),
		});
		if (this.isOver) return;
		this._flush({ force: true }); // in its order: what comes now goes another way
		this.isCancelling = hasStarted;
		if (hasStarted) this.log.info("Meeting AEC helper started", undefined, "meeting");
	}

	hear(pcm: Uint8Array): void {
		const at = Date.now();
		const isCancelled = this.isCancelling && this._lend(pcm, at);
		const canEcho = this.needs.detector.hasReference || this.pending.length > 0;
		if (!canEcho && !isCancelled) return this.needs.onSound(pcm, false);
		this.pending.push({ pcm, at, isCancelled });
		this._flush();
	}
	/** What the computer plays, in the moment in which it comes. */
	hearSystem(pcm: Uint8Array): void {
		if (this.isCancelling) this.needs.canceller.processSystemBuffer(pcm);
		this._flush();
	}

	/** Resolves once all that was heard has gone its way. */
	async finish(): Promise<void> {
		this._flush({ force: true });
		if (this.isCancelling) await this.needs.canceller.stop();
		this._returnRaw();
		await this.end();
	}
	async end(): Promise<void> {
		this.isOver = true;
		this.isCancelling = false;
		await this.needs.canceller.stop();
	}

	private _lend(pcm: Uint8Array, at: number): boolean {
		const wasAway = at - this.lentAt > HANGING_MS / 2; // the microphone, not the helper
		if (this.lent.length === 0 || wasAway) this.silentSince = at;
		this.lentAt = at;
		const isHanging = at - this.silentSince > HANGING_MS;
		if (!isHanging && this.needs.canceller.processMicBuffer(pcm)) return this.lent.push(pcm) > 0;
		this._giveUp(new Error(isHanging ? "Meeting AEC helper says nothing" : "Meeting AEC helper is gone"));
		return false;
	}
	private _takeBack(pcm: Uint8Array): void {
		if (!this.isCancelling) return;
		this.silentSince = Date.now();
		let left = pcm.length;
		while (left > 0 && this.lent[0]) {
			const taken = Math.min(left, this.lent[0].length);
			left -= taken;
			if (taken < this.lent[0].length) this.lent[0] = this.lent[0].subarray(taken);
			else this.lent.shift();
		}
		this.needs.onSound(pcm, false);
	}
	/** The user is heard all the same, with the others' voices in the room. */
	private _giveUp(error: Error): void {
		if (!this.isCancelling) return;
		this.log.warn("Meeting AEC helper disabled", { error: errorMessage(error) }, "meeting");
		this.isCancelling = false;
		this._returnRaw();
		inBackground(this.log, "Ending echo cancellation", () => this.needs.canceller.stop());
	}
	private _returnRaw(): void {
		for (const pcm of this.lent.splice(0)) this.needs.onSound(pcm, false);
	}

	private _flush({ force = false } = {}): void {
		const dueAt = Date.now() - MEETING_MIC_REFERENCE_ALIGNMENT_MS;
		while (this.pending[0] && (force || this.pending[0].at <= dueAt)) {
			const { pcm, at, isCancelled } = this.pending.shift()!;
			const analysis = this.needs.detector.analyzeMicChunk(pcm, at);
			if (!isCancelled) this.needs.onSound(pcm, analysis?.shouldMute ?? false, at);
		}
	}
}
