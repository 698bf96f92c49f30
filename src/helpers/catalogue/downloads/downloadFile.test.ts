/*
 * Runs whole downloads against a local server and compares what was asked for, what lies on the
 * disk and what the caller was told. `place` starts the server with its replies in the order of
 * the requests, and a lone reply serves the later attempts too. A test can first leave a part with
 * its sidecar, so that `downloadFile` meets the state of an earlier call. The two versions, `old`
 * and `renewed`, differ in bytes, length and tag, so a file mixed from both can't pass for either.
 */
import { createHash, randomBytes } from "node:crypto";
import { existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { type FileServer, type Reply, startFileServer } from "#testing/fileServer.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { type DownloadOptions, downloadFile } from "./downloadFile.ts";
import { followRedirect } from "./httpGet.ts";
import { writeSidecar } from "./sidecar.ts";

const old = { body: randomBytes(1_000_000), etag: '"v1"' };
const renewed = { body: randomBytes(1_100_000), etag: '"v2"' };
/**
 * Belongs to `renewed` alone: given together with `old`, it forces a mismatch.
 */
const sha256 = createHash("sha256").update(renewed.body).digest("hex");

interface Place {
	server: FileServer;
	file: string;
	/** How long was waited between two attempts. */
	waits: number[];
	fetchFile(options?: DownloadOptions): Promise<string>;
	/** Leaves a part behind, as an interrupted download does. */
	leavePart(body: Buffer, sidecar?: { url?: string; etag?: string | null }): Promise<void>;
}
async function place(...replies: Reply[]): Promise<Place> {
	const server = await startFileServer(...replies);
	onTestFinished(() => server.close());
	const file = join(temporaryFolder(), "model.gguf");
	const waits: number[] = [];
	// Silence counts as a stall after 200 ms, and the pauses between attempts are only noted down,
	// so four attempts take no seconds of backoff.
	const timing = { stallMs: 200, wait: async (ms: number) => void waits.push(ms) };
	return {
		server,
		file,
		waits,
		fetchFile: (options) => downloadFile(`${server.address}/model`, file, options, timing),
		// The defaults replace only `undefined`: an etag of `null` stays `null` and stands for a
		// server that gave no tag.
		leavePart: async (body, { url = `${server.address}/model`, etag = old.etag } = {}) => {
			writeFileSync(`${file}.tmp`, body);
			// A size of 0 agrees with any expected size, so the address alone decides whether the
			// part is accepted.
			await writeSidecar(`${file}.tmp`, { url, expectedSize: 0, sha256: null, etag, startedAt: 1 });
		},
	};
}
const partOf = ({ file }: Place) => readFileSync(`${file}.tmp`);

test("a file that was replaced after half of it had come arrives whole in its new version", async () => {
	// The cut is retried within the first call, but the 503 ends it. That status doesn't discard
	// the part, so the second call has something to go on with.
	const here = await place({ ...old, cutAfter: 400_000 }, { status: 503 }, renewed);
	await expect(here.fetchFile()).rejects.toThrow("HTTP 503");
	expect(existsSync(here.file)).toBe(false);
	const { length } = partOf(here);
	expect(await here.fetchFile()).toBe(here.file);
	// The tag of the old version goes along with the range. The server has "v2" by now and has to
	// send everything instead of the rest.
	expect(here.server.requests.at(-1)).toMatchObject({ range: `bytes=${length}-`, "if-range": '"v1"' });
	expect(here.server.requests.at(-1)).toMatchObject({ "user-agent": "Corvalen/1.0" });
	expect(readFileSync(here.file).equals(renewed.body)).toBe(true);
	expect(readdirSync(join(here.file, ".."))).toEqual(["model.gguf"]);
});

const half = renewed.body.subarray(0, 500_000);
/**
 * Answers with the bytes from `start` on, whatever the request asked for, and so can contradict
 * the range or the tag.
 */
const piece = (start: number, etag = renewed.etag): Reply => {
	const { length } = renewed.body;
	return (response) =>
		response
			.writeHead(206, { etag, "content-range": `bytes ${start}-${length - 1}/${length}` })
			.end(renewed.body.subarray(start));
};
// In `ranges`, "500000" is a request from that byte on, and "all" one without a range. A piece
// that doesn't fit costs a second request from the beginning, whereas a part from another address
// is dropped before the first. A missing tag on either side counts as the same version, which
// leaves the checksum to judge the joined file.
test.each<[string, { replies: Reply[]; sidecar?: { url?: string; etag?: string | null }; ranges: string[] }]>(
	[
		["goes on after its last byte", { replies: [renewed], ranges: ["500000"] }],
		["has no tag to ask with", { replies: [renewed], sidecar: { etag: null }, ranges: ["500000"] }],
		[
			"belongs to a version that the server doesn't tell apart",
			{ replies: [piece(500_000), renewed], sidecar: { etag: '"v1"' }, ranges: ["500000", "all"] },
		],
		["is answered with another piece", { replies: [piece(400_000), renewed], ranges: ["500000", "all"] }],
		["is ignored by the server", { replies: [{ ...renewed, ignoresRange: true }], ranges: ["500000"] }],
		[
			"was fetched from elsewhere",
			{ replies: [renewed], sidecar: { url: "http://127.0.0.1/other" }, ranges: ["all"] },
		],
	],
)("a part that %s ends in the right file", async (_case, { replies, sidecar, ranges }) => {
	const here = await place(...replies);
	await here.leavePart(half, { etag: renewed.etag, ...sidecar });
	await here.fetchFile({ sha256 });
	expect(readFileSync(here.file).equals(renewed.body)).toBe(true);
	const asked = here.server.requests.map(({ range }) => range?.replace(/^bytes=(\d+)-$/, "$1") ?? "all");
	expect(asked).toEqual(ranges);
});

test("what was whole when the application ended is checked and installed without another byte", async () => {
	const here = await place(renewed);
	// The request starts at byte 1,100,000 of 1,100,000, so nothing is left to send. The part
	// counts as complete only because the server's total equals its size and the tags agree.
	await here.leavePart(renewed.body, { etag: renewed.etag });
	const told: number[][] = [];
	await here.fetchFile({ sha256, onProgress: (...bytes) => told.push(bytes) });
	expect(readFileSync(here.file).equals(renewed.body)).toBe(true);
	expect([here.server.sentBytes, told]).toEqual([0, [[1_100_000, 1_100_000]]]);
});

test("a server that takes requests and says nothing isn't waited for either", async () => {
	const here = await place(() => {});
	await expect(here.fetchFile()).rejects.toThrow("Download stalled");
	// The first attempt and the three retries that are the default.
	expect(here.server.requests).toHaveLength(4);
});

test("a silent server is asked four times, each time for what is missing", async () => {
	const here = await place({ ...old, silentAfter: 100_000 });
	await expect(here.fetchFile()).rejects.toThrow("Download stalled — no data received for 0.2s");
	// The pause doubles from 1000 ms. The count of attempts would start again only after more than
	// 50,000,000 new bytes in one attempt, and here each brings 100,000.
	expect(here.waits).toEqual([1000, 2000, 4000]);
	const ranges = here.server.requests.map(({ range }) => range);
	expect(ranges).toEqual([undefined, "bytes=100000-", "bytes=200000-", "bytes=300000-"]);
	// Four times 100,000 bytes, joined without a gap or a repetition.
	expect(partOf(here).equals(old.body.subarray(0, 400_000))).toBe(true);
});

// Each case starts with the first 500,000 bytes of `old`. Four requests mean that the error's code
// is one to retry; a bare HTTP status isn't. The part goes when its bytes are in doubt or the file
// is gone, as with 404, but stays after 429. The repeated cut adds at most 100 bytes an attempt,
// so the count in its message still begins with 500.
test.each<[string, Reply, DownloadOptions, string, { requests: number; keepsPart: boolean }]>([
	["busy", { status: 429 }, {}, "HTTP 429", { requests: 1, keepsPart: true }],
	["gone", { status: 404 }, {}, "HTTP 404", { requests: 1, keepsPart: false }],
	[
		"cut again and again",
		{ ...old, cutAfter: 100 },
		{},
		"incomplete: received 500",
		{ requests: 4, keepsPart: true },
	],
	[
		"much too small",
		old,
		{ expectedSize: 2_000_000 },
		"corrupted: file is 1MB, expected at least 2MB",
		{ requests: 1, keepsPart: false },
	],
	[
		"not what it should be",
		old,
		{ sha256 },
		`expected ${sha256.slice(0, 16)}…, got`,
		{ requests: 1, keepsPart: false },
	],
	[
		"longer than it should be",
		(response) => {
			// The head fits the part and promises 500,000 bytes, but 600,000 follow: 500,000 +
			// 600,000 makes the 1,100,000 of the message.
			response.writeHead(206, { "content-range": "bytes 500000-999999/1000000" });
			response.end(old.body.subarray(400_000));
		},
		{},
		"corrupted: received 1100000 of 1000000",
		{ requests: 1, keepsPart: false },
	],
	[
		"a network's page to sign in",
		(response) => response.writeHead(200, { "content-type": "text/html; charset=utf-8" }).end("<html>"),
		{},
		"a page in place of the file",
		{ requests: 4, keepsPart: true },
	],
	[
		"packed on its way",
		(response) => response.writeHead(200, { "content-encoding": "gzip" }).end(),
		{},
		"packs the file",
		{ requests: 1, keepsPart: true },
	],
])(
	"a file that is %s never gets its name",
	async (_case, reply, options, message, { requests, keepsPart }) => {
		const here = await place(reply);
		await here.leavePart(old.body.subarray(0, 500_000));
		await expect(here.fetchFile(options)).rejects.toThrow(message);
		expect(here.server.requests).toHaveLength(requests);
		expect(existsSync(here.file)).toBe(false);
		// Two entries are the part and its sidecar; the lock is gone once the call has ended.
		expect(readdirSync(join(here.file, ".."))).toHaveLength(keepsPart ? 2 : 0);
	},
);

test("a file has to be the one that its host has named before it led elsewhere", async () => {
	// The redirect itself carries the digest. It is used because the caller passes no `sha256` of
	// its own.
	const elsewhere = { status: 302, headers: { location: "/there", "x-linked-etag": `"${sha256}"` } };
	const here = await place(elsewhere, old, elsewhere, renewed);
	// A mismatch isn't retried, so this call uses up exactly two replies and the next one begins
	// with the second redirect.
	await expect(here.fetchFile()).rejects.toThrow("Checksum mismatch");
	expect(readdirSync(join(here.file, ".."))).toEqual([]);
	await here.fetchFile();
	expect(readFileSync(here.file).equals(renewed.body)).toBe(true);
});

test("without a length from the server, the estimate only feeds the progress", async () => {
	const here = await place({ ...renewed, hasNoLength: true });
	const totals = new Set<number>();
	// The digest is also accepted with a prefix and in capitals. The real 1,100,000 bytes are less
	// than a tenth below the estimate, so the size check passes.
	const options = { expectedSize: 1_200_000, sha256: `sha256:${sha256.toUpperCase()}` };
	await here.fetchFile({ ...options, onProgress: (_received, total) => totals.add(total) });
	expect([...totals]).toEqual([1_200_000]);
});

test("a stop takes effect at once and leaves what has come; meanwhile nobody else may write there", async () => {
	const here = await place({ ...old, silentAfter: 300_000 }, old);
	const user = new AbortController();
	const downloading = here.fetchFile({ signal: user.signal });
	// Refused when claiming the part, before any request, so the second reply is still there for
	// the last call.
	await expect(here.fetchFile()).rejects.toThrow("already being downloaded");
	// Polled often, because after 200 ms of silence a retry would take the second reply and the
	// part would grow beyond 300,000.
	await expect.poll(() => partOf(here).length, { interval: 5 }).toBe(300_000);
	user.abort();
	await expect(downloading).rejects.toMatchObject({ message: "Download cancelled", isAbort: true });
	expect(partOf(here)).toHaveLength(300_000);
	await here.fetchFile();
	expect(readFileSync(here.file).equals(old.body)).toBe(true);
});

test("a protected connection is never left", () => {
	expect(followRedirect("https://a.example/x/y", "../z")).toBe("https://a.example/z");
	// Going from https to http throws instead of returning an address.
	expect(() => followRedirect("https://a.example/", "http://b.example/")).toThrow("unprotected");
});
