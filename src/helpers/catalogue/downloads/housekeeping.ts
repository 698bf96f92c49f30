import type { Dirent } from "node:fs";
import { readdir, rm, stat, statfs } from "node:fs/promises";
import { dirname, join } from "node:path";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { DownloadError } from "./downloadError.ts";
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
	await sweeps.get(dirname(partPath)); // it may have decided on this part before
	return () => void claimed.delete(partPath);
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
		const isPart = entry.name.endsWith(".tmp");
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

/** Throws when a download doesn't fit. What an earlier one has left counts as free, since the file is made from it. */
export async function requireSpace(
	destPath: string,
	requiredBytes: number,
	{ purpose = "", check = checkDiskSpace } = {},
): Promise<void> {
	const sizes = [partPathFor(destPath), destPath].map((path) =>
		stat(path).then(
			({ size }) => size,
			() => 0,
		),
	);
	const kept = (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0);
	const { ok, availableBytes } = await check(dirname(destPath), requiredBytes - kept);
	if (ok) return;
	const available = availableBytes + kept;
	const [need, only] = [requiredBytes, available].map((bytes) => Math.round(bytes / BYTES_PER_MB));
	const message = `Not enough disk space${purpose}. Need ~${need}MB, only ${only}MB available.`;
	throw new DiskSpaceError(message, available);
}
