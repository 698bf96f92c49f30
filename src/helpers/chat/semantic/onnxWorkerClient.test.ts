/*
 * Checks the client's restarts, time limit and queue limit against a small real child process,
 * whose program is written to a temporary folder. Time is faked, so that waits of seconds pass at
 * once, while the messages between the processes take their real course.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { silentLog } from "#testing/silentLog.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { OnnxWorkerClient } from "./onnxWorkerClient.ts";

beforeEach(() => void vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] }));
afterEach(() => void vi.useRealTimers());

/** Answers a ping, dies of a voice, and says nothing to anything else. */
const PROGRAM = `process.on("message", ({ id, method }) => {
	if (method === "ping") process.send({ id, result: "here" });
	if (method === "speaker.load") process.exit(3);
	if (method === "shutdown") process.exit(0);
});`;

function startClient() {
	const dataPath = temporaryFolder();
	const program = join(dataPath, "worker.cjs");
	writeFileSync(program, PROGRAM);
	const delays: number[] = [];
	// The client's one `info` message announces a restart, so this collects the waits in their
	// order.
	const info = (_: string, about: unknown) => delays.push((about as { delay: number }).delay);
	const client = new OnnxWorkerClient({ program, dataPath, log: { ...silentLog, info } });
	onTestFinished(() => client.stop());
	const crash = () =>
		expect(client.request("speaker.load", { modelPath: "" })).rejects.toThrow("ONNX worker crashed");
	return { client, crash, delays };
}

test("each crash in a row is waited for longer, until it is given up; an answer ends the row", async () => {
	const { client, crash, delays } = startClient();
	await crash();
	await expect(client.request("ping", {})).rejects.toThrow("worker restarting");
	vi.runOnlyPendingTimers();
	expect(await client.request("ping", {})).toBe("here");
	// The ping above has set the count back, so these six crashes begin at 1000 again: five are
	// waited for up to 16,000, and the sixth finds no wait left.
	for (let time = 0; time < 6; time++) {
		await crash();
		vi.runOnlyPendingTimers();
	}
	expect(delays).toEqual([1000, 1000, 2000, 4000, 8000, 16_000]);
	await expect(client.request("ping", {})).rejects.toThrow("worker unavailable");
	// One crash before the ping and six after it.
	expect(client.getGeneration()).toBe(7);
});

test("what isn't answered fails after half a minute, and the oldest at once when too many wait", async () => {
	const { client } = startClient();
	const asked = Array.from({ length: 1001 }, () => client.request("text.embed", { text: "" }));
	const ended = Promise.allSettled(asked);
	await expect(asked[0]).rejects.toThrow("ONNX worker request queue full");
	// The 1001st text has pushed out the first, and the ping pushes out the second; the other 999
	// run into the time limit.
	expect(await client.request("ping", {})).toBe("here"); // it takes the place of the next one
	vi.advanceTimersByTime(30_000);
	const reasons = (await ended).map((end) => end.status === "rejected" && String(end.reason));
	expect(reasons[1]).toBe("Error: ONNX worker request queue full");
	expect(new Set(reasons.slice(2))).toEqual(new Set(["Error: onnx worker request timeout: text.embed"]));
});
