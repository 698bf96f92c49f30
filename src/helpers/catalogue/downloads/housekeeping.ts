import type { Dirent } from "node:fs";
import { readdir, rm, stat, statfs } from "node:fs/promises";
import { dirname, join } from "node:path";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { errorCode } from "#utils/lib/errorMessage.ts";
import { DownloadError } from "./downloadError.ts";
import { holdPartial, isHoldFile } from "./partialHold.ts";
import { discardPartial, partPathFor, readSidecar } from "./sidecar.ts";

const STALE_TMP_AGE_MS = 24 * 60 * 60 * 1000;
/** Somebody may still go on with it. */
const RESUMABLE_TMP_AGE_MS = 14 * STALE_TMP_AGE_MS;
const BYTES_PER_MB = 1_000_000;
export const SCRATCH_PREFIX = "temp-extract-";

/** Parts that are being written. */
const claimed = new Set<string>();
/** By folder. */
const sweeps = new Map<string, Promise<void>>();

/** For one writer, whom no sweep disturbs. Answers how to give it back. */
export async function claimPartial(partPath: string): Promise<() => void> {
	if (claimed.has(partPath)) throw new DownloadError("This file is already being downloaded");
	claimed.add(partPath);
	try {
		await sweeps.get(dirname(partPath)); // it may have decided on this part before
		const release = await holdPartial(partPath);
		return () => {
			release();
			claimed.delete(partPath);
		};
	} catch (error) {
		claimed.delete(partPath);
		throw error;
	}
}

/** Of downloads that nobody goes on with now. */
export async function discardPartials(folder: string): Promise<void> {
	const names = await readdir(folder).catch(() => []);
	const parts = names.filter((name) => name.endsWith(".tmp")).map((name) => join(folder, name));
	await Promise.all(parts.filter((path) => !claimed.has(path)).map(discardPartial));
}

/** Removes what nobody will finish. Nobody has to wait for it: a download does so itself. */
export function cleanupStaleDownloads(folder: string, now = Date.now()): Promise<void> {
	const sweep = sweeps.get(folder) ?? sweepFolder(folder, now).finally(() => sweeps.delete(folder));
	sweeps.set(folder, sweep);
	return sweep;
}

async function sweepFolder(folder: string, now: number): Promise<void> {
	const entries = await readdir(folder, { withFileTypes: true }).catch((): Dirent[] => []); // not there yet
	for (const entry of entries) {
		const isPart = entry.name.endsWith(".tmp") || isHoldFile(entry.name);
		if (!isPart && !entry.name.startsWith(SCRATCH_PREFIX)) continue;
		const path = join(folder, entry.name);
		try {
			const hasSidecar = isPart && (await readSidecar(path)) !== null;
			const { mtimeMs } = await stat(path);
			const isStale = now - mtimeMs > (hasSidecar ? RESUMABLE_TMP_AGE_MS : STALE_TMP_AGE_MS);
			if (!isStale || claimed.has(path)) continue;
			if (entry.isDirectory()) await rm(path, { recursive: true, force: true });
			else await discardPartial(path);
			debugLogger.info("Cleaned up stale download artifact", { path, hasSidecar }, "downloads");
		} catch {} // gone meanwhile, or in use: the next sweep sees it again
	}
}

/** Where nobody can say what is free, nothing is refused. */
export async function checkDiskSpace(
	folder: string,
	requiredBytes: number,
): Promise<{ ok: boolean; availableBytes: number }> {
	const availableBytes = await statfs(folder).then(
		({ bavail, bsize }) => bavail * bsize,
		() => Number.POSITIVE_INFINITY,
	);
	return { ok: availableBytes >= requiredBytes, availableBytes };
}

export class DiskSpaceError extends DownloadError {
	constructor(
		message: string,
		readonly availableBytes: number,
	) {
		super(message);
	}
}

/** How many bytes each file takes that is being fetched, in the order in which they were begun. */
const promised = new Map<string, number>();

/** Fetches a file if it fits beside all that are already on their way. A disk that is full all the same says the same. */
export async function fetchWithSpace<T>(
	destPath: string,
	requiredBytes: number,
	purpose: string | undefined,
	fetchFile: () => Promise<T>,
): Promise<T> {
	promised.set(destPath, requiredBytes);
	try {
		await requireSpace(destPath, requiredBytes, { purpose });
		return await fetchFile();
	} catch (error) {
		if (errorCode(error) === "ENOSPC") await requireSpace(destPath, requiredBytes, { purpose });
		throw error;
	} finally {
		promised.delete(destPath);
	}
}

export const sizeOf = (path: string): Promise<number> =>
	stat(path).then(
		({ size }) => size,
		() => 0,
	);
const deviceOf = (folder: string): Promise<number | null> =>
	stat(folder).then(
		({ dev }) => dev,
		() => null,
	);
/** What the downloads begun before this one still write to the same disk. */
async function findPromised(destPath: string): Promise<number> {
	const disk = await deviceOf(dirname(destPath));
	let bytes = 0;
	for (const [path, size] of promised) {
		if (path === destPath) break;
		if ((await deviceOf(dirname(path))) !== disk) continue;
		bytes += Math.max(0, size - (await sizeOf(partPathFor(path))));
	}
	return bytes;
}

/** Throws when a download doesn't fit. What an earlier one has left counts as free, since the file is made from it. */
export async function requireSpace(
	destPath: string,
	requiredBytes: number,
	{ purpose = "", check = checkDiskSpace } = {},
): Promise<void> {
	if (requiredBytes <= 0) return; // nobody knows
	const [part, whole, others] = await Promise.all([
		sizeOf(partPathFor(destPath)),
		sizeOf(destPath),
		findPromised(destPath),
	]);
	const kept = part + whole - others;
	const { ok, availableBytes } = await check(dirname(destPath), requiredBytes - kept);
	if (ok) return;
	const available = Math.max(0, availableBytes + kept);
	const [need, only] = [requiredBytes, available].map((bytes) => Math.round(bytes / BYTES_PER_MB));
	const message = `Not enough disk space${purpose}. Need ~${need}MB, only ${only}MB available.`;
	throw new DiskSpaceError(message, available);
}
