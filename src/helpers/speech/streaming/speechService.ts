import type { StreamingSessionOptions } from "#types/speech.ts";
import type { HeardTurns, TurnId } from "./heardTurns.ts";

export type SessionOptions = Partial<StreamingSessionOptions>;
/** Sound, or a message that is sent as JSON. */
export type Frame = Uint8Array | object;

export interface HeardWords {
	turn: TurnId;
	text: string;
	isFinal: boolean;
	/** By the clock. */
	startedAt?: number;
	/** Where they lie in the sound that was sent, where the service says so. */
	startMs?: number;
	endMs?: number;
}

/** What a message of a service says. What it leaves out doesn't matter to anybody. */
export interface SpeechNews {
	sessionId?: string;
	/** Sound may come. */
	isReady?: true;
	/** What the service wants to hear now. */
	reply?: object;
	words?: HeardWords;
	/** The session goes on. */
	error?: string;
	/** The service has said all that it will. */
	end?: { audioDuration?: number };
}

/** One session as its service wants it. */
export interface Dialogue {
	read(message: unknown): SpeechNews;
	/** 16-bit samples, mono. What is too little for a frame waits for more. */
	sound(pcm: Uint8Array): Frame[];
	/** Until the first sound, where a ping won't do. */
	keepAlive?: { everyMs: number; frame(): Frame };
	/** Has the service close the turn that is being said. */
	endTurn?(): Frame[];
	end(): Frame[];
	/** For services that don't say when they have answered everything. */
	isAnswered?(): boolean;
}

/** A service that recognises while somebody speaks. */
export interface SpeechService {
	name: string;
	url: string;
	query(options: SessionOptions, token: string): [name: string, value: string][];
	headers(token: string): Record<string, string>;
	open(options: SessionOptions, heard: HeardTurns): Dialogue;
	modelOf(options: SessionOptions): string;
	/** It says nothing before it hears something. */
	isReadyWhenOpen?: true;
	connectMs: number;
	/** How long its last words may take. */
	endMs: number;
	/** It always answers sound within this time: who doesn't is dead. */
	answersWithinMs?: number;
	/** For how long a token opens sessions; missing: each opens one. */
	tokenMs?: number;
	/** What becomes of a session that was opened ahead. */
	warm: { closeAfterMs?: number; renewAfterMs?: number; isReopened?: true };
}
