import { readFile, rename, rm, writeFile } from "node:fs/promises";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

export const SIDECAR_VERSION = 1;

/** Says what the part of a file beside it belongs to. Without it, nobody could go on with the part. */
export interface DownloadSidecar {
	version: number;
	url: string;
	/** 0: not known. */
	expectedSize: number;
	sha256: string | null;
	/** The server's name for the version that the part was taken from. */
	etag: string | null;
	/** Epoch milliseconds. */
	startedAt: number;
}

export const partPathFor = (destPath: string): string => `${destPath}.tmp`;
export const sidecarPathFor = (partPath: string): string => `${partPath}.json`;

/** Null when it is missing or unreadable. */
export async function readSidecar(partPath: string): Promise<DownloadSidecar | null> {
	try {
		const record: unknown = JSON.parse(await readFile(sidecarPathFor(partPath), "utf8"));
		return record instanceof Object && !Array.isArray(record) ? (record as DownloadSidecar) : null;
	} catch {
		return null;
	}
}

/** A failure only costs the chance to go on later. */
export async function writeSidecar(
	partPath: string,
	record: Omit<DownloadSidecar, "version">,
): Promise<void> {
	const path = sidecarPathFor(partPath);
	try {
		// Written in place, a crash could leave half of it, and hours of a download would count for nothing.
		await writeFile(`${path}.tmp`, JSON.stringify({ version: SIDECAR_VERSION, ...record }));
		await rename(`${path}.tmp`, path);
	} catch (error) {
		debugLogger.warn("Could not write download sidecar", { path, error: errorMessage(error) }, "downloads");
	}
}

export async function discardPartial(partPath: string): Promise<void> {
	for (const path of [partPath, sidecarPathFor(partPath)]) {
		await rm(path, { force: true }).catch(() => {}); // in use: the sweep takes it later
	}
}
