import { logger } from "#renderer/app/logger.ts";
import type { DictationDestination } from "#types/settings.ts";
import type { AudioMetadata } from "#types/storeResults.ts";
import { type CaptureEvent, type CapturePhase, nextPhase } from "#utils/dictation/capturePhases.ts";
import type { LocalSpeechGateState } from "#utils/dictation/localSpeechGate.ts";
import type { DictationPlace } from "#utils/insertion/dictationPlace.ts";
import { Holder } from "./holder.ts";
import type { SpokenSound } from "./spokenSound.ts";
import type { StreamingCapture } from "./streamingCapture.ts";

/** After this nobody waits for the text any longer; it still reaches its row and its note. */
const PROCESSING_LIMIT_MS = 180_000;
/** Beyond the time that it took to say it. */
const PATIENCE_MS = 30_000;

/** Where the text goes. Without a note: into the application that has the focus. */
export interface CaptureTarget {
	destination: DictationDestination;
	noteId: number | null;
}

/**
 * One dictation, from the press of the key to the last word on its row. All that belongs to it hangs here: an older
 * capture may still finish while the next one runs, and touches only its own. After each wait, whoever works on a
 * capture asks whether its phase still allows going on.
 */
export class Capture extends Holder {
	phase: CapturePhase = "starting";
	/** Its text isn't wanted any more, whatever comes. */
	isCancelled = false;
	/** It has ended by itself, and its user may not have noticed: the press that should end it is still to come. */
	isStopDue = false;
	/** Its words, which are being tidied up. Whoever aborts that gets them as they are. */
	heard: { text: string; tidying: AbortController } | null = null;
	/** Frozen at the start: text must not follow the user to another note, but for one that was asked for before. */
	target: CaptureTarget = { destination: "paste", noteId: null };
	/** A call, with a note of its own: what is meant for a single sentence leaves it alone. */
	isConversation = false;
	/** Where its text may be pasted, once it has ended. */
	place: Promise<DictationPlace | null> = Promise.resolve(null);
	/** Null when nothing measures. */
	gate: LocalSpeechGateState | null = null;
	measuredMs = 0;
	/** The tone that tells the user to speak is over. */
	onCueOver: () => void = () => {};
	/** Settles once nobody records what the computer plays. */
	leaveOthers: () => Promise<unknown> = async () => {};
	/** The one before was pulled out. */
	onNextMicrophone: (stream: MediaStream) => void = () => {};
	/** Once it records. Its last slice comes afterwards. */
	stopRecorder: () => void = () => {};
	/** Until it records, when it was asked for. Not by the clock of the day, which can be set back meanwhile. */
	startedAt = performance.now();
	durationMs: number | null = null;
	/** Its text, by the same clock. */
	awaitedSince = Number.POSITIVE_INFINITY;
	slices: Blob[] = [];
	audio: Blob | null = null;
	/** The same sound, on its way to the disk. */
	spoken: SpokenSound | null = null;
	/** And on its way to a service that hears it already. */
	live: StreamingCapture | null = null;
	/** Where the main process brings the words to their note by itself: tells it of another one. */
	onMoved: (noteId: number) => void = () => {};
	/** And keeps them out of it. */
	dropWords: (() => Promise<unknown>) | null = null;
	metadata: AudioMetadata = {};
	/** Its row, once it is known whether there is one. */
	row: Promise<CaptureRow | null> = Promise.resolve(null);

	constructor(private readonly onPhase: (capture: Capture) => void) {
		super();
	}

	/** Its words go into another note, also after a crash. */
	moveTo(noteId: number): void {
		this.target = { destination: "note", noteId };
		this.spoken?.moveTo(noteId, new Blob(this.slices));
		this.onMoved(noteId);
	}

	/** Whoever should recognise it takes much longer than is usual, and may never answer. */
	get isHanging(): boolean {
		const spokenMs = this.awaitedSince - this.startedAt;
		return performance.now() - this.awaitedSince > spokenMs + PATIENCE_MS;
	}

	/** Answers whether this moved it on. */
	advance(event: CaptureEvent): boolean {
		const next = nextPhase(this.phase, event);
		if (next === this.phase) return false;
		this.phase = next;
		if (next === "givenUp" || next === "failed") this.release();
		this.onPhase(this);
		return true;
	}
}

export interface CaptureRow {
	id: number;
	hasAudio: boolean;
	/** Its outcome is written. */
	isClosed: boolean;
}

/** Recognition may hang, and of a conversation it takes long; the next dictation must not wait for it. */
export async function withinLimit(capture: Capture, work: () => Promise<void>): Promise<void> {
	if (capture.isConversation) {
		capture.advance("overdue");
		return work();
	}
	capture.awaitedSince = performance.now();
	const limit = setTimeout(() => {
		logger.warn("Dictation processing watchdog reset overlay state", {}, "audio");
		capture.advance("overdue");
	}, PROCESSING_LIMIT_MS);
	await work().finally(() => clearTimeout(limit));
}
