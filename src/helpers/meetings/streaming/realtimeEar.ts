/*
 * Sends the sound of each side of a conversation to a RealtimeStream of its own and passes what
 * comes back on, marked with its side. The microphone's stream is opened at once, the other with
 * the first system sound that isn't silent. Sound that shouldn't be recognised is sent as silence
 * rather than left out. The streams mend their own lines, so one stays in `streams` for as long as
 * the ear lives.
 */
import type { MissingWords } from "#helpers/meetings/capture/sessionFiles.ts";
import type { SpeechService } from "#helpers/speech/streaming/speechService.ts";
import type { ConnectOptions, SpeechSocket } from "#helpers/speech/streaming/speechSocket.ts";
import type { CaptureSource } from "#types/transcript.ts";
import { isSilentPcm16Buffer } from "#utils/dictation/localSpeechGate.ts";
import type { Log } from "#utils/lib/log.ts";
import type { MeetingEchoLeakDetector } from "#utils/meetings/echoLeakDetector.ts";
import { isMicGated, levelOf } from "#utils/meetings/micGate.ts";
import { RealtimeStream } from "./realtimeStream.ts";
import type { EarNews, SpeechEar } from "./speechEar.ts";

interface RealtimeNeeds extends EarNews {
	service: SpeechService;
	options: ConnectOptions;
	detector: Pick<MeetingEchoLeakDetector, "isMicProbablyRenderBleed">;
	log?: Log;
	takeWarm(source: CaptureSource): SpeechSocket | null;
}

/** A service in the cloud, which hears each side on a line of its own. */
export class RealtimeEar implements SpeechEar {
	readonly holdbackMs = 3000;
	readonly ready: Promise<void>;
	private readonly streams: Partial<Record<CaptureSource, RealtimeStream>> = {};

	constructor(private readonly needs: RealtimeNeeds) {
		// Waits for the microphone's line alone; the one for the system sound doesn't exist yet
		// and is awaited nowhere here.
		this.ready = this._open("mic").ready;
	}
	get missing(): MissingWords[] {
		return (["mic", "system"] as const).flatMap((source) =>
			(this.streams[source]?.missing ?? []).map((part) => ({ source, ...part })),
		);
	}

	hear(pcm: Uint8Array, source: CaptureSource, isMuted: boolean): void {
		// A line for the computer's sound is only opened, and paid for, once it says something.
		if (!this.streams[source] && isSilentPcm16Buffer(pcm)) return;
		// Zeros of the same length, because RealtimeStream works out when words were said from the
		// amount of sound it has sent.
		const sound = isMuted || (source === "mic" && this._isNoise(pcm)) ? new Uint8Array(pcm.length) : pcm;
		(this.streams[source] ?? this._open(source)).hear(sound);
	}
	private _isNoise(pcm: Uint8Array): boolean {
		return isMicGated(levelOf(pcm), this.needs.detector.isMicProbablyRenderBleed());
	}

	async finish(): Promise<void> {
		await Promise.all(Object.values(this.streams).map((stream) => stream.finish()));
	}
	end(): void {
		for (const stream of Object.values(this.streams)) stream.end();
	}

	private _open(source: CaptureSource): RealtimeStream {
		const { service, options, takeWarm, onPartial, onLine, onError, log } = this.needs;
		const stream = new RealtimeStream({
			service,
			options,
			warm: takeWarm(source),
			onPartial: (text) => onPartial(source, text),
			// Both streams count their turns alike, so the source keeps them apart: turn 3 on the
			// microphone's first line is "mic:1:3". A correction comes with the same id and
			// replaces the line.
			onTurn: (turn, text, startedAt) => onLine({ id: `${source}:${turn}`, source, text, startedAt }),
			onError,
			log,
		});
		this.streams[source] = stream;
		return stream;
	}
}
