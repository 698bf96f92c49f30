import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { rm, stat } from "node:fs/promises";
import { DownloadError } from "./downloadError.ts";

const BYTES_PER_MB = 1_000_000;
/** Larger pieces halve the time that a digest takes. */
const READ_BYTES = 1 << 20;
const SHA256 = /^[\da-f]{64}$/;

/** Expected sizes are estimates, so a file may be somewhat smaller. One that isn't whole is deleted. */
export async function validateFileSize(
	path: string,
	expectedBytes: number,
	tolerancePercent = 10,
): Promise<number> {
	const { size } = await stat(path);
	const minimum = expectedBytes * (1 - tolerancePercent / 100);
	if (size >= minimum) return size;
	await rm(path, { force: true });
	const [found, wanted] = [size, minimum].map((bytes) => Math.round(bytes / BYTES_PER_MB));
	throw new DownloadError(`Download appears corrupted: file is ${found}MB, expected at least ${wanted}MB`, {
		code: "ERR_FILE_TOO_SMALL",
	});
}

/** As release lists write it ("sha256:…") or as plain digits. Null for anything else, which then isn't compared. */
export function normalizeSha256(value: unknown): string | null {
	const digits =
		typeof value === "string"
			? value
					.trim()
					.replace(/^sha256:/, "")
					.toLowerCase()
			: "";
	return SHA256.test(digits) ? digits : null;
}

export async function verifySha256(
	path: string,
	expected: string | null | undefined,
	signal?: AbortSignal,
): Promise<string | null> {
	const wanted = normalizeSha256(expected);
	return wanted && verifyDigest(path, { algorithm: "sha256", digest: wanted }, signal);
}

export async function verifyDigest(
	path: string,
	{ algorithm, digest }: { algorithm: "sha1" | "sha256" | "sha512"; digest: string },
	signal?: AbortSignal,
): Promise<string> {
	const hash = createHash(algorithm);
	for await (const chunk of createReadStream(path, { highWaterMark: READ_BYTES, signal })) {
		hash.update(chunk as Uint8Array);
	}
	const found = hash.digest("hex");
	if (found === digest) return found;
	throw new DownloadError(`Checksum mismatch: expected ${digest.slice(0, 16)}…, got ${found.slice(0, 16)}…`, {
		code: "ERR_SHA256_MISMATCH",
	});
}
