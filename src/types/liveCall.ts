import type { CaptureSource } from "./transcript.ts";

/** The live transcript of the recording that is running, as windows hold it. */

export interface LiveCallSegment {
	/** The session's id, a colon and a counter. */
	id: string;
	text: string;
	source: CaptureSource;
	/** Wall-clock milliseconds, the time base of saved transcripts. */
	timestamp: number;
	endTimestamp?: number;
	/** The engine gave no time for this line: it stands at the start of its piece of audio. */
	approximate?: true;
	/** "you" on microphone lines. */
	speaker?: string;
	speakerIsPlaceholder?: boolean;
}

export interface LiveCallEngine {
	route: "local" | "cloud-batch" | "local-streaming" | "cloud-realtime";
	provider: string;
	model: string | null;
}

interface LiveCallIdle {
	active: false;
	sessionId: null;
	intervalSeconds: number;
}
export interface LiveCallSession {
	/** False once the session has ended. */
	active: boolean;
	sessionId: string;
	intervalSeconds: number;
	noteId: number | null;
	kind: "note" | "meeting";
	/** "interval": passes over the session files; "stream": the finals of a real-time engine. */
	mode: "interval" | "stream";
	engine: LiveCallEngine;
	status: "recording" | "transcribing" | "finishing" | "ended";
	startedAt: number;
	endedAt: number | null;
	/** Null for a stream. */
	recordedSeconds: number | null;
	transcribedThroughSeconds: number;
	/** Older audio that is still to be filled in. */
	backfillSeconds: number;
	lagSeconds: number;
	behind: boolean;
	watching: boolean;
	nextPassAt: number | null;
	lastPassAt: number | null;
	lastError: string | null;
}
export type LiveCallMeta = LiveCallIdle | LiveCallSession;

export interface LiveCallSnapshot {
	revision: number;
	meta: LiveCallMeta;
	/** In transcript order. */
	segments: LiveCallSegment[];
}

/** Applied in this order: `reset`, `removed`, `added`, and `meta` replaces what the window held. */
export interface LiveCallUpdate {
	/** One higher than that of the update before; after a gap the window reads the snapshot again. */
	revision: number;
	reset?: true;
	removed?: string[];
	added?: LiveCallSegment[];
	meta: LiveCallMeta;
}

export interface LiveCallRefusal {
	success: false;
	code: "FEATURE_DISABLED";
	error: string;
}
/** Why a pass did not run, or how it ended. */
type LiveCallPassReason = "pending" | "current" | "busy" | "no_call" | "failed" | "ended";
export interface LiveCallCatchUp {
	ran: boolean;
	reason: LiveCallPassReason;
	snapshot: LiveCallSnapshot;
}
