import { errorCode } from "#utils/lib/errorMessage.ts";
import { DownloadError } from "./downloadError.ts";
import { type DownloadSidecar, SIDECAR_VERSION } from "./sidecar.ts";

/** Whether the part on the disk was fetched for the same download. A size that only one side knows is no difference. */
export function isSidecarValid(
	sidecar: DownloadSidecar | null,
	target: { url: string; expectedSize: number },
): boolean {
	if (sidecar?.version !== SIDECAR_VERSION || !target.url || sidecar.url !== target.url) return false;
	const [known, wanted] = [Number(sidecar.expectedSize) || 0, target.expectedSize];
	return known <= 0 || wanted <= 0 || known === wanted;
}

/** What a server's answer means for the part on the disk. */
export type AnswerMeaning =
	| "continues"
	/** The whole file follows. */
	| "startsOver"
	/** It is a piece of another version, or another piece than we asked for. */
	| "doesNotFit"
	/** Nothing was missing. */
	| "isComplete"
	| "isRefused";
export interface AnswerHead {
	status: number;
	/** Of the version that the server has now. */
	etag: string | null;
	contentRange: string | null;
}

export function judgeAnswer(
	{ status, etag, contentRange }: AnswerHead,
	part: { size: number; etag: string | null },
): AnswerMeaning {
	if (status === 200) return "startsOver";
	const { start, total } = parseContentRange(contentRange);
	const isSameVersion = !etag || !part.etag || etag === part.etag;
	if (status === 206) {
		if (isSameVersion && start === part.size) return "continues";
		return part.size > 0 ? "doesNotFit" : "isRefused";
	}
	const isComplete = status === 416 && part.size > 0 && isSameVersion && total === part.size;
	return isComplete ? "isComplete" : "isRefused";
}

// "bytes 100-199/200"; without a range when nothing can be sent; with "*" for a length that nobody knows.
export function parseContentRange(header: string | null): { start: number | null; total: number | null } {
	const [, start, total] = /^bytes\s+(?:(\d+)-\d+|\*)\/(\d+|\*)$/i.exec(header?.trim() ?? "") ?? [];
	const read = (digits: string | undefined) => (digits && digits !== "*" ? Number(digits) : null);
	return { start: read(start), total: read(total) };
}

const INTEGRITY_ERROR_CODES = ["ERR_FILE_TOO_SMALL", "ERR_SHA256_MISMATCH", "ERR_CONTENT_CHANGED"];
const FATAL_HTTP_STATUSES = [404, 410, 416];
const RETRYABLE_CODES = [
	"ECONNRESET",
	"ETIMEDOUT",
	"EPIPE",
	"EAI_AGAIN",
	"ECONNREFUSED",
	"ENOTFOUND",
	"ERR_STREAM_PREMATURE_CLOSE",
	"ERR_DOWNLOAD_INCOMPLETE",
];

/** Only when the bytes themselves are in doubt, or the file is gone: others may have taken hours to come. */
export function shouldDiscardPartial(error: unknown): boolean {
	if (!(error instanceof Error)) return true;
	if (INTEGRITY_ERROR_CODES.includes(errorCode(error) ?? "")) return true;
	return error instanceof DownloadError && FATAL_HTTP_STATUSES.includes(error.statusCode ?? 0);
}

export const isRetryable = (error: unknown): boolean => RETRYABLE_CODES.includes(errorCode(error) ?? "");
