import { setImmediate as nextTurn } from "node:timers/promises";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { MAX_WHISPER_CHUNK_SECONDS, toSpeechWav } from "#helpers/meetings/capture/sessionChunks.ts";
import type { MissingWords } from "#helpers/meetings/capture/sessionFiles.ts";
import { SettledSound } from "#helpers/meetings/capture/settledSound.ts";
import { type ChunkNeeds, recogniseChunk } from "#helpers/speech/transcribeBatchChunk.ts";
import type { CaptureSource } from "#types/transcript.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import type { MeetingEchoLeakDetector } from "#utils/meetings/echoLeakDetector.ts";
import { isMicGated, levelOf } from "#utils/meetings/micGate.ts";
import { BYTES_PER_SECOND } from "#utils/meetings/missingSilence.ts";
import { findQuietOffsetSeconds } from "#utils/meetings/quietMoment.ts";
import { NO_SPEECH_CODE } from "#utils/speech/normalizeSttResult.ts";
import type { SpeechChoice } from "#utils/speech/speechChoice.ts";
import { segmentsFromChunk } from "#utils/transcript/batchSegmentMerge.ts";
import type { EarNews, SpeechEar } from "./speechEar.ts";

const PASS_MS = 5000;
/** Engines answer nothing on less. */
const SHORTEST_BYTES = BYTES_PER_SECOND / 4;
const MAX_CLIP_BYTES = MAX_WHISPER_CHUNK_SECONDS * BYTES_PER_SECOND;
/** Whoever speaks for so long without a pause is cut short. */
const PATIENCE_BYTES = 10 * BYTES_PER_SECOND;
/** A side that sends nothing for so long pauses. The microphone's sound may wait for the others'. */
const SILENT_MS = 2000;
/** What an engine that fails may still make up for. */
const MAX_WAITING_BYTES = 60 * BYTES_PER_SECOND;

interface LocalNeeds extends EarNews, ChunkNeeds {
	/** For what was said just now. */
	findChoice(): SpeechChoice;
	detector: Pick<MeetingEchoLeakDetector, "shouldSuppressMicSegment">;
	passMs?: number;
	log?: Pick<Log, "error">;
}
const msOf = (bytes: number) => (bytes / BYTES_PER_SECOND) * 1000;

/** Sound of one side, where each place is a moment. */
class Clip {
	private readonly arrived = new SettledSound();
	bytes = 0;
	/** The last of it, which may have been said earlier. */
	cameAt: number;

	constructor(
		public startedAt: number,
		readonly pieces: Uint8Array[],
	) {
		for (const { length } of pieces) this.bytes += length;
		this.cameAt = this.endedAt;
	}
	get endedAt(): number {
		return this.startedAt + msOf(this.bytes);
	}
	add(pcm: Uint8Array, at: number): void {
		this.cameAt = at;
		if (this.arrived.add(pcm, at - this.startedAt, this.bytes)) this.settle();
		this.startedAt = Math.min(this.startedAt, at - msOf(this.bytes)); // its beginning may have waited
	}
	/** Nothing more comes that belongs before it. */
	settle(): void {
		if (this.arrived.isEmpty) return;
		const { missing, sound } = this.arrived.take();
		this.pieces.push(new Uint8Array(missing), sound);
		this.bytes += missing + sound.length;
	}
}

/** What was said until the last pause, and what has begun since; all in one while there is no pause. */
function cutAtPause(clip: Clip): Clip[] {
	clip.settle();
	const sound = Buffer.concat(clip.pieces);
	const threshold = Math.max(0.003, levelOf(sound).peak / 40); // no room is quite silent
	const findGap = (frameSeconds: number) => {
		const seconds = findQuietOffsetSeconds([sound], { frameSeconds, threshold }) ?? 0;
		const at = Math.round((seconds * BYTES_PER_SECOND) / 2) * 2;
		return at < SHORTEST_BYTES ? null : at;
	};
	// shorter gaps are also inside words
	const at = findGap(0.2) ?? (clip.bytes < PATIENCE_BYTES ? null : (findGap(0.04) ?? sound.length));
	if (at === null) return [clip];
	const [said, begun] = [sound.subarray(0, at), sound.subarray(at)];
	const next = new Clip(clip.startedAt + msOf(at), [begun]);
	next.cameAt = clip.cameAt;
	return [new Clip(clip.startedAt, [said]), next];
}

/** An engine on this computer, which is given what was said until the last pause, one side after the other. */
export class LocalEar implements SpeechEar {
	readonly holdbackMs = 4500;
	readonly ready = Promise.resolve();
	readonly missing: MissingWords[] = [];
	private readonly waiting: Record<CaptureSource, Clip[]> = { mic: [], system: [] };
	private running: Promise<void> | null = null;
	private readonly timer: NodeJS.Timeout;
	private count = 0;
	private isFinishing = false;
	private isOver = false;
	/** The next failure would say the same. */
	private hasFailed = false;
	private readonly log: Pick<Log, "error">;

	constructor(private readonly needs: LocalNeeds) {
		this.log = needs.log ?? debugLogger;
		this.timer = setInterval(
			() => inBackground(this.log, "Transcribing a running meeting", this._pass()),
			needs.passMs ?? PASS_MS,
		);
	}

	hear(pcm: Uint8Array, source: CaptureSource, isMuted: boolean, now = Date.now()): void {
		if (isMuted) return; // silence takes its place
		const clips = this.waiting[source];
		const last = clips.at(-1);
		if (!last || now - last.startedAt > msOf(MAX_CLIP_BYTES)) {
			last?.settle();
			clips.push(new Clip(now - msOf(pcm.length), [pcm]));
		} else {
			last.add(pcm, now);
			const isFull = last.bytes > MAX_CLIP_BYTES - BYTES_PER_SECOND;
			if (isFull) clips.splice(-1, 1, ...cutAtPause(last));
		}
		const waiting = clips.reduce((sum, clip) => sum + clip.bytes, 0);
		if (waiting > MAX_WAITING_BYTES) this._lose(source, clips.splice(0, 1));
	}

	async finish(): Promise<void> {
		clearInterval(this.timer);
		await this.running;
		this.isFinishing = true;
		await this._pass();
		for (const source of ["mic", "system"] as const)
			this._lose(
				source,
				this.waiting[source].filter(({ bytes }) => bytes >= SHORTEST_BYTES),
			);
	}
	end(): void {
		this.isOver = true;
		clearInterval(this.timer);
	}

	private _lose(source: CaptureSource, clips: readonly Clip[]): void {
		this.missing.push(...clips.map(({ startedAt: from, endedAt: to }) => ({ source, from, to })));
	}
	private _pass(): Promise<void> {
		this.running ??= this._hearWaiting().finally(() => {
			this.running = null;
		});
		return this.running;
	}
	private async _hearWaiting(): Promise<void> {
		await nextTurn(); // after a hang the sound that has waited comes first
		for (const source of ["system", "mic"] as const) {
			const clips = this.waiting[source];
			for (let left = clips.length; left > 0 && !this.isOver; left--) {
				const clip = this._takeSaid(clips);
				if (!clip) break;
				if (clip.bytes < SHORTEST_BYTES || (await this._transcribe(source, clip))) continue;
				clips.unshift(clip); // the next pass tries again
				break;
			}
		}
	}

	/** The oldest clip, unless somebody is in the middle of it. */
	private _takeSaid(clips: Clip[]): Clip | undefined {
		const [clip] = clips;
		clip!.settle();
		const isGrowing = clips.length === 1 && !this.isFinishing && Date.now() - clip!.cameAt < SILENT_MS;
		if (isGrowing) clips.splice(0, 1, ...cutAtPause(clip!));
		return isGrowing && clips.length === 1 ? undefined : clips.shift();
	}

	/** Answers false if the engine has failed. */
	private async _transcribe(source: CaptureSource, clip: Clip): Promise<boolean> {
		const { startedAt, endedAt } = clip;
		const { detector, onLine, onError } = this.needs;
		const sound = Buffer.concat(clip.pieces);
		const isEcho =
			source === "mic" && detector.shouldSuppressMicSegment(startedAt, endedAt).likelyRenderBleed === true;
		const wav = isMicGated(levelOf(sound), isEcho) ? null : await toSpeechWav(sound);
		if (!wav) return true;
		const answer = await recogniseChunk(wav, this.needs.findChoice(), { context: "meeting" }, this.needs);
		if (this.isOver) return true;
		if (answer.success) {
			this.hasFailed = false;
			const place = { source, startedAtMs: startedAt, chunkStartSeconds: 0 };
			for (const { text, timestamp = startedAt, endTimestamp = endedAt } of segmentsFromChunk(answer, place))
				onLine({ id: `clip:${++this.count}`, source, text, startedAt: timestamp, endedAt: endTimestamp });
			return true;
		}
		if (answer.code === NO_SPEECH_CODE) return true;
		const { message: error } = answer;
		this.log.error("Local meeting transcription chunk failed", { source, error }, "meeting");
		if (!this.hasFailed) onError(new Error(error));
		this.hasFailed = true;
		return false;
	}
}
