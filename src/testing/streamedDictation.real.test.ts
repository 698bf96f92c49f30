import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import { type StreamingDesk, startStreamingDesk } from "./streamingDesk.ts";
import { until } from "./testDesktop.ts";

const SENTENCE = "we need to buy new chairs for the office";

let desk: StreamingDesk;
/** Where whole recordings go under the same key. */
const uploads: number[] = [];
const uploadServer = createServer((request, response) => {
	let size = 0;
	request.on("data", (data: Buffer) => void (size += data.length));
	request.on("end", () => {
		uploads.push(size);
		response.setHeader("content-type", "application/json").end(JSON.stringify({ text: `${SENTENCE} today` }));
	});
});

beforeAll(async () => {
	await new Promise<void>((resolve) => uploadServer.listen(0, "127.0.0.1", resolve));
	const base = `http://127.0.0.1:${(uploadServer.address() as AddressInfo).port}`;
	desk = await startStreamingDesk();
	await desk.app.main((_app, address) => {
		const { fetch } = globalThis;
		globalThis.fetch = (url, init) => fetch((url as string).replace("https://api.openai.com", address), init);
	}, base);
});
afterAll(async () => {
	uploadServer.close();
	await desk.end();
});
afterEach(() => {
	desk.service.lastWords = [];
	uploads.length = 0;
});

const recordings = () => desk.app.main(({ made }) => made.databaseManager.getTranscriptions());
const session = () => until(() => desk.service.sessions.findLast(({ sound }) => sound.length > 0));
const start = async () => {
	await until(desk.isIdle, "the end of the dictation before");
	await desk.pressHotkey();
	await until(desk.isRecording, "recording");
};

test("streamed words arrive in the window that has the focus", async () => {
	desk.service.lastWords = [SENTENCE];
	await desk.dictate(SENTENCE);
	await until(desk.text.read);
	expect(desk.text.read()).toBe(SENTENCE);
	await until(async () => (await recordings())[0]?.status === "completed");
	expect(await recordings()).toMatchObject([
		{
			text: SENTENCE,
			has_audio: 1,
			provider: "openai-realtime-streaming",
			model: "gpt-live-transcribe",
		},
	]);
	expect((await session()).sound.length / 48_000).toBeGreaterThan(2.5);
	expect(uploads).toEqual([]);
});

test("a line that is cut in mid-sentence costs no word", async () => {
	const before = desk.text.read();
	await start();
	await desk.microphone.say("we need to buy");
	const cut = await session();
	cut.partial(1, "we need");
	cut.socket.terminate();
	const notices = () => desk.app.page<string>("mainWindow", "document.querySelector('.toasts').textContent");
	await until(async () => (await notices()).includes("Keep speaking"));
	await desk.microphone.say("new chairs for the office today");
	expect(await desk.isRecording()).toBe(true);
	await desk.pressHotkey();
	await until(() => desk.text.read().endsWith("today"));
	expect(desk.text.read()).toBe(`${before} ${SENTENCE} today`);
	expect(uploads).toHaveLength(1);
	await until(async () => (await recordings())[0]?.status === "completed", "the row");
});

test("a cancelled dictation reaches no window and leaves nothing", async () => {
	const [text, rows] = [desk.text.read(), await recordings()];
	desk.service.lastWords = ["not wanted"];
	await start();
	await desk.microphone.say("not wanted");
	const { final, socket } = await session();
	final(1, "not wanted");
	await desk.app.desktop.run("xdotool", "key", "shift+Escape");
	await until(() => socket.readyState === socket.CLOSED);
	await expect.poll(recordings).toEqual(rows);
	expect(desk.text.read()).toBe(text);
});

test("a press by mistake leaves neither row nor sound", async () => {
	const kept = async () => [
		await recordings(),
		await desk.app.desktop.run("find", desk.app.home, "-name", "*.webm"),
	];
	const before = await kept();
	await start();
	await new Promise((next) => setTimeout(next, 200)); // sooner it counts as the same press
	await desk.pressHotkey();
	await until(() =>
		desk.app.page("mainWindow", "document.querySelector('.toasts').textContent.includes('No Audio')"),
	);
	await until(async () => JSON.stringify(await kept()) === JSON.stringify(before));
});
