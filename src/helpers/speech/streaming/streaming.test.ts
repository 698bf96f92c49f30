import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { WebSocket } from "ws";
import { type Dialect, startStandInStreaming } from "#testing/standInStreaming.ts";
import { DictationStream } from "./dictationStream.ts";
import { STREAMING_SERVICES } from "./dictationStreams.ts";
import type { SessionOptions, SpeechService } from "./speechService.ts";
import { StreamingClient } from "./streamingClient.ts";

type StandIn = Awaited<ReturnType<typeof startStandInStreaming>>;
/**
 * Replaced by a `beforeEach` or by the test itself. Helpers read it when they are called, so it
 * has to be started before `serviceOf` or `heardSeconds` is used.
 */
let stand: StandIn;
afterEach(() => stand.end());

const getToken = () => "secret";
/** As a dictation has it, 0.1 s. */
const frame = (sample: number) => new Uint8Array(new Int16Array(1600).fill(sample).buffer);
/**
 * The real definition of the service with its address swapped, so query, headers and dialogue are
 * those of the program. `changes` comes last and wins, which lets a test shorten a limit such as
 * `endMs`.
 */
const serviceOf = (dialect: Dialect, changes: Partial<SpeechService> = {}): SpeechService => ({
	...STREAMING_SERVICES[dialect],
	url: stand.url,
	...changes,
});
/**
 * Puts all callbacks into one list, so that a test can check their order as well as their number.
 * "… " marks words still being said, "! " an error, and a bare text is final.
 */
function listen(service: SpeechService) {
	const client = new StreamingClient(service);
	const told: string[] = [];
	client.onPartialTranscript = (text) => told.push(`… ${text}`);
	client.onFinalTranscript = (text) => told.push(text);
	client.onError = ({ message }) => told.push(`! ${message}`);
	return { client, told };
}
/**
 * Two bytes make a sample. The OpenAI dialect gets 24 kHz: five frames of 0.1 s arrive there as
 * 24,000 bytes, at the others as 16,000, and both come to 0.5 s.
 */
const heardSeconds = (dialect: Dialect) =>
	(stand.sessions[0]?.sound.length ?? 0) / 2 / (dialect === "openai-realtime" ? 24_000 : 16_000);

describe.each<Dialect>(["openai-realtime", "assemblyai-realtime", "deepgram-realtime"])("%s", (dialect) => {
	beforeEach(async () => {
		stand = await startStandInStreaming(dialect);
	});
	// The rate has to match `frame`, whose 1600 samples last 0.1 s at 16 kHz.
	const own = { getToken, sampleRate: 16_000, mode: "byok" } as const;

	test("a sentence that is over before the line opens is heard whole, its last words included", async () => {
		stand.faults.delayMs = 80;
		stand.lastWords = ["Buy two", "chairs."];
		const { client } = listen(serviceOf(dialect));
		const connected = client.connect(own);
		// `connected` isn't awaited yet: the frames must come before the service listens. The
		// socket keeps them in `waiting` and answers true, because they will still be sent, in
		// order.
		for (let count = 0; count < 5; count++) expect(client.sendAudio(frame(1000))).toBe(true);
		const answer = await client.disconnect();
		await connected;
		expect(answer).toMatchObject({ text: "Buy two chairs." });
		// Asked separately, as `toMatchObject` passes over a property it wasn't given.
		expect(answer.isCut).toBeUndefined();
		expect(heardSeconds(dialect)).toBeCloseTo(0.5, 2);
	});

	test("words are told while they are spoken, also when a message comes in halves of a letter", async () => {
		const { client, told } = listen(serviceOf(dialect));
		await client.connect(own);
		client.sendAudio(frame(1000));
		const session = await vi.waitUntil(() => stand.sessions[0]);
		session.partial(1, "Zwei");
		// Taken before `send` is replaced below; otherwise the replacement would call itself.
		const send = session.socket.send.bind(session.socket) as (data: unknown, options?: object) => void;
		session.socket.send = (message: unknown) => {
			const bytes = Buffer.from(String(message));
			// "ü" takes two bytes in UTF-8, so the cut falls between them. Whoever decodes the two
			// fragments one by one gets broken letters instead of "Stühle".
			const half = bytes.indexOf("ü") + 1;
			// `fin: false` leaves the message open for the second fragment. `binary: false` is
			// needed because buffers would otherwise go out as binary.
			send(bytes.subarray(0, half), { fin: false, binary: false });
			send(bytes.subarray(half), { binary: false });
		};
		session.final(1, "Zwei Stühle.");
		await vi.waitUntil(() => told.length === 2);
		expect(told).toEqual(["… Zwei", "Zwei Stühle."]);
		expect(client.completedSegments).toEqual(["Zwei Stühle."]);
	});

	test("a refused connection fails with its status", async () => {
		stand.faults.refusal = 401;
		const { client, told } = listen(serviceOf(dialect));
		const connected = client.connect(own);
		client.sendAudio(frame(1000));
		await expect(connected).rejects.toThrow("401");
		expect(await client.disconnect()).toEqual({ text: "", isCut: true });
		// The failure is told through the rejected promise alone: `_lose` calls `onError` just for
		// a line that was ready before.
		expect(told).toEqual([]);
	});

	test("a lost line is told once and answers what was heard", async () => {
		const { client, told } = listen(serviceOf(dialect));
		await client.connect(own);
		client.sendAudio(frame(1000));
		const session = await vi.waitUntil(() => stand.sessions[0]);
		session.final(1, "Buy two");
		session.partial(2, "chai");
		// The pong comes back behind the two messages above, so the client has read both when the
		// line is cut. `terminate` sends no close frame, which is why the client sees code 1006.
		session.socket.once("pong", () => session.socket.terminate());
		session.socket.ping();
		await vi.waitUntil(() => told.length === 3);
		expect(told.at(-1)).toBe("! Connection lost (code: 1006)");
		expect(client.sendAudio(frame(1000))).toBe(false);
		// Words that were not final yet still count in the result, and `isCut` says that more may
		// be missing.
		expect(await client.disconnect()).toEqual({ text: "Buy two chai", isCut: true });
	});

	test("a line without anybody at its end is given up", async () => {
		// Intervals alone are faked: the pings obey the test while the socket and its timeouts go
		// on in real time.
		vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
		const { client, told } = listen(serviceOf(dialect));
		await client.connect(own);
		client.sendAudio(frame(1000));
		const session = await vi.waitUntil(() => stand.sessions[0]);
		vi.advanceTimersByTime(10_000);
		await new Promise((resolve) => session.socket.once("ping", resolve));
		session.final(1, "Buy two"); // behind its answer
		// The pong travels ahead of these words. Once they are told, the client knows that the
		// line is alive and the next interval starts afresh.
		await vi.waitUntil(() => told.length === 1);
		// From here the server reads nothing. The ping at 20 s stays unanswered, which shows at
		// the next interval: nothing is told at 20 s, the loss at 30 s.
		session.socket.pause();
		vi.advanceTimersByTime(10_000);
		expect(told).toEqual(["Buy two"]);
		vi.advanceTimersByTime(10_000);
		expect(told).toEqual(["Buy two", "! Connection lost (no answer)"]);
		vi.useRealTimers();
	});

	test("a service that doesn't answer the end is waited for so long, then what it said counts", async () => {
		const { client } = listen(serviceOf(dialect, { endMs: 60 }));
		await client.connect(own);
		client.sendAudio(frame(1000));
		const session = await vi.waitUntil(() => stand.sessions[0]);
		session.socket.removeAllListeners("message");
		session.partial(1, "Buy two");
		expect(await client.disconnect()).toEqual({ text: "Buy two", isCut: true });
	});

	test("a connection that waits is taken up, unless it was opened for something else", async () => {
		const stream = new DictationStream(serviceOf(dialect), async () => "secret");
		const german: SessionOptions = { ...own, language: "de" };
		// False: nothing was waiting and a connection is opened. The second call finds that one
		// and answers true.
		expect(await stream.warmUp(german)).toBe(false);
		expect(await stream.warmUp(german)).toBe(true);
		expect(await stream.start(german, {})).toBe(true);
		await stream.stop();
		const isLeft = (index: number) => stand.sessions[index]!.socket.readyState === WebSocket.CLOSED;
		for (const other of [{ language: "en" }, { keyterms: ["Talvenmark"] }]) {
			await stream.warmUp(german);
			// Noted before `start`, which opens another session and so moves the end of the list.
			const waiting = stand.sessions.length - 1;
			expect(await stream.start({ ...german, ...other }, {})).toBe(false);
			await vi.waitUntil(() => isLeft(waiting));
			await stream.stop();
		}
		await stream.warmUp(german);
		stream.forgetAccess();
		await vi.waitUntil(() => isLeft(stand.sessions.length - 1));
	});
});

describe("OpenAI", () => {
	beforeEach(async () => {
		stand = await startStandInStreaming("openai-realtime");
	});

	// The lists are compared in full, so a configuration sent in the account's mode would fail the
	// second case. The commit is what closes the remaining turn at the end.
	test.each([
		["the user's own key configures its session", "byok", ["session.update", "input_audio_buffer.commit"]],
		["the account's is configured already", "orvasi", ["input_audio_buffer.commit"]],
	] as const)("%s", async (_case, mode, messages) => {
		const { client } = listen(serviceOf("openai-realtime"));
		await client.connect({ getToken, mode });
		client.sendAudio(frame(1));
		await client.disconnect();
		expect(stand.sessions[0]).toMatchObject({
			messages,
			request: { headers: { authorization: "Bearer secret" } },
		});
	});

	test.each([
		["gpt-4o-transcribe", { language: "pl", prompt: "Wiśniewska, a<b" }],
		["gpt-transcribe", { languages: ["pl"], keywords: ["Wiśniewska", "a b"] }],
	])("the chosen language and the names to be spelled right reach %s", async (model, expected) => {
		// Without `useFakeTimers` this changes the date alone; timers and the socket keep running.
		vi.setSystemTime("2027-02-25"); // the last day of the first
		onTestFinished(() => void vi.useRealTimers());
		const { client } = listen(serviceOf("openai-realtime"));
		await client.connect({ getToken, mode: "byok", model, language: "pl", keyterms: ["Wiśniewska", "a<b"] });
		// The replacement touches one of the two: "gpt-transcribe" becomes "gpt-live-transcribe",
		// while "gpt-4o-transcribe" doesn't contain "gpt-t" and stays as it is.
		expect(stand.sessions[0]?.transcription).toEqual({
			model: model.replace("gpt-t", "gpt-live-t"),
			...expected,
		});
	});

	test("a model that doesn't listen for pauses is told where a turn ends", async () => {
		const { client } = listen(serviceOf("openai-realtime"));
		const model = "gpt-transcribe";
		await client.connect({ getToken, mode: "byok", sampleRate: 16_000, model });
		const say = (sample: number, seconds: number) => {
			for (let count = 0; count < seconds * 10; count++) client.sendAudio(frame(sample));
		};
		stand.lastWords = ["one"];
		// 20 silent frames, 10 loud ones and 20 silent ones give a single commit: the silence
		// before the speech ends no turn, the pause after it does.
		say(0, 2);
		say(3000, 1);
		say(0, 2);
		const session = await vi.waitUntil(() => stand.sessions[0]);
		const turns = () => session.messages.filter((type) => type === "input_audio_buffer.commit").length;
		await vi.waitUntil(() => turns() === 1);
		// 31 s of speech without a pause are committed all the same, so a turn is also closed for
		// its length.
		say(3000, 31);
		await vi.waitUntil(() => turns() === 2);
		expect(await client.disconnect()).toEqual({ text: "one" });
	});

	test("a turn that is still pending at the end is waited for, and turns stand as they were spoken", async () => {
		const { client, told } = listen(serviceOf("openai-realtime"));
		await client.connect({ getToken });
		client.sendAudio(frame(1));
		const session = await vi.waitUntil(() => stand.sessions[0]);
		const tell = (type: string, item_id: string) =>
			session.say({ type: `input_audio_buffer.${type}`, item_id });
		tell("committed", "item-0");
		session.final(0, "very");
		await vi.waitUntil(() => told.includes("very"));
		tell("speech_stopped", "item-1");
		tell("committed", "item-1");
		stand.lastWords = ["last"];
		// Not awaited here: item-1 is answered only after the client has committed the rest. Its
		// words still stand before "last", since turns keep the order in which they were spoken.
		const ended = client.disconnect();
		await vi.waitUntil(() => session.messages.includes("input_audio_buffer.commit"));
		session.final(1, "first");
		expect(await ended).toEqual({ text: "very first last" });
	});
});

describe("AssemblyAI", () => {
	beforeEach(async () => {
		stand = await startStandInStreaming("assemblyai-realtime");
	});
	const turn = (transcript: string, turn_order?: number, turn_is_formatted = false) => ({
		type: "Turn",
		transcript,
		turn_order,
		turn_is_formatted,
		end_of_turn: true,
	});
	// Messages on the left, the segments that must remain on the right. A formatted text beats a
	// raw one whichever comes first. The number tells turns apart, not the words: "Yes." under 0
	// and 1 counts twice. Without numbers, a formatted text after a raw one replaces it, and the
	// next raw one opens a new turn.
	test.each([
		["raw, then formatted", [turn("hello world", 0), turn("Hello, world.", 0, true)], ["Hello, world."]],
		["formatted first", [turn("Hello, world.", 0, true), turn("hello world", 0)], ["Hello, world."]],
		["other words for the same turn", [turn("twenty five", 0), turn("25", 0, true)], ["25"]],
		["the same words twice", [turn("Yes.", 0, true), turn("Yes.", 1, true)], ["Yes.", "Yes."]],
		["without numbers", [turn("hello"), turn("Hello.", undefined, true), turn("bye")], ["Hello.", "bye"]],
		["punctuation alone", [turn("...", 0), turn("So.", 1)], ["So."]],
	])("%s", async (_case, messages, segments) => {
		const { client } = listen(serviceOf("assemblyai-realtime"));
		await client.connect({ getToken });
		client.sendAudio(new Uint8Array(1700));
		client.sendAudio(new Uint8Array(500)); // too little for a frame
		const session = await vi.waitUntil(() => stand.sessions[0]);
		for (const message of messages) session.say(message);
		expect(await client.disconnect()).toEqual({ text: segments.join(" "), audioDuration: 1.5 });
		expect(client.completedSegments).toEqual(segments);
		// The first 1700 bytes go out as they are. The 500 wait, and at the end they are filled up
		// to 1600, so 3300 arrive instead of 2200.
		expect(session.sound).toHaveLength(1700 + 1600);
	});
});

describe("Deepgram", () => {
	beforeEach(async () => {
		stand = await startStandInStreaming("deepgram-realtime");
	});

	test("a waiting connection that has died is replaced, and the next one hears everything", async () => {
		const stream = new DictationStream(
			serviceOf("deepgram-realtime", { answersWithinMs: 60 }),
			async () => "t",
		);
		// Holds for the connection that is warmed up next. It is lifted before `start`, so that
		// the replacement answers.
		stand.faults.isMute = true;
		await stream.warmUp({});
		stand.faults.isMute = false;
		stand.lastWords = ["Everything."];
		// True although the connection is dead: that shows only when sound stays unanswered for 60
		// ms.
		expect(await stream.start({}, {})).toBe(true);
		stream.send(frame(1));
		await vi.waitUntil(() => stand.sessions.length === 2);
		stream.send(frame(2));
		expect(await stream.stop()).toMatchObject({ text: "Everything.", model: "nova-3" });
		// The first frame had gone to the dead connection, so it must be sent again, and ahead of
		// the second.
		expect(stand.sessions[1]!.sound).toEqual(Buffer.concat([frame(1), frame(2)]));
	});

	// Three parts joined by dots go out as a bearer token, a plain key as "Token".
	test.each([
		["one.two.three", "Bearer"],
		["0123abcd", "Token"],
	])("%s is sent as a %s", (credential, kind) => {
		const { headers } = STREAMING_SERVICES["deepgram-realtime"];
		expect(headers(credential)).toEqual({ Authorization: `${kind} ${credential}` });
	});

	test("a token serves for a while, and not after it was refused", async () => {
		let tokens = 0;
		const stream = new DictationStream(serviceOf("deepgram-realtime"), async () => `token ${++tokens}`);
		const starts = () => stream.start({}, {}).then(() => stream.stop());
		await starts();
		await starts();
		expect(tokens).toBe(1);
		// The refused attempt still uses the first token. The socket then calls `forgetToken`, so
		// the next start fetches the second.
		stand.faults.refusal = 401;
		await expect(stream.start({}, {})).rejects.toThrow("401");
		stand.faults.refusal = undefined;
		await starts();
		expect(tokens).toBe(2);
	});
});

describe("a connection that nobody takes up", () => {
	beforeEach(() => {
		vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "setInterval", "clearInterval", "Date"] });
	});
	afterEach(() => void vi.useRealTimers());

	// `setImmediate` isn't faked, so each round lets the real socket work while the fake clock
	// stands still.
	const happens = async (check: () => unknown) => {
		while (!check()) await new Promise((next) => setImmediate(next)); // what comes over the line takes no part in the clock
	};
	const isOpen = (index: number) => stand.sessions[index]?.socket.readyState === WebSocket.OPEN;

	test("is opened again when the service closes it, later each time and ten times at most", async () => {
		stand = await startStandInStreaming("assemblyai-realtime");
		const stream = new DictationStream(serviceOf("assemblyai-realtime"), async () => "t");
		await stream.warmUp({});
		const delays: number[] = [];
		for (let index = 0; index <= 10; index++) {
			await happens(() => isOpen(index));
			stand.sessions[index]!.socket.close();
			await happens(() => stand.sessions[index]!.socket.readyState === WebSocket.CLOSED);
			const closedAt = Date.now();
			// After the eleventh closing no timer is left, and the delay is 0.
			if (vi.getTimerCount() > 0) vi.advanceTimersToNextTimer();
			delays.push((Date.now() - closedAt) / 1000);
		}
		// Doubled from 2 s; after 32 s the limit of 60 s applies instead of 64. Ten delays belong
		// to ten reopened connections, and the last 0 means that no further one is planned.
		expect(delays).toEqual([2, 4, 8, 16, 32, 60, 60, 60, 60, 60, 0]);
	});

	test("isn't taken up after the computer has slept", async () => {
		stand = await startStandInStreaming("openai-realtime");
		const stream = new DictationStream(serviceOf("openai-realtime"), async () => "t");
		await stream.warmUp({});
		// Moves the clock without firing timers, as sleep does. The age of the connection has to
		// be judged by the date when it is taken up.
		vi.setSystemTime(Date.now() + 3_600_000);
		expect(await stream.start({}, {})).toBe(false);
		await happens(() => !isOpen(0) && isOpen(1));
		stream.close();
	});

	test("is closed after five minutes, or replaced before its token grows old", async () => {
		stand = await startStandInStreaming("openai-realtime");
		await new DictationStream(serviceOf("openai-realtime"), async () => "t").warmUp({});
		vi.advanceTimersByTime(299_000);
		expect(isOpen(0)).toBe(true);
		vi.advanceTimersByTime(1000);
		await happens(() => !isOpen(0));
		stand.end();

		stand = await startStandInStreaming("deepgram-realtime");
		let tokens = 0;
		const stream = new DictationStream(serviceOf("deepgram-realtime"), async () => `${++tokens}`);
		await stream.warmUp({});
		vi.advanceTimersByTime(240_000);
		await happens(() => isOpen(1) && !isOpen(0));
		// The replacement fetched a token of its own, though sessions of this service otherwise
		// share one for a while.
		expect(tokens).toBe(2);
		stream.close();
	});
});

// Chinese goes to the older model, which takes its hints as "keywords" instead of "keyterm".
// "auto" becomes "multi", and other codes keep their spelling, "EN" included.
test.each([
	["en-US", "nova-3", "en-US", "keyterm"],
	["EN", "nova-3", "EN", "keyterm"],
	["zh-CN", "nova-2", "zh-CN", "keywords"],
	["auto", "nova-3", "multi", "keyterm"],
])("Deepgram hears %s with %s", (language, model, named, hint) => {
	const query = STREAMING_SERVICES["deepgram-realtime"].query({ language, keyterms: ["", "Talvenmark"] }, "");
	expect(Object.fromEntries(query)).toMatchObject({ model, [hint]: "Talvenmark" });
	expect(Object.fromEntries(query).language).toBe(named);
});
