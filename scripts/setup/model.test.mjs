/*
 * Runs fetchModel against a small HTTP server on this machine, with random bytes in place of a
 * model. Each test queues names of answers in `next`; the server takes one off for each request
 * and notes its Range header in `ranges`. The tests then look at the error that came back, the
 * files in the folder and the bytes of the target. The queue and the target are shared variables,
 * so the tests rely on running one after the other.
 */
import { createHash, randomBytes } from "node:crypto";
import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterAll, beforeEach, expect, test } from "vitest";
import { fetchModel, isNetworkFault } from "./model.mjs";

const content = randomBytes(300_000);
const sha1 = createHash("sha1").update(content).digest("hex");

const answers = {
	whole: (_from, response) => response.end(content),
	rest: (from, response) => response.writeHead(from > 0 ? 206 : 200).end(content.subarray(from)),
	cut: (from, response) => {
		response.writeHead(from > 0 ? 206 : 200, { "content-length": content.length - from });
		// The length announced is that of the whole remainder, so breaking off after 100,000 bytes
		// is a fault to the client and not an end. Two cuts leave 200,000 of the 300,000 bytes.
		response.write(content.subarray(from, from + 100_000), () => setTimeout(() => response.destroy(), 100)); // by then it has arrived
	},
	silent: (_from, response) => response.write(content.subarray(0, 1000)),
	nothingMore: (_from, response) => response.writeHead(416).end(),
	strange: (_from, response) => response.end("<title>Please sign in</title>"),
	missing: (_from, response) => response.writeHead(404).end(),
};
/** What the server does with the next requests. */
let next;
let ranges;
const server = createServer((request, response) => {
	ranges.push(request.headers.range);
	// "bytes=100000-" gives 100000, and a request without the header gives 0.
	const from = Number(/\d+/.exec(request.headers.range ?? "0"));
	answers[next.shift()](from, response);
});
await new Promise((listening) => server.listen(0, "127.0.0.1", listening));
const address = `http://127.0.0.1:${server.address().port}/model.bin`;
afterAll(() => server.close());

let target;
beforeEach(() => {
	ranges = [];
	// The folder "models" doesn't exist yet: fetchModel has to make it.
	target = join(mkdtempSync(join(tmpdir(), "model-")), "models", "model.bin");
});
/** Answers what went wrong. */
const fetchOnce = (change) =>
	fetchModel({ address, sha1, target, silenceMs: 1500, ...change }).catch((error) => error);
const filesThere = () => readdirSync(dirname(target));

test("a cut download goes on where it ended, and has its name when it is whole", async () => {
	next = ["cut", "cut", "rest"];
	expect(isNetworkFault(await fetchOnce())).toBe(true);
	writeFileSync(`${target}.tmp`, "the application fetches it too");
	expect(isNetworkFault(await fetchOnce())).toBe(true);
	// The part and its note stay for the next try, and the application's own model.bin.tmp is left
	// alone.
	expect(filesThere()).toEqual(["model.bin.setup.tmp", "model.bin.setup.tmp.json", "model.bin.tmp"]);
	expect(await fetchOnce()).toBeUndefined();
	expect(ranges.map(Boolean)).toEqual([false, true, true]);
	expect(filesThere()).toEqual(["model.bin", "model.bin.tmp"]);
	expect(readFileSync(target).equals(content)).toBe(true);
});

test.each([
	["comes from a server that gives only whole files", 1000, ["whole"]],
	["was all of it", content.length, ["nothingMore"]],
	["belongs to something else", "other", ["rest", "whole"]],
])("what is there already %s", async (_case, there, answered) => {
	// The silent answer ends in a timeout after 1.5 seconds and leaves a note with the address.
	// Without that note, the next call would delete the part that is planted below.
	next = ["silent"];
	expect(isNetworkFault(await fetchOnce())).toBe(true);
	writeFileSync(`${target}.setup.tmp`, there === "other" ? "other" : content.subarray(0, there));
	// With "other" planted, the server continues from byte 5, the hash is wrong, and a second
	// request fetches everything from the start.
	next = answered;
	expect(await fetchOnce()).toBeUndefined();
	expect(readFileSync(target).equals(content)).toBe(true);
});

test.each([
	["a page in place of the model", "strange", {}, "answers with something else"],
	["no such file", "missing", {}, "answers 404"],
	["no network", null, { address: "http://nowhere.invalid/model.bin" }, "fetch failed"],
])("%s leaves no model", async (_case, answer, change, message) => {
	// Without a network no request reaches the server, so the null is never looked up.
	next = [answer];
	const error = await fetchOnce(change);
	expect(error.message).toContain(message);
	expect(isNetworkFault(error)).toBe(answer === null);
	expect(filesThere()).not.toContain("model.bin");
});
