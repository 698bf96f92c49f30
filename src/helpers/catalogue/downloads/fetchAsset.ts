import { mkdir } from "node:fs/promises";
import { dirname } from "node:path";
import { downloadFile } from "./downloadFile.ts";
import { cleanupStaleDownloads, fetchWithSpace } from "./housekeeping.ts";

/** A model, an archive with one, or a build of an engine. */
export interface Asset {
	url: string;
	path: string;
	/** 0: not known. A file may be a tenth smaller. */
	sizeBytes: number;
	sha256?: string | null;
	sha1?: string;
	/** The size is that of what comes out: the archive itself may be far smaller. */
	isSizeUnpacked?: boolean;
	/** How many times its size has to be free: more for what is unpacked beside the archive. */
	spaceFactor: number;
	/** Of the complaint about a full disk: " to download model". */
	purpose?: string;
}

/** Completes once the whole, checked file stands at its path. Stopped or cut off, the next call goes on from there. */
export async function fetchAsset(
	{ url, path, sizeBytes, isSizeUnpacked, sha256, sha1, spaceFactor, purpose }: Asset,
	onProgress: (receivedBytes: number, totalBytes: number) => void,
	signal: AbortSignal,
): Promise<string> {
	await mkdir(dirname(path), { recursive: true });
	await cleanupStaleDownloads(dirname(path)); // before its space is counted
	const expectedSize = isSizeUnpacked ? 0 : sizeBytes;
	return fetchWithSpace(path, sizeBytes * spaceFactor, purpose, () =>
		downloadFile(url, path, { expectedSize, sha256, sha1, signal, onProgress }),
	);
}
