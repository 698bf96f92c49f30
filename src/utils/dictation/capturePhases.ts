/**
 * Where a capture stands. Four ends: "done"; "givenUp" keeps nothing; "failed" keeps row and audio; of an "abandoned"
 * one only the row is still finished.
 */
export type CapturePhase =
	| "starting"
	| "recording"
	| "streaming"
	| "stopping"
	| "processing"
	| "delivering"
	| "done"
	| "givenUp"
	| "failed"
	| "abandoned";

export type CaptureEvent =
	/** The microphone is open, and its audio is kept or sent as it comes. */
	| "recorded"
	| "streamed"
	/** By the user, or because the device or the provider went away. */
	| "stop"
	| "cancel"
	/** The recorder has handed over its last slice. */
	| "closed"
	| "recognised"
	/** Nobody waits for the answer any longer. */
	| "overdue"
	| "failed"
	| "delivered";

const NEXT: Record<CapturePhase, Partial<Record<CaptureEvent, CapturePhase>>> = {
	// A key that is released before the microphone opens leaves nothing to recognise.
	starting: {
		recorded: "recording",
		streamed: "streaming",
		stop: "givenUp",
		cancel: "givenUp",
		failed: "failed",
	},
	recording: { stop: "stopping", cancel: "givenUp" },
	streaming: { stop: "stopping", cancel: "givenUp" },
	stopping: { closed: "processing", cancel: "givenUp" },
	processing: { recognised: "delivering", failed: "failed", cancel: "abandoned", overdue: "abandoned" },
	delivering: { delivered: "done" },
	done: {},
	givenUp: {},
	failed: {},
	abandoned: {},
};

/** What doesn't concern a phase leaves it as it is: answers come late, and keys are pressed twice. */
export const nextPhase = (phase: CapturePhase, event: CaptureEvent): CapturePhase =>
	NEXT[phase][event] ?? phase;

const BUSY: readonly CapturePhase[] = ["starting", "recording", "streaming", "stopping", "processing"];
/** The next capture has to wait. Text that is on its way to its place holds nobody up. */
export const isBusyPhase = (phase: CapturePhase | undefined): boolean =>
	phase !== undefined && BUSY.includes(phase);
