import { createServer, type IncomingMessage } from "node:http";
import type { AddressInfo } from "node:net";
import { type WebSocket, WebSocketServer } from "ws";
import { type LiveSession, refuseLive } from "./services/speechRules.ts";

/** How each service says the same things. */
const DIALECTS = {
	"openai-realtime": {
		greet: () => ({ type: "session.created" }),
		answerTo: (type: string, session?: LiveSession) => {
			if (type !== "session.update" || !session) return [];
			const message = refuseLive(session);
			return [message ? { type: "error", error: { message } } : { type: "session.updated" }];
		},
		partial: (turn: number, delta: string) => ({
			type: "conversation.item.input_audio_transcription.delta",
			item_id: `item-${turn}`,
			delta,
		}),
		final: (turn: number, transcript: string) => ({
			type: "conversation.item.input_audio_transcription.completed",
			item_id: `item-${turn}`,
			transcript,
		}),
		ending: "input_audio_buffer.commit",
		bye: null,
	},
	"assemblyai-realtime": {
		greet: () => ({ type: "Begin", id: "session" }),
		answerTo: () => [],
		partial: (turn_order: number, transcript: string) => ({ type: "Turn", turn_order, transcript }),
		final: (turn_order: number, transcript: string) => ({
			type: "Turn",
			turn_order,
			transcript,
			end_of_turn: true,
			turn_is_formatted: true,
		}),
		ending: "Terminate",
		bye: { type: "Termination", audio_duration_seconds: 1.5 },
	},
	"deepgram-realtime": {
		greet: () => ({ type: "Metadata", request_id: "session" }),
		answerTo: () => [],
		partial: (_turn: number, transcript: string) => results(transcript, false),
		final: (_turn: number, transcript: string) => results(transcript, true),
		ending: "CloseStream",
		bye: null,
	},
};
const results = (transcript: string, is_final: boolean) => ({
	type: "Results",
	is_final,
	start: 0.5,
	channel: { alternatives: [{ transcript }] },
});
export type Dialect = keyof typeof DIALECTS;

export interface StreamingFaults {
	/** The status that refuses the connection. */
	refusal?: number;
	/** Until the handshake is answered. */
	delayMs?: number;
	/** Until it says its last words. */
	thinksMs?: number;
	/** Hears and never answers. */
	isMute?: boolean;
}
interface SentMessage {
	type: string;
	audio?: string;
	session?: LiveSession;
}
export interface HeardSession {
	request: IncomingMessage;
	socket: WebSocket;
	/** 16-bit samples. */
	readonly sound: Buffer;
	/** The types of all other messages. */
	messages: string[];
	/** What OpenAI's was told of the speech. */
	transcription?: object;
	/** In place of the service's. */
	lastWords?: string[];
	partial(turn: number, text: string): void;
	final(turn: number, text: string): void;
	say(message: object): void;
}

/** A service on this machine that recognises while somebody speaks, with faults on demand. */
export async function startStandInStreaming(dialect: Dialect) {
	const speech = DIALECTS[dialect];
	const sessions: HeardSession[] = [];
	const stand = {
		faults: {} as StreamingFaults,
		sessions,
		/** What is said once its user has ended, beside what a test says. */
		lastWords: [] as string[],
		/** When it said its last word. */
		answeredAt: 0,
		url: "",
		end: () => {
			for (const { socket } of sessions) socket.terminate();
			server.closeAllConnections();
			server.close();
		},
	};
	const server = createServer();
	const sockets = new WebSocketServer({ noServer: true });
	server.on("upgrade", (request, stream, head) => {
		const { refusal, delayMs = 0 } = stand.faults;
		if (refusal) return stream.end(`HTTP/1.1 ${refusal} Refused\r\n\r\n`);
		const accept = () => sockets.handleUpgrade(request, stream, head, (socket) => hear(socket, request));
		if (delayMs) setTimeout(accept, delayMs);
		else accept();
	});
	const hear = (socket: WebSocket, request: IncomingMessage) => {
		const say = (message: object) => socket.send(JSON.stringify(message));
		const frames: Buffer[] = [];
		const session: HeardSession = {
			request,
			socket,
			get sound() {
				return Buffer.concat(frames);
			},
			messages: [],
			partial: (turn, text) => say(speech.partial(turn, text)),
			final: (turn, text) => say(speech.final(turn, text)),
			say,
		};
		sessions.push(session);
		if (stand.faults.isMute) return;
		say(speech.greet());
		let isToldOfTurns = false;
		socket.on("message", (data, isBinary) => {
			if (isBinary) return frames.push(data as Buffer);
			const message = (data as Buffer).toString();
			const { type, audio, session: wanted } = JSON.parse(message) as SentMessage;
			if (audio !== undefined) return frames.push(Buffer.from(audio, "base64"));
			isToldOfTurns ||= message.includes('"turn_detection":null');
			if (isToldOfTurns && type === speech.ending) return void endTurn(session, frames);
			session.messages.push(type);
			session.transcription ??= wanted?.audio.input.transcription;
			for (const answer of speech.answerTo(type, wanted)) say(answer);
			if (type === speech.ending) setTimeout(() => finish(session), stand.faults.thinksMs ?? 0);
		});
	};
	/** Some models leave it to us where a turn ends: what was said is over once no sound follows. */
	const endTurn = async (session: HeardSession, frames: readonly Buffer[]) => {
		const { length } = frames;
		session.messages.push(speech.ending);
		await new Promise((next) => setTimeout(next, Math.max(300, stand.faults.thinksMs ?? 0)));
		if (frames.length === length) return finish(session);
		const turn = 1000 + length;
		session.say({ type: "input_audio_buffer.committed", item_id: `item-${turn}` });
		session.final(turn, "");
	};
	const finish = (session: HeardSession) => {
		const first = 100; // behind all turns that a test has used
		const turns = (session.lastWords ?? stand.lastWords).map((text, index) => [first + index, text] as const);
		if (dialect === "openai-realtime") {
			for (const [turn] of turns)
				session.say({ type: "input_audio_buffer.committed", item_id: `item-${turn}` });
			if (turns.length === 0)
				session.say({ type: "error", error: { code: "input_audio_buffer_commit_empty" } });
			turns.reverse(); // their words may come in any order
		}
		for (const [turn, text] of turns) session.final(turn, text);
		stand.answeredAt = Date.now();
		if (speech.bye) session.say(speech.bye);
		if (dialect !== "openai-realtime") session.socket.close(1000);
	};
	await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
	stand.url = `ws://127.0.0.1:${(server.address() as AddressInfo).port}/v1`;
	return stand;
}
