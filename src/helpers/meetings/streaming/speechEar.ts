import type { MissingWords } from "#helpers/meetings/capture/sessionFiles.ts";
import type { CaptureSource } from "#types/transcript.ts";

/** A finished line. One with the same id as an earlier one replaces it. */
export interface HeardTurn {
	id: string;
	source: CaptureSource;
	text: string;
	startedAt: number;
	/** Unless it was over a moment ago. */
	endedAt?: number;
}
/** What an ear has understood. */
export interface EarNews {
	onPartial(source: CaptureSource, text: string): void;
	onLine(turn: HeardTurn): void;
	/** The recording goes on. */
	onError(error: Error): void;
}

/** Recognises both sides of a conversation while they speak. Sound is 16-bit PCM, mono, 24000 samples a second. */
export interface SpeechEar {
	/** Rejects when it can't hear. */
	readonly ready: Promise<void>;
	/** What it couldn't hear. */
	readonly missing: readonly MissingWords[];
	/** How long the same words may take from the other side. */
	readonly holdbackMs: number;
	/** `isMuted`: there is nothing in it but an echo. `at`: when it came, if that wasn't now. */
	hear(pcm: Uint8Array, source: CaptureSource, isMuted: boolean, at?: number): void;
	/** Its last lines are told before this resolves. */
	finish(): Promise<void>;
	/** Nobody listens any more. */
	end(): void;
}
