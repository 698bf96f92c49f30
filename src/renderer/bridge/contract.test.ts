// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from "vitest";
import { type AppBridge, contract } from "#bridge/appBridge.ts";
import type { Row } from "#bridge/define.ts";
import { type Base64, encodeMessage, MessageReader } from "#utils/ipc/codec.ts";
import { type MainMessage, RECEIVE_GLOBAL, SEND_GLOBAL } from "#utils/ipc/wire.ts";
import { buildBridge } from "./buildBridge.ts";
import { createPageTransport } from "./pageTransport.ts";

/** No bytes cross in these tests. */
const base64: Base64 = { encode: () => "", decode: () => new Uint8Array() };
/**
 * Both ends of the wire are functions on the global object: the page sends through one, and the
 * main process calls the other.
 */
const page = globalThis as unknown as Record<string, (packet: string) => void>;
let sent: unknown[];
let bridge: AppBridge;

// A new bridge, reader and list for each test, so no subscription or message carries over.
beforeEach(() => {
	const reader = new MessageReader(base64);
	sent = [];
	page[SEND_GLOBAL] = (packet) => void sent.push(reader.read(packet)?.message);
	// Each row of the kind "local" needs its function here, as buildBridge throws for one that is
	// missing.
	const locals = {
		getPlatform: () => "linux",
		getPathForFile: () => "",
		getBuildSettings: () => ({}),
		listens() {},
	};
	bridge = buildBridge(Object.values(contract), createPageTransport(), locals) as unknown as AppBridge;
});
/**
 * Plays the main process: a message may be split into several packets, which are handed over in
 * order.
 */
const receive = (message: MainMessage) => {
	for (const packet of encodeMessage(message, base64)) page[RECEIVE_GLOBAL]?.(packet);
};
const deliver = (channel: string, ...values: unknown[]) => receive(["event", channel, values]);
const rows = Object.values(contract).flatMap((table) => Object.entries<Row>(table));

test("every subscription hears its event in its own form", () => {
	// How many arguments a callback gets: the value alone, nothing, or the message object and the
	// value.
	const expected = { payload: 1, signal: 0, raw: 2 };
	// Collects the rows that fail instead of stopping at the first, so that a failure lists them
	// by name.
	const wrong = rows.filter(([name, row]) => {
		if (row.kind !== "event") return false;
		const heard: number[] = [];
		// The names are known only at run time, so one member's name serves the types for all.
		const subscribe = bridge[name as "onNoteAdded"] as unknown as (
			call: (...values: unknown[]) => void,
		) => () => void;
		const remove = subscribe((...values) => heard.push(values.length));
		deliver(row.channel, { any: "value" });
		remove();
		// Sent once more after unsubscribing: a second entry in heard would show that the removal
		// had no effect.
		deliver(row.channel, { any: "value" });
		return heard.length !== 1 || heard[0] !== expected[row.delivery];
	});
	expect(wrong.map(([name]) => name)).toEqual([]);
});

test("every question reaches whoever answers it", async () => {
	const questions = rows.flatMap(([name, row]) => (row.kind === "question" ? [{ name, ...row }] : []));
	// Each answers with its own name, so an answer from the wrong channel would be noticed.
	for (const { name } of questions) bridge[name as "answerTextBeforeCaret"](() => name);
	// The position in the list is the question's id, and the expected answers below are numbered
	// the same way.
	for (const [id, { channel }] of questions.entries()) receive(["question", id, channel, []]);
	const answers = questions.map(({ name }, id) => ["answer", id, name]);
	await vi.waitFor(() => expect(sent.slice(1)).toEqual(answers)); // the first says what is heard
});

// Covers rows that pack their arguments: the main process gets one object, or an empty one where
// the caller gave nothing.
test("members that reshape what they were given", () => {
	void bridge.showModelWizard();
	void bridge.finishModelWizard();
	void bridge.setSpeakerDiarizationEnabled(true);
	bridge.notifyDictationTargetChanged(5);
	bridge.gcalSendSupabaseRefreshResult("r1", null as never);
	// The arguments come last in a message, whether it is a request or a plain send, so the same
	// look fits both.
	expect(sent.map((message) => (message as unknown[]).at(-1))).toEqual([
		[{}],
		[{}],
		[{ enabled: true }],
		[5, {}],
		[{ requestId: "r1", result: null }],
	]);
});
