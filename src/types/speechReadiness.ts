/**
 * What comes by itself after `npm start`. Of the engine and its problem another process tells: it writes them, as JSON, to
 * the file that the variable CORVALEN_SETUP_STATE names, each time by a new name, so that a reader never sees half of it.
 */
export interface SpeechSetup extends EngineSetup {
	/** The default speech model. */
	model: "ready" | "fetching" | "offline" | "failed";
	/** Bytes of the model that are there, and all of them. */
	received: number;
	total: number;
	/** The engine of local language models: built after this one, and only for those who use such a model. */
	language?: EngineSetup;
}
interface EngineSetup {
	engine: "ready" | "building" | "failed";
	/** What went wrong, for people, with the way on. */
	problem?: string;
}

/** What speech on this computer waits for now. The first thing that is missing counts. */
export type SpeechReadiness =
	| { state: "ready" }
	| { state: "building" }
	| { state: "fetching"; received: number; total: number }
	/** `what` is missing, and nothing brings it by itself. `detail` names the file, folder or command. */
	| {
			state: "missing";
			what: "engine" | "model" | "ffmpeg";
			reason: "offline" | "failed" | "absent";
			detail: string;
	  };
