import { debugLogger } from "#helpers/app/debugLogger.ts";
import { MAX_WHISPER_CHUNK_SECONDS, toSpeechWav } from "#helpers/meetings/capture/sessionChunks.ts";
import type { MissingWords } from "#helpers/meetings/capture/sessionFiles.ts";
import type { SpeechChoice } from "#helpers/speech/recognise.ts";
import { type ChunkNeeds, recogniseChunk } from "#helpers/speech/transcribeBatchChunk.ts";
import type { CaptureSource } from "#types/transcript.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import type { MeetingEchoLeakDetector } from "#utils/meetings/echoLeakDetector.ts";
import { isMicGated, levelOf } from "#utils/meetings/micGate.ts";
import { BYTES_PER_SECOND } from "#utils/meetings/missingSilence.ts";
import { NO_SPEECH_CODE } from "#utils/speech/normalizeSttResult.ts";
import type { EarNews, SpeechEar } from "./speechEar.ts";

const PASS_MS = 5000;
/** Engines answer nothing on less. */
const SHORTEST_BYTES = BYTES_PER_SECOND / 4;
const MAX_CLIP_BYTES = MAX_WHISPER_CHUNK_SECONDS * BYTES_PER_SECOND;
/** A minute: what an engine that fails may still make up for. */
const MAX_WAITING_CLIPS = 2;

interface LocalNeeds extends EarNews, ChunkNeeds {
	choice: SpeechChoice;
	detector: Pick<MeetingEchoLeakDetector, "isSystemSpeaking">;
	passMs?: number;
	log?: Pick<Log, "error">;
}
interface Clip {
	pieces: Uint8Array[];
	bytes: number;
	startedAt: number;
	endedAt: number;
}
const msOf = (bytes: number) => (bytes / BYTES_PER_SECOND) * 1000;

/** An engine on this computer, which is given what was said in the last seconds, one side after the other. */
export class LocalEar implements SpeechEar {
	readonly holdbackMs = 4500;
	readonly ready = Promise.resolve();
	readonly missing: MissingWords[] = [];
	private readonly waiting: Record<CaptureSource, Clip[]> = { mic: [], system: [] };
	private running: Promise<void> | null = null;
	private readonly timer: NodeJS.Timeout;
	private count = 0;
	private isOver = false;
	/** The next failure would say the same. */
	private hasFailed = false;
	private readonly log: Pick<Log, "error">;

	constructor(private readonly needs: LocalNeeds) {
		this.log = needs.log ?? debugLogger;
		this.timer = setInterval(
			() => inBackground(this.log, "Transcribing a running meeting", this.pass()),
			needs.passMs ?? PASS_MS,
		);
	}

	hear(pcm: Uint8Array, source: CaptureSource, isMuted: boolean): void {
		if (isMuted) return;
		const endedAt = Date.now();
		const clips = this.waiting[source];
		const last = clips.at(-1);
		if (!last || last.bytes + pcm.length > MAX_CLIP_BYTES)
			clips.push({ pieces: [pcm], bytes: pcm.length, startedAt: endedAt - msOf(pcm.length), endedAt });
		else {
			last.pieces.push(pcm);
			last.bytes += pcm.length;
			last.endedAt = endedAt;
		}
		if (clips.length <= MAX_WAITING_CLIPS) return;
		this.lose(source, clips.splice(0, 1));
	}

	async finish(): Promise<void> {
		clearInterval(this.timer);
		await this.running;
		await this.pass();
		for (const source of ["mic", "system"] as const)
			this.lose(
				source,
				this.waiting[source].filter(({ bytes }) => bytes >= SHORTEST_BYTES),
			);
	}
	end(): void {
		this.isOver = true;
		clearInterval(this.timer);
	}

	private lose(source: CaptureSource, clips: readonly Clip[]): void {
		this.missing.push(...clips.map(({ startedAt: from, endedAt: to }) => ({ source, from, to })));
	}
	private pass(): Promise<void> {
		this.running ??= this.hearWaiting().finally(() => {
			this.running = null;
		});
		return this.running;
	}
	private async hearWaiting(): Promise<void> {
		for (const source of ["system", "mic"] as const) {
			const clips = this.waiting[source];
			for (let left = clips.length; left > 0 && !this.isOver; left--) {
				const clip = clips[0]!;
				if (clip.bytes < SHORTEST_BYTES) break;
				clips.shift();
				if (await this.transcribe(source, clip)) continue;
				clips.unshift(clip); // the next pass tries again
				break;
			}
		}
	}

	/** Answers false if the engine has failed. */
	private async transcribe(source: CaptureSource, clip: Clip): Promise<boolean> {
		const { startedAt, endedAt } = clip;
		const { detector, choice, onLine, onError } = this.needs;
		const sound = Buffer.concat(clip.pieces);
		const hasSystemSpoken = source === "mic" && detector.isSystemSpeaking(startedAt, endedAt);
		const wav = isMicGated(levelOf(sound), hasSystemSpoken) ? null : await toSpeechWav(sound);
		if (!wav) return true;
		const answer = await recogniseChunk(wav, choice, { context: "meeting" }, this.needs);
		if (this.isOver) return true;
		if (answer.success) {
			this.hasFailed = false;
			onLine({ id: `clip:${++this.count}`, source, text: answer.text.trim(), startedAt, endedAt });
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
