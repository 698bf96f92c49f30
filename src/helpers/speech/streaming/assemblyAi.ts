/*
 * Translates between AssemblyAI's streaming messages and the news that a speech session reports.
 * sound() gathers PCM until a frame is large enough, and read() turns each message into readiness,
 * words, an end or an error. endTurn() and end() first flush what is still held, so that the last
 * sounds go ahead of the closing message. The session looks up earlier turns in heard to recognise
 * repeats, but doesn't write to it.
 */
import { z } from "zod";
import { PROVIDERS } from "#config/providers.ts";
import type { SpeechNews, SpeechService } from "./speechService.ts";

/** 50 ms, the least that the service takes at once. */
const MIN_FRAME_BYTES = 1600;
const MAX_KEYTERMS = 100;

/**
 * A field of the wrong type becomes undefined instead of failing the message. Only a missing or
 * wrong type field makes parse throw.
 */
const flag = z.boolean().optional().catch(undefined);
const text = z.string().optional().catch(undefined);
const number = z.number().optional().catch(undefined);
const messageSchema = z.object({
	type: z.string(),
	id: text,
	turn_order: number,
	transcript: text,
	end_of_turn: flag,
	turn_is_formatted: flag,
	audio_duration_seconds: number,
	error: text,
});

/** A turn comes first as it was heard, then once more with punctuation. */
export const assemblyAi: SpeechService = {
	name: "AssemblyAI WebSocket",
	url: `${PROVIDERS.assemblyai.base.replace("https", "wss")}/ws`,
	query: ({ sampleRate = 16_000, model, keyterms = [] }, token) => [
		["sample_rate", String(sampleRate)],
		["encoding", "pcm_s16le"],
		["format_turns", "true"],
		["token", token],
		...(model ? [["speech_model", model] as [string, string]] : []),
		...(keyterms.length > 0
			? [["keyterms_prompt", JSON.stringify(keyterms.slice(0, MAX_KEYTERMS))] as [string, string]]
			: []),
	],
	headers: () => ({}),
	modelOf: ({ model = "" }) => model,
	connectMs: 30_000,
	endMs: 5000,
	warm: { isReopened: true },
	open(_options, heard) {
		let held: Uint8Array[] = [];
		let heldBytes = 0;
		const flush = (padding = 0) => {
			const frame = Buffer.concat([...held, new Uint8Array(padding)]);
			held = [];
			heldBytes = 0;
			return frame;
		};
		// What is left is filled up with zeros, which are silence in this encoding: 1000 held
		// bytes get 600 more. sound() flushes at the minimum, so fewer bytes than that are held
		// here and the padding can't be negative.
		const flushPadded = () => (heldBytes > 0 ? [flush(MIN_FRAME_BYTES - heldBytes)] : []);
		let startedAt: number | undefined;
		/** Where the service doesn't number its turns. */
		let count = 0;
		// Final words that equal those of the last counted turn are its punctuated repeat and keep
		// its number: after "hello there" as turn 0, "Hello there." is 0 again. Interim words get
		// the number that the next new final turn will take.
		const findTurn = (words: string, isFinal: boolean) => {
			const isAgain = isFinal && normalizeTurnText(heard.find(count - 1)?.text ?? "") === words;
			if (isAgain) return count - 1;
			return isFinal ? count++ : count;
		};
		return {
			read(raw): SpeechNews {
				const message = messageSchema.parse(raw);
				switch (message.type) {
					case "Begin":
						return { isReady: true, sessionId: message.id };
					case "SpeechStarted":
						startedAt = Date.now();
						return {};
					case "Turn": {
						const { transcript = "", end_of_turn: isFinal = false, turn_is_formatted: isFormatted } = message;
						const words = normalizeTurnText(transcript);
						if (!words) return {};
						const turn = message.turn_order ?? findTurn(words, isFinal);
						const known = heard.find(turn);
						// A final turn is changed only by a formatted text that differs from the
						// known one; other repeats are dropped.
						if (known?.isFinal && (!isFormatted || known.text === transcript)) return {};
						const start = startedAt;
						// The start is used up by a turn's first words, so the next turn can't
						// inherit it. A late repeat of a known turn leaves it for the turn that
						// has just begun.
						if (!known) startedAt = undefined;
						return { words: { turn, text: transcript, isFinal, startedAt: start } };
					}
					case "Termination":
						return { end: { audioDuration: message.audio_duration_seconds } };
					case "Error":
						return { error: message.error ?? "AssemblyAI error" };
					default:
						return {};
				}
			},
			sound(pcm) {
				held.push(pcm);
				heldBytes += pcm.length;
				return heldBytes < MIN_FRAME_BYTES ? [] : [flush()];
			},
			endTurn: () => [...flushPadded(), { type: "ForceEndpoint" }],
			end: () => [...flushPadded(), { type: "Terminate" }],
		};
	},
};

/** The words alone, to compare them. */
const normalizeTurnText = (text: string): string =>
	text
		.toLowerCase()
		.replace(/[^\p{L}\p{N}\s]/gu, " ")
		.replace(/\s+/g, " ")
		.trim();
