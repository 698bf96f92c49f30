/*
 * Runs the cloud speech handlers against a speech server started for the test and checks what a
 * window gets back, what the service was sent and which progress events were told. `serve` joins
 * the handlers to a server with one fixed answer, and `offline` to services that have no address.
 * The page and the `recognise` mock are shared by the whole file, so events and calls pile up from
 * test to test. A test that compares all of `page.sent` or all calls therefore depends on what ran
 * before it, or clears the mock first.
 */
import { truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import type { Recognise } from "#helpers/speech/recognise.ts";
import { fakeShell } from "#testing/fakeShell.ts";
import { type SpeechAnswer, startSpeechServer } from "#testing/speechServer.ts";
import { speechServices } from "#testing/speechServices.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import type { TranscriptionSettingsSnapshot } from "#types/inference.ts";
import { ServiceFailure } from "#utils/speech/speechReply.ts";
import { SpeechRefusal } from "#utils/speech/speechTarget.ts";
import { byService } from "#utils/speech/whoHears.ts";
import { cloudSpeechHandlers } from "./cloudSpeechHandlers.ts";
import { dropDictation } from "./dictationSignal.ts";

const { page } = fakeShell().windows.create({ width: 1, height: 1 });
const recognise = vi.fn<Recognise>(async () => ({ success: true, text: "Hi." }));
const speechInForce = { recognise };
/**
 * The server ends with the test. A test may also end it earlier, so `end` has to bear a second
 * call.
 */
async function serve(answer: SpeechAnswer = {}, token: string | null = "t") {
	const server = await startSpeechServer(() => answer);
	onTestFinished(server.end);
	const { cloudSpeech, ffmpeg } = speechServices({ url: server.url, token });
	return { ...server, ffmpeg, handlers: cloudSpeechHandlers({ cloudSpeech, speechInForce, ffmpeg }) };
}
/**
 * `ffmpeg` stands after the spread and so replaces the one from `speechServices`. Its `readAsWav`
 * gives a plain `Uint8Array`, whereas reading a file gives a `Buffer`, which lets a test tell the
 * two ways apart.
 */
const offline = () =>
	cloudSpeechHandlers({
		...speechServices(),
		speechInForce,
		ffmpeg: { readAsWav: async () => new Uint8Array(1) },
	});
/**
 * `truncateSync` also lengthens: it fills up with zeros to the size wanted, so a file of 25 MB
 * needs no buffer of that size here. With `bytes` of 1 it cuts the text down instead.
 */
function recordingOf(bytes: number) {
	const file = join(temporaryFolder(), "Talk.M4A");
	writeFileSync(file, "speech");
	truncateSync(file, bytes);
	return file;
}

test("without a cloud everything is answered at once", async () => {
	const handlers = offline();
	expect([
		await handlers.cloudTranscribe.fromPage(page, new Uint8Array(1), {}),
		await handlers.transcribeAudioFileCloud.fromPage(page, "/nowhere"),
		await handlers.cloudHealthCheck(),
		await handlers.getSttConfig(),
		await handlers.getNoteRecordingConfig(),
	]).toEqual([
		{ success: false, error: "Cloud transcription is disabled. Please use a local provider." },
		{ success: false, error: "Cloud file transcription is disabled. Please use a local provider." },
		{ ok: true, status: "ok", usingLocalSupabase: true },
		{ success: true, providers: [] },
		{ success: true, providers: [] },
	]);
});

test("a dictation carries an id that the cloud and its row share", async () => {
	const { heard, handlers } = await serve({ body: { text: "Hi.", sttModel: "m", sttWordCount: 1 } });
	const answer = await handlers.cloudTranscribe.fromPage(page, new Uint8Array(4), {
		language: "en",
		sendLogs: "false",
	});
	const sent = Object.fromEntries(heard[0]?.fields ?? []);
	// The keys keep the order in which the parts came, so this fixes the order of the form as well
	// as the names in it.
	expect(Object.keys(sent).join()).toBe(
		"file,language,sendLogs,clientType,appVersion,clientVersion,sessionId,clientTranscriptionId",
	);
	// The id is random, so it is taken from what the server heard and then looked for in the
	// answer. The check of the keys above makes sure that it isn't undefined on both sides.
	const { clientTranscriptionId } = sent;
	expect(answer).toMatchObject({
		success: true,
		text: "Hi.",
		clientTranscriptionId,
		sttModel: "m",
		sttWordCount: 1,
	});
});

test("a cloud that can't be reached says why in the user's words", async () => {
	const { end, handlers } = await serve();
	// The address stays configured after the server has gone, so the connection is refused.
	// Without an address the answer would be that the cloud is disabled.
	end();
	const refused = { code: "ECONNREFUSED", messageKey: "streaming.errors.cloudUnreachable.refused" };
	expect(await handlers.cloudTranscribe.fromPage(page, new Uint8Array(4), {})).toMatchObject({
		success: false,
		...refused,
	});
	expect(await handlers.cloudHealthCheck()).toEqual({ ok: false, ...refused });
	expect(await handlers.getSttConfig()).toBeNull();
});

// A 401 and a 503 become answers that a window can act on. A 500 and a body that isn't JSON both
// give null, just as an unreachable cloud does.
test.each<[SpeechAnswer, object | null]>([
	[{ body: { streamingProvider: "deepgram" } }, { success: true, streamingProvider: "deepgram" }],
	[{ status: 401 }, { success: false, error: "Session expired", code: "AUTH_EXPIRED" }],
	[{ status: 503 }, { success: false, error: "Request timed out", code: "SERVER_ERROR" }],
	[{ status: 500 }, null],
	[{ body: "<p>" }, null],
])("the cloud's configuration %j is answered as %j", async (answer, expected) => {
	const { handlers } = await serve(answer);
	expect(await handlers.getSttConfig()).toEqual(expected);
});

test("a long file is read in pieces, and its window sees how far it is", async () => {
	const { heard, ffmpeg, handlers } = await serve({ body: { text: "Hi." } });
	// Replaced after the handlers were built, which works because they hold the same `ffmpeg`
	// object and look the method up when they call it.
	ffmpeg.splitAudioFile = async (_input, folder) => {
		const files = [join(folder, "chunk-000.mp3"), join(folder, "chunk-001.mp3")];
		for (const file of files) writeFileSync(file, "speech");
		return files;
	};
	// The border itself still goes whole: 4,194,304 bytes make one request under the file's own
	// name, and one byte more makes two pieces.
	const limit = 4 * 1024 * 1024;
	await handlers.transcribeAudioFileCloud.fromPage(page, recordingOf(limit));
	expect([heard.length, heard[0]?.fields[0]]).toEqual([1, ["file", "Talk.M4A (audio/mp4)"]]);
	const answer = await handlers.transcribeAudioFileCloud.fromPage(page, recordingOf(limit + 1));
	expect(answer).toEqual({ success: true, text: "Hi. Hi." });
	// The values come in the order stage, total, completed, so "transcribing 2 1" means one of two
	// pieces is done. The file that went whole told nothing, or there would be more than four
	// steps.
	const steps = page.sent.map(([, progress]) => Object.values(progress as object).join(" "));
	expect(steps).toEqual(["splitting 0 0", "transcribing 2 0", "transcribing 2 1", "transcribing 2 2"]);
	const webm = [0x1a, 0x45, 0xdf, 0xa3];
	// The same opening bytes twice count as two recordings. Each is sent by itself, so the
	// server's one "Hi." comes back twice.
	const ofTwoMicrophones = new Uint8Array([...webm, ...webm]); // a service may read the first only
	expect(await handlers.cloudTranscribe.fromPage(page, ofTwoMicrophones, {})).toMatchObject({
		text: "Hi. Hi.",
	});
});

test("no service gets the rest of a dictation that was discarded", async () => {
	const { cloudTranscribe, transcribeDictation } = (await serve({ body: { text: "Hi." } })).handlers;
	// This service never answers; it only rejects once the signal aborts. The test would hang if
	// the signal didn't get through to `recognise`. It holds for one call, after which the usual
	// answer is back.
	recognise.mockImplementationOnce(
		(_audio, _choice, { signal }) =>
			new Promise((_answer, refuse) => signal?.addEventListener("abort", () => refuse(new Error("aborted")))),
	);
	const heard = transcribeDictation.fromPage(page, new Uint8Array(1), { hearer: byService("groq") });
	// Nothing is awaited before this, so the handler must have registered its signal by the time
	// it returns its promise. Otherwise there would be nothing to abort.
	dropDictation(page);
	await expect(heard).rejects.toThrow("aborted");
	// A new dictation gets a new signal, so the abort above doesn't touch it. Here the abort
	// becomes an answer, whereas `transcribeDictation` lets it reject.
	const heardByAccount = cloudTranscribe.fromPage(page, new Uint8Array(1));
	dropDictation(page);
	expect(await heardByAccount).toMatchObject({ success: false });
});

const settings = { cloudTranscriptionProvider: "groq", preferredLanguage: "de-AT" };
const sendOwn = (bytes: number, change: object = {}) =>
	offline().transcribeAudioFileByok(recordingOf(bytes), {
		...settings,
		...change,
	} as TranscriptionSettingsSnapshot);

test("a file under the user's own key goes where the settings say, unless it is too large", async () => {
	const limit = 25 * 1024 * 1024;
	// A server of the user's own is exempt from the limit: the file of 25 MB and one byte is
	// converted and sent.
	const ownServer = { transcriptionMode: "self-hosted", remoteTranscriptionUrl: "http://nas.local" };
	expect(await sendOwn(limit + 1, ownServer)).toEqual({ success: true, text: "Hi." });
	// Forgets the call to the user's own server, so that the list below holds only those to the
	// provider.
	recognise.mockClear();
	expect(await sendOwn(limit)).toEqual({ success: true, text: "Hi." });
	expect(await sendOwn(limit + 1)).toMatchObject({ success: false, error: expect.stringContaining("25 MB") });
	// One call for two files shows that the larger one was refused before `recognise`. The
	// `Buffer` shows that the other went as it is, without conversion, and "de-AT" was cut down to
	// "de".
	expect(recognise.mock.calls).toEqual([
		[expect.any(Buffer), { hearer: byService("groq"), language: "de" }, expect.anything()],
	]);
});

// Only failures about the key get words of their own; the others keep the message they came with.
test.each([
	[new ServiceFailure(401, "no"), "Invalid API key. Check your key in Settings."],
	[new ServiceFailure(429, "Out of credit"), "Out of credit"],
	[new SpeechRefusal("noKey", "none"), "No API key configured. Add your key in Settings."],
	[new Error("Its own words"), "Its own words"],
])("%s says what to do about it", async (failure, error) => {
	recognise.mockRejectedValueOnce(failure);
	expect(await sendOwn(1)).toMatchObject({ success: false, error });
});
