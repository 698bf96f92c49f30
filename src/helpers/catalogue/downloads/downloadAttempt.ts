import { type FileHandle, open } from "node:fs/promises";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { errorCode } from "#utils/lib/errorMessage.ts";
import { connectionError, DownloadError, httpError } from "./downloadError.ts";
import { type AnswerMeaning, judgeAnswer, parseContentRange } from "./downloadResume.ts";
import { httpGet } from "./httpGet.ts";
import { normalizeSha256 } from "./verifyFile.ts";

/** Each report may travel to every window. */
const PROGRESS_THROTTLE_MS = 100;
const LOST_CONNECTION = ["ECONNRESET", "ERR_STREAM_PREMATURE_CLOSE"];

export interface AttemptNeeds {
	url: string;
	partPath: string;
	/** Of the version that the part on the disk belongs to. */
	etag: string | null;
	/** For the progress, while the server doesn't say. */
	expectedSize: number;
	signal: AbortSignal;
	stallMs: number;
	/** Told before a byte of another version is stored. */
	onVersion(etag: string | null): Promise<void>;
	onProgress(receivedBytes: number, totalBytes: number): void;
}

interface Answer {
	/** As the models' host names it before it leads to where the file lies. */
	sha256: string | null;
	response: Response;
	meaning: AnswerMeaning;
}

/**
 * Asks once for what is missing of a file. Completes when the part on the disk is the whole, with the checksum that it
 * should have, where its host names one.
 */
export async function downloadAttempt(needs: AttemptNeeds): Promise<string | null> {
	const file = await open(needs.partPath, "a"); // whatever arrives follows what is there
	const stop = new AbortController();
	try {
		const { size } = await file.stat();
		let answer = await ask(needs, { size, etag: needs.etag }, stop);
		if (answer.meaning === "doesNotFit") {
			await answer.response.body?.cancel();
			await startOver(file, needs);
			answer = await ask(needs, { size: 0, etag: null }, stop);
		}
		await store(answer, file, needs, stop);
		return answer.sha256;
	} finally {
		stop.abort(); // an answer that nobody reads would keep its connection
		await file.close();
	}
}

/** Gives the attempt up, unless it is cleared in time. */
function awaitSign({ stallMs }: AttemptNeeds, stop: AbortController): NodeJS.Timeout {
	const message = `Download stalled — no data received for ${stallMs / 1000}s`;
	return setTimeout(() => stop.abort(new DownloadError(message, { code: "ETIMEDOUT" })), stallMs);
}

async function ask(
	needs: AttemptNeeds,
	part: { size: number; etag: string | null },
	stop: AbortController,
): Promise<Answer> {
	const headers: Record<string, string> = {};
	if (part.size > 0) headers.Range = `bytes=${part.size}-`;
	// A weak tag says that two versions mean the same, not that they have the same bytes.
	if (part.size > 0 && part.etag && !part.etag.startsWith("W/")) headers["If-Range"] = part.etag;
	const signal = AbortSignal.any([needs.signal, stop.signal]);
	const silence = awaitSign(needs, stop);
	let sha256: string | null = null;
	const onRedirect = (told: Headers) => {
		sha256 ??= normalizeSha256(told.get("x-linked-etag")?.replaceAll('"', ""));
	};
	const response = await httpGet(needs.url, { headers, signal, onRedirect }).finally(() =>
		clearTimeout(silence),
	);
	const [etag, contentRange] = ["etag", "content-range"].map((name) => response.headers.get(name));
	const head = { status: response.status, etag: etag ?? null, contentRange: contentRange ?? null };
	return { sha256, response, meaning: judgeAnswer(head, part) };
}

/** A network that asks to sign in first answers everything with its own page. What has arrived before is worth more. */
const isPage = ({ headers }: Response, expectedSize: number): boolean => {
	const length = Number(headers.get("content-length"));
	const isFarTooSmall = length > 0 && length < expectedSize / 2;
	return isFarTooSmall || headers.get("content-type")?.startsWith("text/html") === true;
};

async function startOver(file: FileHandle, { url, partPath }: AttemptNeeds): Promise<void> {
	const message = "Remote file changed since partial was written — restarting download";
	debugLogger.info(message, { url, partPath }, "downloads");
	await file.truncate(0);
}

async function store(
	{ response, meaning }: Answer,
	file: FileHandle,
	needs: AttemptNeeds,
	stop: AbortController,
): Promise<void> {
	const { size } = await file.stat();
	if (meaning === "isComplete") return needs.onProgress(size, size);
	if (meaning === "isRefused" || meaning === "doesNotFit") throw httpError(response.status);
	const encoding = response.headers.get("content-encoding") ?? "identity";
	if (encoding !== "identity") throw new DownloadError(`The server packs the file on its way (${encoding})`);

	if (meaning === "startsOver" && isPage(response, size > 0 ? needs.expectedSize : 0)) {
		throw new DownloadError("The network sent a page in place of the file", { code: "ENOTFOUND" });
	}
	if (meaning === "startsOver" && size > 0) await startOver(file, needs);
	const isContinued = meaning === "continues";
	const etag = response.headers.get("etag") ?? (isContinued ? needs.etag : null);
	if (etag !== needs.etag) await needs.onVersion(etag);

	const startsAt = isContinued ? size : 0;
	const length = Number(response.headers.get("content-length")) || 0;
	const stated = parseContentRange(response.headers.get("content-range")).total;
	const total = stated ?? (length > 0 ? startsAt + length : 0);
	await receive(response, file, { ...needs, startsAt, total }, stop);
	if (total > 0) checkLength((await file.stat()).size, total);
}

/** Only what the server said counts: expected sizes are estimates. */
function checkLength(size: number, total: number): void {
	if (size < total) {
		const message = `Download incomplete: received ${size} of ${total} bytes`;
		throw new DownloadError(message, { code: "ERR_DOWNLOAD_INCOMPLETE" });
	}
	if (size > total) {
		const message = `Download appears corrupted: received ${size} of ${total} bytes`;
		throw new DownloadError(message, { code: "ERR_CONTENT_CHANGED" });
	}
}

/** Completes when the body has ended, or the connection of one whose length is known. */
async function receive(
	response: Response,
	file: FileHandle,
	{ startsAt, total, ...needs }: AttemptNeeds & { startsAt: number; total: number },
	stop: AbortController,
): Promise<void> {
	let received = startsAt;
	let reportedAt = Number.NEGATIVE_INFINITY;
	const report = () => {
		reportedAt = performance.now();
		needs.onProgress(received, total || needs.expectedSize);
	};
	let silence = awaitSign(needs, stop);
	try {
		for await (const chunk of response.body ?? []) {
			clearTimeout(silence); // a slow disk isn't a silent server
			await file.appendFile(chunk);
			received += chunk.length;
			if (performance.now() - reportedAt >= PROGRESS_THROTTLE_MS) report();
			silence = awaitSign(needs, stop);
		}
	} catch (error) {
		const reason = connectionError(error);
		const isLost = LOST_CONNECTION.includes(errorCode(reason) ?? "");
		if (!isLost || total === 0) throw reason;
	} finally {
		clearTimeout(silence);
	}
	report();
}
