import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { MeetingAecManager } from "#helpers/meetings/meetingAecManager.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import type { MeetingEchoLeakDetector } from "#utils/meetings/echoLeakDetector.ts";
import { BYTES_PER_SECOND } from "#utils/meetings/missingSilence.ts";

/** So long the computer's sound may take until it is here, too. */
const MEETING_MIC_REFERENCE_ALIGNMENT_MS = 320;
/** The helper knows an echo only by what it has heard before. */
const AHEAD_BYTES = 0.06 * BYTES_PER_SECOND;
/** Whoever says nothing for so long hangs. */
const HANGING_MS = 2000;

export type Canceller = Pick<
	MeetingAecManager,
	"isAvailable" | "start" | "stop" | "processMicBuffer" | "processSystemBuffer"
>;
interface MicPathNeeds {
	canceller: Canceller;
	detector: Pick<MeetingEchoLeakDetector, "analyzeMicChunk" | "hasReference">;
	/** In its order, and as much as came. `isMuted`: there is nothing but an echo in it. */
	onSound(pcm: Uint8Array, isMuted: boolean): void;
	log?: Log;
}

/**
 * The microphone's way to whoever recognises it, without what loudspeakers play. A helper program takes that out; without
 * it, or when it fails, pieces that are nothing but echo are muted.
 */
export class MicPath {
	/** Sound that still waits to be compared with the computer's. */
	private pending: { pcm: Uint8Array; at: number; isCancelled: boolean }[] = [];
	/** Given to the helper a moment later. */
	private ahead: Uint8Array[] = [];
	/** The helper has it, and hasn't given it back. */
	private lent: Uint8Array[] = [];
	private lentSince = 0;
	private isCancelling = false;
	private isOver = false;
	private readonly log: Log;

	constructor(private readonly needs: MicPathNeeds) {
		this.log = needs.log ?? debugLogger;
		if (needs.canceller.isAvailable()) inBackground(this.log, "Echo cancellation", () => this.start());
	}

	private async start(): Promise<void> {
		const hasStarted = await this.needs.canceller.start({
			onMicChunk: (pcm) => this.takeBack(pcm),
			onError: (error) => this.giveUp(error),
			onWarning: (line) => this.log.debug("Meeting AEC helper warning", line, "meeting"),
		});
		if (this.isOver) return;
		this.flush({ force: true }); // in its order: what comes now goes another way
		this.isCancelling = hasStarted;
		if (hasStarted) this.log.info("Meeting AEC helper started", undefined, "meeting");
	}

	hear(pcm: Uint8Array): void {
		const at = Date.now();
		if (this.isCancelling && this.lent.length > 0 && at - this.lentSince > HANGING_MS)
			this.giveUp(new Error("Meeting AEC helper says nothing"));
		const isCancelled = this.isCancelling;
		if (isCancelled) {
			this.ahead.push(pcm);
			while (bytesOf(this.ahead) > AHEAD_BYTES + pcm.length) this.lend();
		}
		const canEcho = this.needs.detector.hasReference || this.pending.length > 0;
		if (!canEcho && !isCancelled) return this.needs.onSound(pcm, false);
		this.pending.push({ pcm, at, isCancelled });
		this.flush();
	}
	/** What the computer plays, in the moment in which it comes. */
	hearSystem(pcm: Uint8Array): void {
		if (this.isCancelling) this.needs.canceller.processSystemBuffer(pcm);
		this.flush();
	}

	/** Resolves once all that was heard has gone its way. */
	async finish(): Promise<void> {
		this.flush({ force: true });
		while (this.isCancelling && this.ahead.length > 0) this.lend();
		if (this.isCancelling) await this.needs.canceller.stop();
		this.returnRaw();
		await this.end();
	}
	async end(): Promise<void> {
		this.isOver = true;
		this.isCancelling = false;
		await this.needs.canceller.stop();
	}

	private lend(): void {
		const pcm = this.ahead[0]!;
		if (!this.needs.canceller.processMicBuffer(pcm))
			return this.giveUp(new Error("Meeting AEC helper is gone"));
		if (this.lent.length === 0) this.lentSince = Date.now();
		this.ahead.shift();
		this.lent.push(pcm);
	}
	private takeBack(pcm: Uint8Array): void {
		if (!this.isCancelling) return;
		this.lentSince = Date.now();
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
	private giveUp(error: Error): void {
		if (!this.isCancelling) return;
		this.log.warn("Meeting AEC helper disabled", { error: errorMessage(error) }, "meeting");
		this.isCancelling = false;
		this.returnRaw();
		inBackground(this.log, "Ending echo cancellation", () => this.needs.canceller.stop());
	}
	private returnRaw(): void {
		for (const pcm of [...this.lent.splice(0), ...this.ahead.splice(0)]) this.needs.onSound(pcm, false);
	}

	private flush({ force = false } = {}): void {
		const dueAt = Date.now() - MEETING_MIC_REFERENCE_ALIGNMENT_MS;
		while (this.pending[0] && (force || this.pending[0].at <= dueAt)) {
			const { pcm, at, isCancelled } = this.pending.shift()!;
			const analysis = this.needs.detector.analyzeMicChunk(pcm, at);
			if (!isCancelled) this.needs.onSound(pcm, analysis?.shouldMute ?? false);
		}
	}
}

const bytesOf = (pieces: readonly Uint8Array[]) => pieces.reduce((sum, { length }) => sum + length, 0);
