/*
 * Plays a scripted conversation of two people through recording and transcription and checks the
 * note that comes out. The sentences are synthesised once, mixed into a microphone track and a
 * system track for each room, and written piece by piece into the recordings. Each room is held
 * twice, with live transcription during the recording and without it. The lines in the note are
 * then compared with the script, where missing words point to a lost sentence and surplus words to
 * one that was written twice.
 */
import { resolve } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { expect, test } from "vitest";
import { SidecarPidFile } from "#helpers/app/processes/sidecars.ts";
import { DownloadRegistry } from "#helpers/catalogue/downloadRegistry.ts";
import { FFmpegUtils } from "#helpers/speech/ffmpegUtils.ts";
import { WhisperManager } from "#helpers/speech/whisperManager.ts";
import { silentLog } from "#testing/silentLog.ts";
import { installStandInWhisper, speak } from "#testing/standInWhisper.ts";
import { local, startRecordings } from "#testing/startRecordings.ts";
import type { CaptureSource, TranscriptSegment } from "#types/transcript.ts";
import { bytesOf, samplesOf } from "#utils/speech/pcmSamples.ts";
import { createResampler } from "#utils/speech/resamplePcm.ts";
import { parseTranscriptSegments } from "#utils/transcript/storedTranscript.ts";
import { createWithoutEcho } from "./capture/withoutEcho.ts";
import { MeetingAecManager } from "./meetingAecManager.ts";
import { MeetingTranscription } from "./streaming/meetingTranscription.ts";

const RATE = 24_000;
/**
 * A thirtieth of a second, 800 samples, so the 384,000 samples of a conversation make 480 whole
 * pieces.
 */
const PIECE = RATE / 30;
const SECONDS = 16;
/** Twice one speaks over the other. */
const TALK: [who: CaptureSource, at: number, sentence: string][] = [
	["mic", 1, "we need to buy new chairs for the office"],
	["system", 4.4, "how many people will come on monday"],
	["mic", 5.6, "our customers want a better product"],
	["system", 9, "the doctor said that everything is fine"],
	["mic", 10, "the train was very late this morning"],
	["system", 13, "we can talk about the money later"],
];
/** How loud the microphone hears its user, and the others out of the loudspeakers. */
const ROOMS = {
	headphones: { user: 1, echo: 0 },
	loudspeakers: { user: 1, echo: 0.4 },
	"a far microphone": { user: 0.1, echo: 0 },
};

const voices = TALK.map(([who, at, sentence]) => {
	// 44 bytes is the usual length of a WAV header. They are cut off because they would otherwise
	// be mixed in as sound.
	const spoken = speak(sentence, who === "mic" ? "rms" : "slt").subarray(44);
	return { who, at, samples: samplesOf(createResampler(16_000, RATE)(spoken)) };
});
function sidesIn({ user, echo }: (typeof ROOMS)["headphones"]): Record<CaptureSource, Uint8Array> {
	let noise = 1; // no room is silent
	const mic = Int16Array.from({ length: SECONDS * RATE }, () => {
		// A fixed generator instead of Math.random gives every run the same noise, between -10 and
		// 9. The first step yields 48,271, whose remainder by 20 is 11, so the first sample is 1.
		noise = (noise * 48_271) % 0x7fffffff;
		return (noise % 20) - 10;
	});
	const system = new Int16Array(SECONDS * RATE);
	// Adds instead of overwriting, so that an echo and the user's voice can overlap in the
	// microphone. Typed arrays ignore writes beyond their end, so a sentence that ran past the
	// last second would simply be cut off.
	const add = (to: Int16Array, samples: Int16Array, seconds: number, level: number) => {
		const start = Math.round(seconds * RATE);
		samples.forEach((sample, index) => {
			to[start + index]! += sample * level;
		});
	};
	for (const { who, at, samples } of voices) {
		add(who === "mic" ? mic : system, samples, at, who === "mic" ? user : 1);
		// The echo reaches the microphone 60 ms after the system track has the sentence, which is
		// 1,440 samples. With an echo of 0 this adds nothing.
		if (who === "system") add(mic, samples, at + 0.06, echo);
	}
	return { mic: bytesOf(mic), system: bytesOf(system) };
}

const app = { appPath: resolve("."), resourcesPath: null, dataPath: "", packaged: false };

/** The note's lines of a conversation that was transcribed at its end, or while it ran. */
async function hold(room: keyof typeof ROOMS, isStreamed: boolean): Promise<TranscriptSegment[]> {
	const engine = installStandInWhisper();
	const whisper = new WhisperManager({
		app: engine.app,
		modelsDir: engine.modelsDir,
		ffmpeg: new FFmpegUtils(engine.app, silentLog),
		pidFile: new SidecarPidFile(engine.app.dataPath),
		downloadRegistry: new DownloadRegistry(() => {}),
		log: silentLog,
	});
	// A function, because the lookup of the program and the transcription each get a manager of
	// their own.
	const canceller = () => new MeetingAecManager(app, silentLog);
	const withoutEcho = createWithoutEcho({ findProgram: () => canceller().resolveBinary(), log: silentLog });
	const made = startRecordings(undefined, undefined, { withoutEcho, clock: () => performance.now() });
	made.recognise.mockImplementation((wav) => whisper.transcribeLocalWhisper(wav, { wantSegments: true }));
	const meetings = new MeetingTranscription({
		...made,
		databaseManager: made.store,
		pageRecordings: made.recordings,
		systemAudioPlan: { getSystemAudioAccess: async () => ({ mode: "unsupported" }) as never },
		liveCallTranscriber: { beginStreaming() {}, relayFinal() {}, relayRetract() {}, endStreaming() {} },
		environmentManager: { getOpenAIKey: () => "", getAssemblyAIKey: () => "", getDeepgramKey: () => "" },
		cloudSpeech: { getUrl: () => null, getAuthHeader: () => null } as never,
		createCanceller: canceller,
		speechInForce: { isListening: () => true, onChange: () => () => {} },
		log: silentLog,
	});
	const noteId = made.newNote();
	const { token } = made.open(noteId);
	if (isStreamed) await meetings.start(made.page, { provider: "local", localModel: "base", noteId, token });
	const sides = sidesIn(ROOMS[room]);
	const startedAt = performance.now();
	for (let at = 0; at < SECONDS * RATE; at += PIECE) {
		// Positions count samples but the sides are bytes, two for each sample: the piece at 800
		// is bytes 1,600 to 3,200.
		const pieceOf = (side: CaptureSource, from: number) => sides[side].subarray(2 * from, 2 * (from + PIECE));
		made.recordings.write({ token, source: "system", buffer: pieceOf("system", at) });
		const late = at - 2 * PIECE; // a browser's microphone takes its time
		// The microphone runs two pieces behind, so its first piece is written at 1,600. Its last
		// two pieces are never written, which costs no words, as its last sentence begins at
		// second 10 of 16.
		if (late >= 0) made.recordings.write({ token, source: "mic", buffer: pieceOf("mic", late) });
		// Live transcription gets the sound at the speed of speech: the piece at 24,000 waits
		// until one second has passed since the start. Measuring from the start keeps small delays
		// from adding up.
		if (isStreamed) await pause(Math.max(0, startedAt + (1000 * at) / RATE - performance.now()));
	}
	await made.recordings.transcribe({ token, transcriptionOptions: local });
	await whisper.dispose();
	engine.remove();
	return parseTranscriptSegments(made.store.getNote(noteId)?.transcript);
}

/** How much there is of the sentence that was heard worst, and of all words. The test's engine mishears many. */
function compare(lines: readonly TranscriptSegment[], side: CaptureSource) {
	const said = lines
		.filter(({ source }) => source === side)
		.flatMap(({ text }) => text.toLowerCase().split(" "));
	const wanted = TALK.filter(([who]) => who === side).map(([, , sentence]) => sentence.split(" "));
	// Word order doesn't count, and a word may come from any line of that side. A side without
	// lines gets a share of 0 for each sentence and so fails.
	const shares = wanted.map((words) => words.filter((word) => said.includes(word)).length / words.length);
	return { least: Math.min(...shares), words: said.length / wanted.flat().length };
}

/** Room after room, its two conversations at once: a computer that is too busy hears other words. */
test.each(Object.keys(ROOMS) as (keyof typeof ROOMS)[])(
	"with %s both sides of a conversation stand in the note once, transcribed either way",
	async (room) => {
		const held = [true, false].map(async (isStreamed) => {
			const lines = await hold(room, isStreamed);
			const heard = { mic: compare(lines, "mic"), system: compare(lines, "system") };
			return { isStreamed, heard, text: lines.map(({ source, text }) => `${source}: ${text}`) };
		});
		// A sentence of seven words needs two of them, as 1/7 is below a quarter and 2/7 above.
		// The microphone's script has 22 words, so 29 heard words are too many; the other side's
		// 21 words as an echo would bring it to nearly twice its script.
		const isWrong = ({ least, words }: ReturnType<typeof compare>) => least < 0.25 || words > 1.3;
		const wrong = (await Promise.all(held)).filter(
			({ heard }) => isWrong(heard.mic) || isWrong(heard.system),
		);
		expect(wrong).toEqual([]);
	},
);
