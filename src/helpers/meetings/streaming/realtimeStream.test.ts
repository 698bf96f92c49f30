import { afterEach, expect, test, vi } from "vitest";
import { STREAMING_SERVICES } from "#helpers/speech/streaming/dictationStreams.ts";
import { silentLog } from "#testing/silentLog.ts";
import { type HeardSession, startStandInStreaming } from "#testing/standInStreaming.ts";
import { second } from "#testing/startRecordings.ts";
import { BYTES_PER_SECOND } from "#utils/meetings/missingSilence.ts";
import { RealtimeStream } from "./realtimeStream.ts";

let stand: Awaited<ReturnType<typeof startStandInStreaming>>;
afterEach(() => {
	vi.useRealTimers();
	stand.end();
});

// Both cases let the loud second grow 70 s old, past the 60 s after which a standing line takes it
// for noise. Without an answer, reopening reports it as missing from 300 ms before it was heard:
// [-300, 0]. Any answer in between clears the suspicion, so nothing is missing.
test.each([
	["that breaks at last, has all of it heard again", false, [[-300, 0]]],
	["whose service answers later, has only taken noise", true, []],
])("a line without an answer for more than a minute, %s", async (_case, isAnswered, missing) => {
	vi.useFakeTimers({ toFake: ["Date"], now: 1_000_000 });
	stand = await startStandInStreaming("openai-realtime");
	const turns: string[] = [];
	const stream = new RealtimeStream({
		service: { ...STREAMING_SERVICES["openai-realtime"], url: stand.url },
		options: { getToken: () => "secret" },
		onPartial() {},
		onTurn: (_turn, text) => turns.push(text),
		onError() {},
		log: silentLog,
	});
	await stream.ready;
	stream.hear(second(900));
	vi.advanceTimersByTime(70_000);
	stream.hear(second(0));
	const [line] = stand.sessions;
	if (isAnswered) line!.final(1, "Yes.");
	// Without an answer this holds at once, with zero turns.
	await vi.waitUntil(() => turns.length === Number(isAnswered));
	line!.socket.terminate();
	await vi.waitUntil(() => stream["socket"].isClosed);
	// Longer than the first pause of 1000 ms, so the next `hear` opens a new line and settles what
	// was passed over.
	vi.advanceTimersByTime(2000);
	stream.hear(second(0));
	expect(stream.missing.map(({ from, to }) => [from - 1_000_000, to - 1_000_000])).toEqual(missing);
	stream.end();
});

test("words stand where they were said, also after a line was broken", async () => {
	vi.useFakeTimers({ toFake: ["Date"], now: 1_000_000 });
	stand = await startStandInStreaming("deepgram-realtime");
	const turns: [string, number][] = [];
	const stream = new RealtimeStream({
		service: { ...STREAMING_SERVICES["deepgram-realtime"], url: stand.url },
		options: { getToken: () => "secret", sampleRate: 24_000 },
		onPartial() {},
		onTurn: (_turn, text, startedAt) => turns.push([text, startedAt]),
		onError() {},
		log: silentLog,
	});
	await stream.ready;
	const say = (line: HeardSession, transcript: string, start: number) =>
		line.say({ type: "Results", is_final: true, start, channel: { alternatives: [{ transcript }] } });
	const first = stand.sessions[0]!;
	const idleBytes = await vi.waitUntil(() => first.sound.length); // keeps it open
	const firstAt = Date.now();
	stream.hear(second(900));
	// The service counts from the start of the line, idle sound included. Half a second into the
	// spoken piece, which ended at `firstAt`, is firstAt - 1000 + 500.
	say(first, "First.", idleBytes / BYTES_PER_SECOND + 0.5);
	await vi.waitUntil(() => turns.length === 1);
	first.socket.terminate();
	await vi.waitUntil(() => stream["socket"].isClosed);
	const begunAt = Date.now();
	// The first piece comes before a new line may be opened and is held; the second, 10 s later,
	// opens it and both are sent in a row. The third lies at 2 to 3 s on the line but was heard at
	// begunAt + 20,000, so 2.5 s there means begunAt + 19,500.
	for (let piece = 0; piece < 3; piece++) {
		stream.hear(second(900));
		vi.advanceTimersByTime(10_000);
	}
	const line = await vi.waitUntil(() => stand.sessions[1]);
	say(line, "Before.", 0.5);
	say(line, "Later.", 2.5);
	await vi.waitUntil(() => turns.length === 3);
	expect(turns).toEqual([
		["First.", firstAt - 500],
		["Before.", begunAt - 500],
		["Later.", begunAt + 19_500],
	]);

	// Nor are they said twice after the next break, though the service took what came before them for noise
	const endLine = async (at: number) => {
		stand.sessions[at]!.socket.terminate();
		await vi.waitUntil(() => stream["socket"].isClosed);
	};
	await endLine(1);
	// Loud, quiet, loud, quiet: "Last." at 2.5 s falls into the second loud piece. Its answer must
	// also drop the first loud one, though the service said nothing of it.
	for (const level of [900, 0, 900, 0]) {
		stream.hear(second(level));
		vi.advanceTimersByTime(1000);
	}
	say(await vi.waitUntil(() => stand.sessions[2]), "Last.", 2.5);
	await vi.waitUntil(() => turns.length === 4);
	await endLine(2);
	vi.advanceTimersByTime(1000);
	stream.hear(second(0));
	const last = await vi.waitUntil(() => stand.sessions[3]);
	// `some` is false for an empty list, so the check below means something only after the held
	// sound has arrived.
	await vi.waitUntil(() => last.sound.length > BYTES_PER_SECOND);
	expect(last.sound.some((byte) => byte !== 0)).toBe(false);
	stream.end();
});

test.each([
	["whose service ends turns", "gpt-4o-mini-transcribe"],
	["whose turns we end", "gpt-transcribe"],
])("what stands behind a breath is said once after a line was broken twice, %s", async (_case, model) => {
	vi.useFakeTimers({ toFake: ["Date"], now: 1_000_000 });
	stand = await startStandInStreaming("openai-realtime");
	stand.lastWords = ["Both halves."];
	const turns: [string, number][] = [];
	const stream = new RealtimeStream({
		service: { ...STREAMING_SERVICES["openai-realtime"], url: stand.url },
		options: { getToken: () => "secret", mode: "byok", model },
		onPartial() {},
		onTurn: (_turn, text, startedAt) => turns.push([text, startedAt]),
		onError() {},
		log: silentLog,
	});
	const breakLine = async () => {
		await stream.ready;
		stand.sessions.at(-1)!.socket.terminate();
		await vi.waitUntil(() => stream["socket"].isClosed);
	};
	/** While there is no line, and until there is one. */
	const speak = (...pieces: [level: number, ms: number][]) => {
		// The clock moves first, because a piece bears the time at which it ends. The first one,
		// heard at begunAt + 100 and 100 ms long, thus begins at `begunAt`.
		for (const [level, ms] of pieces) {
			vi.advanceTimersByTime(ms);
			stream.hear(second(level).subarray(0, (BYTES_PER_SECOND * ms) / 1000));
		}
	};
	await breakLine();
	const begunAt = Date.now();
	// The breath of 350 ms is longer than the 300 ms that part two turns, so a cut at the first
	// pause would leave the second half to be sent again. Only the last piece comes after the
	// pause of 1000 ms and opens the line, which then gets all five.
	speak([900, 100], [0, 350], [900, 100], [0, 350], [0, 1000]);
	const line = await vi.waitUntil(() => stand.sessions[1]);
	// This service names the bounds of its turn: 1150 ms lies in the last, quiet piece, behind
	// both halves. For the other model the test reports nothing itself, and the words come from
	// `lastWords`.
	if (model !== "gpt-transcribe") {
		const tell = (what: string, more = {}) =>
			line.say({ type: `input_audio_buffer.${what}`, item_id: "item-1", ...more });
		tell("speech_started", { audio_start_ms: 0 });
		tell("speech_stopped", { audio_end_ms: 1150 });
		tell("committed");
		line.final(1, "Both halves.");
	}
	await vi.waitUntil(() => turns.length === 1);
	expect(turns).toEqual([["Both halves.", begunAt]]);
	await breakLine();
	// The answer has set the pause back to 1000 ms, so the first quiet second already opens the
	// next line.
	speak([0, 1000], [0, 1000]);
	const next = await vi.waitUntil(() => stand.sessions[2]);
	await vi.waitUntil(() => next.sound.length >= BYTES_PER_SECOND);
	expect(next.sound.some((byte) => byte !== 0)).toBe(false);
	stream.end();
});
