/*
 * Runs the own-key route and the account route against a local HTTP server that plays every
 * service, and checks both what was sent and what comes back. A test gives `serve` a function that
 * makes the answers, replaces parts of `needs` where it wants other audio, runs a route and then
 * reads `heard`. `said` turns a failure into text, so that `like` can compare failures and answers
 * in one table. The provider addresses are shared objects which `serve` changes until the test is
 * finished, so these tests can't run side by side.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { API_ENDPOINTS, PROVIDERS } from "#config/providers.ts";
import type { SpeechWork } from "#helpers/speech/recognise.ts";
import { builtInCatalogue } from "#models/builtInCatalogue.ts";
import { answerAs, type SpeechService } from "#testing/services/speechRules.ts";
import { type SentForm, type SpeechAnswer, startSpeechServer } from "#testing/speechServer.ts";
import { speechServices } from "#testing/speechServices.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import { hasEnded } from "#utils/speech/speechModel.ts";
import { pcm16ToWav } from "#utils/speech/wav.ts";
import { BY_ACCOUNT, byService, type SpeechHearer } from "#utils/speech/whoHears.ts";
import { accountRoute } from "./accountRoute.ts";
import { ownKeyRoute } from "./ownKeyRoute.ts";

const speechSettings = { getSttNormalizeOptions: () => ({}) };
/**
 * Each key is another letter, so the header of a request shows whose key was taken.
 */
const keys = {
	getOpenAIKey: "a",
	getGroqKey: "g",
	getMistralKey: "m",
	getOpenRouterKey: "o",
	getCustomTranscriptionKey: "c",
};

/** Every provider lives on this machine, and takes what the real one takes; so does a server of one's own. */
async function serve(answer: Parameters<typeof startSpeechServer>[0], own: SpeechService = "ollama") {
	const server = await startSpeechServer((sent, count) => {
		// The first part of the path picks the rules: "/groq/audio/transcriptions" is held to
		// Groq's, and a path without a provider's name to those of `own`. Paths under "/api/"
		// belong to the account's cloud and skip these rules.
		const provider = /^\/(openai|groq|mistral|openrouter)\//.exec(sent.path)?.[1] as
			| SpeechService
			| undefined;
		return sent.path.startsWith("/api/")
			? answer(sent, count)
			: answerAs(provider ?? own, answer)(sent, count);
	});
	onTestFinished(server.end);
	// The row is the very object that the routes read, so it is changed in place. Its old address
	// is kept first and put back when the test is finished; otherwise the next test would call a
	// server that has ended.
	const move = <Name extends string>(row: Record<Name, string>, name: Name, path: string) => {
		const address = row[name];
		row[name] = server.url + path;
		onTestFinished(() => void (row[name] = address));
	};
	for (const id of ["groq", "mistral", "openrouter"] as const)
		move(PROVIDERS[id] as { base: string }, "base", `/${id}`);
	move(API_ENDPOINTS, "TRANSCRIPTION_BASE", "/openai");
	const needs = { ...speechServices({ url: server.url, token: "t", keys }), speechSettings };
	/** Cuts as many pieces as are asked for. */
	const cutInto = (count: number) => {
		needs.ffmpeg.splitAudioFile = vi.fn<typeof needs.ffmpeg.splitAudioFile>(async (_input, folder) => {
			const files = Array.from({ length: count }, (_, index) => join(folder, `chunk-${index}.mp3`));
			// Each file holds nothing but its own number: of "chunk-1.mp3", `slice(-5, -4)` takes
			// the "1". `pieceOf` finds it again in the request. This works for up to ten pieces,
			// as only one digit is taken.
			await Promise.all(files.map((file) => writeFile(file, file.slice(-5, -4))));
			return files;
		});
	};
	return { ...server, needs, cutInto };
}
/**
 * An answer passes through as it is; a failure becomes "message / code", or the message alone if
 * it has no code. A test that expects an answer therefore fails with the words of the error.
 */
const said = async (work: Promise<unknown>) =>
	work.catch((error: unknown) => [errorMessage(error), errorCode(error)].filter(Boolean).join(" / "));
/** A failure's words, or what an answer holds among other things. */
const like = (expected: unknown): unknown =>
	typeof expected === "string"
		? expect.stringContaining(expected)
		: expect.objectContaining(expected as object);
const dictated: SpeechWork = { context: "dictation" };
/**
 * Mistral's key is expected in "x-api-key", the others in "authorization".
 */
const heardIn = (sent: SentForm) => [sent.path, sent.headers.authorization ?? sent.headers["x-api-key"]];
const FORM = "/audio/transcriptions";

// Without fake timers this changes the date only: `setTimeout` still runs, which the servers that
// answer late depend on.
beforeAll(() => void vi.setSystemTime("2027-02-25")); // the last day of some models
afterAll(() => void vi.useRealTimers());
// The first row asks Groq for a model it isn't expected to use, and gets whisper-large-v3-turbo.
// The third sets its model after `byService`, past whatever that would choose. The prompt "Acme
// Corp, Zed" shows three forms: whole as `prompt`, word by word as `context_bias`, and by its
// commas as `keywords[]`.
test.each<[SpeechHearer, string, string | undefined, [string, string][]]>([
	[
		byService("groq", "gpt-4o-mini-transcribe"),
		`/groq${FORM}`,
		"Bearer g",
		[
			["model", "whisper-large-v3-turbo"],
			["language", "en"],
			["prompt", "Acme Corp, Zed"],
		],
	],
	[
		byService("mistral"),
		`/mistral${FORM}`,
		"m",
		[
			["model", "voxtral-mini-latest"],
			["language", "en"],
			["context_bias", "Acme"],
			["context_bias", "Corp"],
			["context_bias", "Zed"],
		],
	],
	[
		{ ...byService("openai"), model: "gpt-4o-mini-transcribe" },
		`/openai${FORM}`,
		"Bearer a",
		[
			["model", "gpt-4o-mini-transcribe"],
			["language", "en"],
			["prompt", "Acme Corp, Zed"],
			["stream", "true"],
		],
	],
	[
		byService("openai", "gpt-transcribe"),
		`/openai${FORM}`,
		"Bearer a",
		[
			["model", "gpt-transcribe"],
			["languages[]", "en"],
			["keywords[]", "Acme Corp"],
			["keywords[]", "Zed"],
		],
	],
])("%j is told what helps it", async (hearer, path, key, fields) => {
	const { heard, needs } = await serve(() => ({ body: { text: "Hi." } }));
	const choice = { hearer, language: "en", initialPrompt: "Acme Corp, Zed" };
	// Nine bytes are far below the size at which the route looks at the length, so they go out
	// unconverted and in one request.
	expect(await ownKeyRoute(needs)(new Uint8Array(9), choice, dictated)).toMatchObject({
		success: true,
		text: "Hi.",
		provider: hearer.provider,
		model: fields[0]?.[1],
	});
	expect(heard.map(heardIn)).toEqual([[path, key]]);
	expect(heard[0]?.fields).toEqual([["file", "audio.webm (audio/webm)"], ...fields]);
});

// `segments` come back only if the request asks for them with `response_format`. The last row
// makes sure that a model which isn't asked for times gets no such field, and that its answer has
// no segments.
test.each([
	["groq", undefined, true],
	["openai", "whisper-1", true],
	["openai", "gpt-4o-transcribe", false],
])(
	"of a conversation's piece, %s with %s tells when each sentence was said: %s",
	async (provider, model, isTold) => {
		const segments = [{ id: 0, text: "Yes.", start: 1.5, end: 2 }];
		const { heard, needs } = await serve(() => ({ body: { text: "Yes.", ...(isTold && { segments }) } }));
		const work = { context: "meeting", isPiece: true } as const;
		const answer = await ownKeyRoute(needs)(new Uint8Array(9), { hearer: byService(provider, model) }, work);
		expect(answer.segments).toEqual(isTold ? segments : undefined);
		expect(heard[0]?.fields.some(([name]) => name === "response_format")).toBe(isTold);
	},
);

test.each<[string, SpeechAnswer, string]>([
	["refuses", { status: 400, body: "no" }, "API Error: 400 no"],
	["knows no such key", { status: 401, body: "{}" }, "API Error: 401 {} / INVALID_KEY"],
	["is asked too often", { status: 429 }, "API Error: 429 / RATE_LIMITED"],
	["has trouble", { status: 500, body: "x" }, "API Error: 500 x / SERVER_ERROR"],
	["is a page", { type: "text/html", body: "<p>" }, "Failed to parse API response"],
	["says nothing", {}, "Failed to parse API response"],
	["goes away", { isCut: true }, "other side closed / UND_ERR_SOCKET"],
])("a provider that %s is quoted", async (_case, answer, message) => {
	const { needs } = await serve(() => answer);
	const choice = { hearer: byService("groq") };
	// The recording is sent whole, so this is the failure of the one upload, not one put together
	// from several pieces.
	expect(await said(ownKeyRoute(needs)(new Uint8Array(9), choice, dictated))).toContain(message);
});

const MIB = 1024 * 1024;
// The limit for length is 1200 seconds here: 19 minutes are 1140 and go as they came, 21 are 1260
// and are cut. With 0 minutes the conversion fails, and the original is sent because its size
// still fits. At 26 MiB it doesn't fit, so even a single piece goes as MP3. A server of one's own
// has its limit at 165 seconds, which 4 minutes exceed.
test.each<[string, string, number, number, string[]]>([
	["an hour's half", "groq", 19, 9 * MIB, ["audio.webm"]],
	["what only the service can read", "groq", 0, 9 * MIB, ["audio.webm"]],
	["longer than models take", "groq", 21, 5 * MIB, Array(5).fill("audio.mp3")],
	["larger than services take", "groq", 5, 26 * MIB, ["audio.mp3"]],
	["what is dictated to a server of one's own", "custom", 4, 3 * MIB, ["audio.mp3", "audio.mp3"]],
])("what is too long for one answer goes in pieces: %s", async (_case, provider, minutes, bytes, files) => {
	const { url, heard, needs } = await serve((_sent, count) => ({ body: { text: `${count}` } }));
	// One second is 32,000 bytes of sound, here and in the tests below.
	const speech = pcm16ToWav(new Uint8Array(minutes * 60 * 32_000));
	needs.ffmpeg.toSpeechWav = () => (minutes ? Promise.resolve(speech) : Promise.reject(new Error("odd")));
	// These three letters are enough for the file to be named "audio.mp3".
	needs.ffmpeg.toSpeechMp3 = async () => new TextEncoder().encode("ID3");
	const steps: number[] = [];
	const hearer = byService(provider, undefined, url);
	const work = { ...dictated, onProgress: (done: number) => steps.push(done) };
	const answer = await ownKeyRoute(needs)(new Uint8Array(bytes), { hearer }, work);
	// Each answer is the number of its request. Pieces may be sent side by side and arrive in any
	// order, so the numbers are sorted before they are compared.
	expect(answer.text?.split(" ").toSorted()).toEqual(files.map((_file, index) => `${index + 1}`));
	expect(heard.map(({ fields }) => fields[0]?.[1].split(" ")[0])).toEqual(files);
	// The route reports no progress for a recording that it sends whole; with pieces, the last
	// step is their number.
	expect(steps.at(-1)).toBe(files[0] === "audio.mp3" ? files.length : undefined);
});

test("a model that ends its answer early gets no more than fits in, and what it cuts off all the same is told", async () => {
	const { heard, needs } = await serve(() => ({ body: { text: Array(1600).fill("word").join(" ") } }));
	needs.ffmpeg.toSpeechMp3 = async () => new TextEncoder().encode("ID3");
	const wav = pcm16ToWav(new Uint8Array(18 * 60 * 32_000));
	const choice = { hearer: { ...byService("openai"), model: "gpt-4o-mini-transcribe" } };
	const answer = await ownKeyRoute(needs)(wav, choice, { context: "noteRecording" });
	// 18 minutes are 1080 seconds, more than the 240 that such a model gets at once. In pieces of
	// about 160 seconds that makes seven requests.
	expect([heard.length, answer.incomplete]).toEqual([7, true]);
});

/** Where each request went, with the kind of recording and the language. */
const askedIn = (heard: readonly SentForm[]) =>
	heard.map(({ path, fields }) => {
		// A field that wasn't sent becomes an empty string and is filtered out below, so "auto" at
		// the end means that the language was really sent.
		const { file = "", language = "" } = Object.fromEntries(fields);
		return [path, file.split(" ")[0]?.split(".")[1], language].filter(Boolean).join(" ");
	});
const ASKED = `/v1${FORM} wav`;
// `first` lists the places tried until one answers, `then` the single one that the next dictation
// goes to. An own server's recording is always converted for a look at its length, and one second
// is short enough to go as WAV.
test.each<[SpeechService, string, first: string[], then: string]>([
	["ollama", "", [ASKED], ASKED],
	["ollama", "/v1/", [ASKED], ASKED],
	["whisper.cpp", "", [ASKED, `${FORM} wav auto`, "/inference wav auto"], "/inference wav auto"],
	["whisper.cpp", "/v1", [ASKED, "/inference wav auto"], "/inference wav auto"],
	["whisper.cpp", "/inference", ["/inference wav auto"], "/inference wav auto"],
])(
	"%s at an address that ends with %j is found, and hears any language",
	async (server, end, first, then) => {
		const { url, heard, needs } = await serve(() => ({ body: { text: "Hallo." } }), server);
		needs.ffmpeg.toSpeechWav = async () => pcm16ToWav(new Uint8Array(32_000));
		const choice = { hearer: byService("custom", undefined, url + end) };
		const dictate = () => ownKeyRoute(needs)(new Uint8Array(9), choice, dictated);
		expect(await dictate()).toMatchObject({ text: "Hallo." });
		// `splice(0)` also empties the list, so the second dictation is counted on its own.
		expect(askedIn(heard.splice(0))).toEqual(first);
		await dictate();
		expect(askedIn(heard)).toEqual([then]);
	},
);

// One place answers 401 and all others give `other`. The first row shows that a 401 doesn't end
// the search; the second that it is still what the user is told when the other places only return
// a page.
test.each<[string, SpeechAnswer, unknown]>([
	["refuses places that it doesn't know", { body: { text: "Hi." } }, { text: "Hi." }],
	["knows no such key", { body: "<p>" }, "API Error: 401 / INVALID_KEY"],
])("a server behind a gateway that %s", async (_case, other, expected) => {
	const server = await startSpeechServer(({ path }) =>
		path === `/prod/v1${FORM}` ? { status: 401 } : other,
	);
	onTestFinished(server.end);
	const choice = { hearer: byService("custom", undefined, `${server.url}/prod`) };
	const wav = pcm16ToWav(new Uint8Array(32_000));
	expect(await said(ownKeyRoute({ ...speechServices(), speechSettings })(wav, choice, dictated))).toEqual(
		like(expected),
	);
});

test("a server of one's own gets no more than a proxy lets pass, and in another form what it can't read", async () => {
	const { url, heard, needs } = await serve(
		({ fields }) => (fields[0]?.[1].includes("mp3") ? { status: 500 } : { body: { text: "Hi." } }),
		"nginx",
	);
	const hearer = byService("custom", undefined, url);
	const wav = (seconds: number) => pcm16ToWav(new Uint8Array(seconds * 32_000));
	// 30 seconds are not above the limit for WAV, so WAV goes first. 31 are, so MP3 goes first;
	// this server fails on it, and the same recording follows as WAV. That makes three requests
	// for two dictations.
	for (const seconds of [30, 31]) await ownKeyRoute(needs)(wav(seconds), { hearer }, dictated);
	expect(askedIn(heard.splice(0))).toEqual([ASKED, `/v1${FORM} mp3`, ASKED]);
	// 165 seconds are the most that goes in one piece. Only the size of the first request matters
	// here, so `said` takes in a failure too.
	await said(ownKeyRoute(needs)(wav(165), { hearer }, dictated));
	expect(heard[0]?.body.length).toBeLessThan(MIB);
});

test("what two microphones have heard is sent as one recording: a service may read the first only", async () => {
	const { heard, needs } = await serve(() => ({ body: { text: "All of it" } }));
	needs.ffmpeg.toSpeechMp3 = async () => new TextEncoder().encode("ID3");
	const recording = [0x1a, 0x45, 0xdf, 0xa3, 1, 2];
	const hearer = byService("groq");
	// The same bytes twice count as a joined recording, which is converted to MP3 before anything
	// else; once, they are sent as they are.
	for (const audio of [recording, [...recording, ...recording]])
		await ownKeyRoute(needs)(new Uint8Array(audio), { hearer }, dictated);
	expect(heard.map(({ fields }) => fields[0]?.[1].split(" ")[0])).toEqual(["audio.webm", "audio.mp3"]);
});

test("a server of one's own, which may be slow, has one piece at a time", async () => {
	let underway = 0;
	const { url, needs } = await serve(async () => {
		// The answer is the number of requests underway when this one begins. Two pieces sent
		// together would give "1 2"; "1 1" shows that the second waited for the first.
		const text = `${++underway}`;
		await new Promise((resolve) => setTimeout(resolve, 5));
		underway--;
		return { body: { text } };
	});
	needs.ffmpeg.toSpeechMp3 = async () => new TextEncoder().encode("ID3");
	const hearer = byService("custom", undefined, url);
	const wav = pcm16ToWav(new Uint8Array(4 * 60 * 32_000));
	const answer = await ownKeyRoute(needs)(wav, { hearer }, { context: "noteRecording" });
	expect(answer.text).toBe("1 1");
});

test("a service that takes only some requests a minute gets its time, and no piece is lost", async () => {
	const { heard, needs } = await serve((_sent, count) =>
		count > 12 ? { body: { text: "Hi." } } : { status: 429, retryAfter: 0.01 },
	);
	needs.ffmpeg.toSpeechMp3 = async () => new TextEncoder().encode("ID3");
	const choice = { hearer: byService("groq") };
	const wav = pcm16ToWav(new Uint8Array(21 * 60 * 32_000));
	const answer = await ownKeyRoute(needs)(wav, choice, dictated);
	// 12 requests are refused and 5 pieces succeed, which makes 17: each refusal costs one more
	// request, and none leaves a gap in the text.
	expect([answer.text, answer.incomplete, heard.length]).toEqual([
		Array(5).fill("Hi.").join(" "),
		undefined,
		17,
	]);
});

const chat = (content: unknown, finish_reason = "stop") => ({
	body: { choices: [{ message: { content }, finish_reason }] },
});
const envelope = (transcription: string, has_speech = true) => JSON.stringify({ has_speech, transcription });
/**
 * The JSON is never closed and the reason is "length", as when a model runs out of room in the
 * middle of a word.
 */
const cut = (text: string) => chat(`{"has_speech":true,"transcription":"${text}`, "length");
// Each row lists the answers in the order of the requests. An answer that breaks off is asked for
// once more; if that breaks off too, the longer text is kept and marked: "one two" wins over
// "one". One stopped by a filter is treated alike.
test.each<[string, SpeechAnswer[], unknown]>([
	["answers as asked", [chat(envelope("Hi."))], { text: "Hi." }],
	["just writes it down", [chat([{ type: "text", text: "<think>x</think>Hi." }])], { text: "Hi." }],
	["hears nobody", [chat(envelope("Hi.", false))], "No speech detected / NO_SPEECH_DETECTED"],
	["chats", [chat("I'm sorry, I can't process audio.")], "No speech detected / NO_SPEECH_DETECTED"],
	["wants the plain request", [{ status: 400, body: "schema" }, chat(envelope("Hi."))], { text: "Hi." }],
	["breaks off once", [cut("one two"), chat(envelope("one two three"))], { text: "one two three" }],
	["breaks off twice", [cut("one two"), cut("one")], { text: "one two", incomplete: true }],
	["breaks off in front of the words", [chat('{"has_speech":tr', "length"), {}], "unparseable"],
	["only thinks", [chat("", "length")], "google/gemini-3.8-flash used its whole output budget"],
	[
		"is filtered",
		[chat('{"transcription":"one two', "content_filter"), cut("one")],
		{ text: "one two", incomplete: true },
	],
	["has trouble", [{ status: 503, body: "x" }], "OpenRouter API Error: 503 x / SERVER_ERROR"],
	[
		"has trouble and calls it a success",
		[{ body: { error: { code: 429, message: "Slow" } } }],
		"OpenRouter API Error: 429 Slow / RATE_LIMITED",
	],
])("a model that listens and %s", async (_case, answers, expected) => {
	const { heard, needs } = await serve((_sent, count) => answers[count - 1] ?? {});
	const choice = { hearer: byService("openrouter") };
	const answer = await said(ownKeyRoute(needs)(pcm16ToWav(new Uint8Array(32_000)), choice, dictated));
	expect(answer).toEqual(like(expected));
	// There must be as many requests as answers listed, so a retry too many fails here, as does
	// one too few.
	expect(heard.map(heardIn)).toEqual(answers.map(() => ["/openrouter/chat/completions", "Bearer o"]));
	const asked = heard.map(({ body }) => JSON.parse(body.toString()) as Record<string, unknown>);
	expect(asked.every((request) => request.max_tokens === 2560)).toBe(true);
	expect(asked[0]).toHaveProperty("response_format");
});

/**
 * The date is given outright because this list is made while the tests are collected, before
 * `beforeAll` sets the clock.
 */
const offered = builtInCatalogue.transcriptionProviders.flatMap(({ id, models }) =>
	models.filter((model) => !hasEnded(model, new Date("2027-02-25"))).map((model) => [id, model.id]),
);
test.each(offered)("%s takes a dictation for %s at once", async (provider, model) => {
	const isChat = provider === "openrouter";
	const { heard, needs } = await serve(() => (isChat ? chat(envelope("Hi.")) : { body: { text: "Hi." } }));
	const choice = { hearer: byService(provider, model), language: "de", initialPrompt: "Zed" };
	const wav = pcm16ToWav(new Uint8Array(32_000));
	expect(await ownKeyRoute(needs)(wav, choice, dictated)).toMatchObject({ text: "Hi.", model });
	// A second request would mean that the first form was refused, or that a place had to be
	// searched for.
	expect(heard).toHaveLength(1);
});

test("a language model hears a long recording in pieces that its answer has room for", async () => {
	const { heard, needs } = await serve(() => chat(envelope("Hi.")));
	const choice = { hearer: byService("openrouter") };
	// One second more than the 480 that fit into an answer, so two pieces.
	const wav = pcm16ToWav(new Uint8Array(481 * 32_000));
	expect(await ownKeyRoute(needs)(wav, choice, dictated)).toMatchObject({ text: "Hi. Hi." });
	expect(heard).toHaveLength(2);
});

/**
 * "retranscribe" stands here because the work isn't marked as a piece. The session's id can't be
 * known beforehand, so any string will do.
 */
const cloudForm = [
	["file", "audio.webm (audio/webm)"],
	["language", "en"],
	["clientType", "desktop"],
	["appVersion", "1.0.0"],
	["sessionId", expect.any(String)],
	["source", "retranscribe"],
];
test.each<[SpeechAnswer, unknown]>([
	[{ body: { text: "Hi." } }, { text: "Hi.", provider: "orvasi", model: "cloud" }],
	[{ status: 401, body: {} }, "Session expired / AUTH_EXPIRED"],
	[{ status: 503, body: {} }, "Request timed out / SERVER_ERROR"],
	[{ status: 422, body: { code: "NO_SPEECH_DETECTED" } }, "No speech detected in audio / NO_SPEECH_DETECTED"],
	[{ status: 422, body: { error: "too short" } }, "too short"],
	[{ status: 500, body: {} }, "API error: 500"],
	[{ status: 200, body: "<html>" }, "Invalid JSON response: <html>"],
])("the account's cloud says %j", async (answer, expected) => {
	const { heard, needs } = await serve(() => answer);
	const recognised = accountRoute(needs)(new Uint8Array(9), { hearer: BY_ACCOUNT, language: "en" }, dictated);
	const outcome = await said(recognised);
	expect(outcome).toEqual(like(expected));
	// Exactly one request in every row: a recording that goes whole isn't sent again, not even
	// after a 500 or 503.
	expect(heard.map(heardIn)).toEqual([["/api/transcribe", "Bearer t"]]);
	expect(heard[0]?.fields).toEqual(cloudForm);
});

const LONG = new Uint8Array(4 * 1024 * 1024 + 1);
/**
 * A piece's digit stands alone between line breaks in the form. Read as latin1, each byte is one
 * character, so other bytes in the body can't break the search.
 */
const pieceOf = ({ body }: SentForm) => /\n(\d)\r/.exec(body.toString("latin1"))?.[1] ?? "";
const silent = { status: 422, body: { code: "NO_SPEECH_DETECTED" } };
// The number is that of all requests. Silent pieces are asked once and leave no trace in the text,
// while a piece that fails with 500 is asked twice, hence 4 for three pieces. With `null` the
// number is left open, since other pieces may be underway when the session ends.
test.each<[string, Record<string, SpeechAnswer>, unknown, number | null]>([
	["is whole", { 1: silent }, { text: "0 2" }, 3],
	[
		"lacks a lost piece",
		{ 1: { status: 500, body: {} } },
		{ text: "0 [audio not transcribed] 2", incomplete: true },
		4,
	],
	["ends with the session", { 0: { status: 401, body: {} } }, "Session expired / AUTH_EXPIRED", null],
	["is silent", { 0: silent, 1: silent, 2: silent }, "No speech detected in audio / NO_SPEECH_DETECTED", 3],
	[
		"isn't silent where a piece is lost",
		{ 0: silent, 1: { body: { text: "" } }, 2: { status: 200, body: "<html>" } },
		"All chunks failed to transcribe: Invalid JSON response: <html>",
		4,
	],
])("a long recording %s", async (_case, answers, expected, requests) => {
	const { heard, needs, cutInto } = await serve((sent) => {
		const piece = pieceOf(sent);
		// Without an answer of its own a piece is heard as its number, so the text shows the order
		// and the gaps.
		return answers[piece] ?? { body: { text: piece } };
	});
	cutInto(3);
	const outcome = await said(accountRoute(needs)(LONG, { hearer: BY_ACCOUNT }, dictated));
	expect(outcome).toEqual(like(expected));
	// For `null` the length is compared with itself, which holds for any number.
	expect(heard).toHaveLength(requests ?? heard.length);
});

// The address is checked before the sign-in: with neither, the missing address is named. The
// second case has an address but no token.
test("without an address or an account nothing leaves", async () => {
	const offline = accountRoute(speechServices());
	expect(await said(offline(LONG, { hearer: BY_ACCOUNT }, dictated))).toBe("Corvalen API URL not configured");
	const signedOut = accountRoute(speechServices({ url: "https://cloud.test" }));
	expect(await said(signedOut(LONG, { hearer: BY_ACCOUNT }, dictated))).toBe("Not authenticated");
});
