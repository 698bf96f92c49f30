/*
 * Drives the queue of the local model with a fake that answers, fails or finishes loading only
 * when a test says so. Each run lands in `calls` with its text, its options and its two ways out,
 * so the order of that list is the order in which the model got its work. An entry that nobody
 * settles keeps the queue occupied. Time is real here, which is why checks on later runs poll.
 */
import { expect, test } from "vitest";
import type { RunOptions } from "#helpers/catalogue/modelManager.ts";
import { silentLog } from "#testing/silentLog.ts";
import type { ModelAnswer } from "#utils/reasoning/providerWire.ts";
import { calculateMaxTokens, LocalReasoningService } from "./localReasoningService.ts";

/** A model that answers when it is told to. */
function create() {
	const calls: {
		text: string;
		options: RunOptions;
		answer: (text: string, isCut?: boolean) => void;
		reject: (error: Error) => void;
	}[] = [];
	const runInference = (_model: string, text: string, options: RunOptions = {}) =>
		new Promise<ModelAnswer>((resolve, reject) => {
			// Without this an interrupted run would stay pending, and the queue, which awaits it,
			// would never reach the next turn.
			options.signal?.addEventListener("abort", () => reject(new Error("aborted")));
			calls.push({ text, options, reject, answer: (text, isCut = false) => resolve({ text, isCut }) });
		});
	const modelManager = {
		ensureLlamaCpp: async () => true as const,
		getModelsWithStatus: async () => [],
		runInference,
	};
	// A patience of 30 ms instead of the default 2000 lets an interruption happen within a test.
	return { calls, service: new LocalReasoningService({ modelManager, log: silentLog, patienceMs: 30 }) };
}
const summary = { purpose: "summary" } as const;

test("dictations come first, and one that has waited for a summary interrupts it, which is written again", async () => {
	const { calls, service } = create();
	const texts = () => calls.map(({ text }) => text);
	const first = service.processText("brew", "m", summary);
	const later = service.processText("other brew", "m", summary);
	const dictated = service.processText("words", "m");
	// No wait is needed: the first turn reaches `runInference` synchronously, inside
	// `processText`.
	expect(texts()).toEqual(["brew"]);
	await expect.poll(texts).toEqual(["brew", "words"]);
	calls[1]?.answer("<think>hm</think> Words. ");
	expect(await dictated).toBe("Words.");
	// The interrupted turn goes back to the front of the list, so "brew" runs again before "other
	// brew", which has not had its turn yet.
	await expect.poll(texts).toEqual(["brew", "words", "brew"]);
	calls[2]?.answer("a summary");
	expect(await first).toBe("a summary");
	await expect.poll(texts).toHaveLength(4);
	calls[3]?.answer("another");
	expect(await later).toBe("another");
});

test("a dictation waits for another one, however long it takes, and a failure ends only its own", async () => {
	const { calls, service } = create();
	const first = service.processText("one", "m", { temperature: 0, disableThinking: false, maxTokens: 300 });
	const second = service.processText("two", "m");
	// Twice the patience: the timer has fired by then, but it aborts only a summary, and a
	// dictation is running.
	await new Promise((resolve) => setTimeout(resolve, 60));
	expect(calls).toHaveLength(1);
	// A temperature of 0 is falsy and gives way to 0.7. The 300 stays, since the minimum of 512
	// applies only to a calculated limit.
	expect(calls[0]?.options).toMatchObject({ temperature: 0.7, disableThinking: false, maxTokens: 300 });
	calls[0]?.reject(new Error("out of memory"));
	await expect(first).rejects.toThrow("out of memory");
	await expect.poll(() => calls).toHaveLength(2);
	calls[1]?.answer("2");
	expect(await second).toBe("2");
});

test("a tidied text that was cut leaves the words as they were said; other answers show that their end is missing", async () => {
	const { calls, service } = create();
	const answers = (["cleanup", "answer"] as const).map((purpose) =>
		service.processText("a b c", "m", { purpose }),
	);
	calls[0]?.answer("A b", true);
	await expect.poll(() => calls).toHaveLength(2);
	calls[1]?.answer("A b", true);
	expect(await Promise.all(answers)).toEqual(["a b c", "A b …"]);
});

test("a question that was called off makes room for the next one", async () => {
	const { calls, service } = create();
	const stop = new AbortController();
	const given = service.processText("one", "m", summary, stop.signal);
	const next = service.processText("two", "m", summary);
	// The caller's signal is part of the turn's `end`, so the run is rejected for good instead of
	// being queued again.
	stop.abort();
	await expect(given).rejects.toThrow("aborted");
	await expect.poll(() => calls).toHaveLength(2);
	calls[1]?.answer("2");
	expect(await next).toBe("2");
});

test("while a model takes its time to load, dictations don't wait for it one after the other", async () => {
	let isLoaded = () => {};
	const loading = new Promise<void>((resolve) => {
		isLoaded = resolve;
	});
	const service = new LocalReasoningService({
		modelManager: {
			ensureLlamaCpp: async () => true as const,
			getModelsWithStatus: async () => [],
			// Deaf to its signal until loaded, this model leaves a turn that was given up as the
			// current one. That state is what makes the queue refuse "two" at once.
			runInference: async (_model, text, options) => {
				await loading;
				options?.signal?.throwIfAborted();
				return { text, isCut: false };
			},
		},
		log: silentLog,
	});
	const stop = new AbortController();
	const tidying = { purpose: "cleanup" } as const;
	const first = service.processText("one", "m", tidying, stop.signal);
	stop.abort();
	await expect(service.processText("two", "m", tidying)).rejects.toThrow("while it was loading");
	isLoaded();
	await expect(first).rejects.toThrow("aborted");
	expect(await service.processText("three", "m", tidying)).toBe("three");
});

test("as many tokens as a text may need", () => {
	// Twice the length, kept within bounds: 200 rises to 512, 2000 stays, 6000 falls to 4096.
	expect([100, 1000, 3000].map(calculateMaxTokens)).toEqual([512, 2000, 4096]);
});
