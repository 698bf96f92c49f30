/**
 * How far the engines are that are built after `npm start`. Another process writes it, as JSON, to the file that the
 * variable CORVALEN_SETUP_STATE names, each time by a new name, so that a reader never sees half of it.
 */
export interface SpeechSetup extends EngineSetup {
	/** The engine of local language models: built after this one, and only for those who use such a model. */
	language?: EngineSetup;
}
export interface EngineSetup {
	engine: "ready" | "building" | "failed";
	/** What went wrong, for people, with the way on. */
	problem?: string;
}

/** Of a model that isn't here yet. */
export type ModelDownload =
	{ state: "fetching"; received: number; total: number } | { state: "offline" | "failed"; problem?: string };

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
