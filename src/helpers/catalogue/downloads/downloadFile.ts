import { open, rename, rm, truncate } from "node:fs/promises";
import { setTimeout as wait } from "node:timers/promises";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import { downloadAttempt } from "./downloadAttempt.ts";
import { cancelled } from "./downloadError.ts";
import { isRetryable, isSidecarValid, shouldDiscardPartial } from "./downloadResume.ts";
import { claimPartial, sizeOf } from "./housekeeping.ts";
import { discardPartial, partPathFor, readSidecar, sidecarPathFor, writeSidecar } from "./sidecar.ts";
import { validateFileSize, verifyDigest, verifySha256 } from "./verifyFile.ts";

const DEFAULT_MAX_RETRIES = 3;
const MAX_BACKOFF_MS = 30_000;
/** A line that breaks now and then still brings a large file, if it brings this much in between. */
const WORTH_GOING_ON_BYTES = 50_000_000;
/** For notes and recordings, which may lie on the same disk. */
const ROOM_BYTES = 100_000_000;

export interface DownloadOptions {
	/** Total: 0 while nobody knows it. Received goes down when the file starts over. */
	onProgress?: (receivedBytes: number, totalBytes: number) => void;
	maxRetries?: number;
	/** What has arrived stays for the next call. */
	signal?: AbortSignal;
	/** An estimate: a file may be a tenth smaller, and larger. */
	expectedSize?: number;
	sha256?: string | null;
	/** Hexadecimal, as is the next one. */
	sha512?: string;
	/** For files whose makers tell no better one. */
	sha1?: string;
}
export interface DownloadTiming {
	stallMs: number;
	wait(ms: number, signal: AbortSignal): Promise<unknown>;
}
const TIMING: DownloadTiming = {
	stallMs: 30_000,
	wait: (ms, signal) => wait(ms, undefined, { signal }),
};

/**
 * Fetches a file, and goes on where an earlier call for the same address has ended.
 * At `destPath` there is never anything but the whole file, after all checks.
 */
export async function downloadFile(
	url: string,
	destPath: string,
	options: DownloadOptions = {},
	timing = TIMING,
): Promise<string> {
	const partPath = partPathFor(destPath);
	const release = await claimPartial(partPath);
	try {
		return await fetchInto(destPath, partPath, url, options, timing);
	} finally {
		release();
	}
}

async function fetchInto(
	destPath: string,
	partPath: string,
	url: string,
	options: DownloadOptions,
	timing: DownloadTiming,
): Promise<string> {
	const { maxRetries = DEFAULT_MAX_RETRIES, expectedSize = 0, sha256 = null } = options;
	const { signal = new AbortController().signal, onProgress = () => {} } = options;
	const log = (message: string, meta: object) => debugLogger.info(message, { url, ...meta }, "downloads");
	let etag = await findVersion(partPath, { url, expectedSize });
	const onVersion = (version: string | null) => {
		etag = version;
		return writeSidecar(partPath, { url, expectedSize, sha256, etag, startedAt: Date.now() });
	};
	await onVersion(etag);
	log("Download starting", { destPath });

	for (let attempt = 0; ; attempt++) {
		const sizeBefore = await sizeOf(partPath);
		try {
			if (attempt > 0) await timing.wait(Math.min(1000 * 2 ** (attempt - 1), MAX_BACKOFF_MS), signal);
			signal.throwIfAborted();
			const { stallMs } = timing;
			const request = { url, partPath, etag, expectedSize, signal, stallMs, onVersion, onProgress };
			const told = await downloadAttempt(request);
			await checkWhole(partPath, { ...options, sha256: sha256 ?? told });
			await rename(partPath, destPath);
			await rm(sidecarPathFor(partPath), { force: true }).catch(() => {}); // the next download replaces it
			log("Download complete", { destPath });
			return destPath;
		} catch (reason) {
			const error = signal.aborted ? cancelled() : reason;
			if (shouldDiscardPartial(error)) await discardPartial(partPath);
			if (errorCode(error) === "ENOSPC") await makeRoom(partPath);
			if (signal.aborted) throw error;
			if ((await sizeOf(partPath)) - sizeBefore > WORTH_GOING_ON_BYTES) attempt = 0;
			const failure = { attempt: attempt + 1, error: errorMessage(error), code: errorCode(error) };
			log("Download attempt failed", failure);
			if (!isRetryable(error) || attempt >= maxRetries) throw error;
		}
	}
}

/** What is cut off comes again when somebody goes on with it. */
async function makeRoom(partPath: string): Promise<void> {
	const size = await sizeOf(partPath);
	await truncate(partPath, Math.max(0, size - ROOM_BYTES)).catch(() => {});
}

/** The version that the part on the disk was taken from. A part that may belong to something else goes. */
async function findVersion(
	partPath: string,
	target: { url: string; expectedSize: number },
): Promise<string | null> {
	const size = await sizeOf(partPath);
	if (size === 0) return null;
	const sidecar = await readSidecar(partPath);
	if (isSidecarValid(sidecar, target)) return sidecar?.etag ?? null;
	debugLogger.info("Discarding unattributable partial", { partPath, size }, "downloads");
	await discardPartial(partPath);
	return null;
}

async function checkWhole(partPath: string, options: DownloadOptions): Promise<void> {
	const { expectedSize = 0, sha256, sha512, sha1, signal } = options;
	if (expectedSize > 0) await validateFileSize(partPath, expectedSize);
	const file = await open(partPath, "r+");
	try {
		await file.datasync(); // the new name could reach the disk before the bytes, and survive a power cut alone
	} finally {
		await file.close();
	}
	await verifySha256(partPath, sha256, signal);
	if (sha512) await verifyDigest(partPath, { algorithm: "sha512", digest: sha512 }, signal);
	if (sha1) await verifyDigest(partPath, { algorithm: "sha1", digest: sha1 }, signal);
}
