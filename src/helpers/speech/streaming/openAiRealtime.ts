/*
 * Speaks OpenAI's realtime transcription protocol for one session at a time. sound() appends audio
 * and, for models that end no turns themselves, commits a turn once its end is found; end()
 * commits the remainder. read() turns the answers into news and adds to each item when and where
 * it was said. Our own commits wait in a queue until they are confirmed or refused as empty, and
 * the session is answered once that queue is empty and all heard turns are final.
 */
import { z } from "zod";
import { PROVIDERS } from "#config/providers.ts";
import { openAiHints } from "#utils/speech/openAiHints.ts";
import { createResampler } from "#utils/speech/resamplePcm.ts";
import { liveModel } from "#utils/speech/speechModel.ts";
import { buildSttDictionaryPrompt } from "#utils/speech/sttDictionaryPrompt.ts";
import type { HeardWords, SessionOptions, SpeechNews, SpeechService } from "./speechService.ts";
import { createTurnEnds } from "./turnEnds.ts";

const SAMPLE_RATE = 24_000;
const UNKNOWN = "OpenAI Realtime error";
const modelOf = ({ model }: SessionOptions): string => liveModel(model);
/** Others commit each turn by themselves after its speaker has stopped. */
const endsNoTurns = (model: string) => model.startsWith("gpt-live");

const text = z.string().optional().catch(undefined);
const messageSchema = z.object({
	type: z.string(),
	item_id: text,
	delta: text,
	transcript: text,
	audio_start_ms: z.number().optional().catch(undefined),
	audio_end_ms: z.number().optional().catch(undefined),
	error: z.object({ message: text, code: text }).optional().catch(undefined),
});

type Place = Pick<HeardWords, "startMs" | "endMs">;

/** Turns are items. They are told when they are committed, and their words may come in any order. */
export const openAiRealtime: SpeechService = {
	name: "OpenAI Realtime",
	url: `${PROVIDERS.openai.base.replace("https", "wss")}/realtime`,
	query: () => [["intent", "transcription"]],
	headers: (token) => ({ Authorization: `Bearer ${token}` }),
	modelOf,
	connectMs: 15_000,
	endMs: 3000,
	warm: { closeAfterMs: 300_000 },
	open(options, heard) {
		const { sampleRate = SAMPLE_RATE, mode } = options;
		const resample = sampleRate === SAMPLE_RATE ? undefined : createResampler(sampleRate, SAMPLE_RATE);
		// In "byok" mode session.created is answered with the configuration, and the session is
		// ready only at session.updated. In any other mode session.created is enough.
		const isPreconfigured = mode !== "byok";
		// For models that commit by themselves the finder answers null each time, so only end()
		// commits for them.
		const findTurnEnd = endsNoTurns(modelOf(options)) ? createTurnEnds(SAMPLE_RATE) : () => null;
		const startedAt = new Map<string, number | undefined>();
		const places = new Map<string, Place>();
		/** The service commits a turn by itself after its speaker has stopped; any other one answers our own commit. */
		const stopped = new Set<string>();
		/** The turns that we have committed, as far as we know them. */
		const committed: (Place & { startedAt?: number })[] = [];
		// Each commit needs its entry, even an empty one, because every confirmation of ours takes
		// one off.
		const commit = (turn: (typeof committed)[0]) => {
			committed.push(turn);
			return { type: "input_audio_buffer.commit" };
		};
		let sentMs = 0;
		return {
			read(raw): SpeechNews {
				const message = messageSchema.parse(raw);
				const { type, item_id: turn = "", delta = "", transcript = "", error } = message;
				const hear = (text: string, isFinal: boolean) => ({
					words: { turn, text, isFinal, startedAt: startedAt.get(turn), ...places.get(turn) },
				});
				switch (type) {
					case "session.created":
						return isPreconfigured ? { isReady: true } : { reply: configuration(options) };
					case "session.updated":
						return { isReady: true };
					case "input_audio_buffer.speech_started":
						startedAt.set(turn, Date.now());
						places.set(turn, { startMs: message.audio_start_ms });
						return {};
					case "input_audio_buffer.speech_stopped":
						stopped.add(turn);
						places.set(turn, { ...places.get(turn), endMs: message.audio_end_ms });
						return {};
					case "input_audio_buffer.committed":
						// Keeps the turn's place in the order of the commits. Not being final yet,
						// it also holds isAnswered() at false until its words have come.
						heard.expect(turn);
						if (!stopped.has(turn)) {
							// Confirmations carry no mark of our commit, so they are matched to
							// the oldest one waiting. The empty entry from end() overwrites
							// nothing that is known.
							const { startedAt: begunAt, ...place } = committed.shift() ?? {};
							places.set(turn, { ...places.get(turn), ...place });
							startedAt.set(turn, begunAt ?? startedAt.get(turn));
						}
						return {};
					case "conversation.item.input_audio_transcription.delta":
						// A delta is only the added part: "Good" followed by " morning" has to be
						// told as "Good morning".
						return delta ? hear((heard.find(turn)?.text ?? "") + delta, false) : {};
					case "conversation.item.input_audio_transcription.completed":
						return hear(transcript, true);
					case "conversation.item.input_audio_transcription.failed":
						// A failed turn is closed with the words it had so far; left open, it
						// would keep isAllFinal false.
						return { error: error?.message ?? UNKNOWN, ...hear(heard.find(turn)?.text ?? "", true) };
					case "error": {
						const { code = "", message = UNKNOWN } = error ?? {};
						// Everything was committed already.
						const isEmpty = /commit_empty|buffer too small/.test(`${code} ${message}`);
						// An empty buffer gives no item to confirm, so the entry is taken off
						// here, or isAnswered() would stay false.
						if (isEmpty) committed.shift();
						return isEmpty ? {} : { error: message };
					}
					default:
						return {};
				}
			},
			sound: (pcm) => {
				const samples = resample ? resample(pcm) : pcm;
				// Counted after resampling, with two bytes a sample: 4800 bytes are 100 ms.
				sentMs += (samples.length * 1000) / (2 * SAMPLE_RATE);
				const ended = findTurnEnd(samples);
				// The append goes ahead of the commit, so this chunk still belongs to the turn.
				// With 5000 ms sent and a turn of 1200 ms, its place is 3800 to 5000.
				return [
					{ type: "input_audio_buffer.append", audio: Buffer.from(samples).toString("base64") },
					...(ended
						? [commit({ startedAt: ended.startedAt, startMs: sentMs - ended.ms, endMs: sentMs })]
						: []),
				];
			},
			end: () => [commit({})],
			isAnswered: () => committed.length === 0 && heard.isAllFinal,
		};
	},
};

function configuration(options: SessionOptions) {
	const model = modelOf(options);
	const hints = { language: options.language, prompt: buildSttDictionaryPrompt(options.keyterms) };
	// The rate is fixed, whatever the options say, because sound() resamples before it sends. Turn
	// detection is off for exactly those models whose turns sound() commits, so that each turn is
	// committed by one side only.
	const input = {
		format: { type: "audio/pcm", rate: SAMPLE_RATE },
		transcription: { model, ...openAiHints(model, hints) },
		turn_detection: endsNoTurns(model)
			? null
			: { type: "server_vad", threshold: 0.6, silence_duration_ms: 600, prefix_padding_ms: 500 },
	};
	return { type: "session.update", session: { type: "transcription", audio: { input } } };
}
