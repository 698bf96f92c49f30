/**
 * Where the recording of a conversation stands. Its words are stored by the main process: "done" says that they are, or
 * that somebody has heard why not; "givenUp" leaves nothing.
 */
export type RecordingPhase =
	/** The room hears that it will be recorded; no microphone is open yet. */
	"announcing" | "opening" | "recording" | "stopping" | "transcribing" | "done" | "givenUp";

export type RecordingEvent =
	| "announced"
	| "opened"
	/** By the user, or because nothing is left to be heard. */
	| "stop"
	/** The last sound is on its way. */
	| "closed"
	| "transcribed"
	/** Only a start can fail: what is recorded is transcribed. */
	| "failed";

const NEXT: Record<RecordingPhase, Partial<Record<RecordingEvent, RecordingPhase>>> = {
	announcing: { announced: "opening", stop: "givenUp", failed: "givenUp" },
	opening: { opened: "recording", stop: "givenUp", failed: "givenUp" },
	recording: { stop: "stopping" },
	stopping: { closed: "transcribing" },
	transcribing: { transcribed: "done" },
	done: {},
	givenUp: {},
};

/** What doesn't concern a phase leaves it as it is: answers come late, and buttons are pressed twice. */
export const nextRecordingPhase = (phase: RecordingPhase, event: RecordingEvent): RecordingPhase =>
	NEXT[phase][event] ?? phase;

/** A press of the button or the key ends it; until then no other one starts. */
export const isStoppable = (phase: RecordingPhase): boolean => NEXT[phase].stop !== undefined;
