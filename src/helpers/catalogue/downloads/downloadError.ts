import { errorCode } from "#utils/lib/errorMessage.ts";

interface Marks {
	code?: string;
	/** The user stopped it. */
	isAbort?: boolean;
	/** The server refused. */
	isHttpError?: boolean;
	statusCode?: number;
	isTlsError?: boolean;
}

/** Why a file didn't arrive. Its marks decide whether it is tried again, and what becomes of the bytes on the disk. */
export class DownloadError extends Error implements Marks {
	readonly code?: string;
	readonly isAbort?: boolean;
	readonly isHttpError?: boolean;
	readonly statusCode?: number;
	readonly isTlsError?: boolean;

	constructor(message: string, marks: Marks = {}) {
		super(message);
		Object.assign(this, marks);
	}
}

export const cancelled = (): DownloadError => new DownloadError("Download cancelled", { isAbort: true });
export const httpError = (statusCode: number, message = `HTTP ${statusCode}`): DownloadError =>
	new DownloadError(message, { isHttpError: true, statusCode });

const TLS_ERROR_CODES: ReadonlySet<string | undefined> = new Set([
	"UNABLE_TO_VERIFY_LEAF_SIGNATURE",
	"UNABLE_TO_GET_ISSUER_CERT_LOCALLY",
	"DEPTH_ZERO_SELF_SIGNED_CERT",
	"SELF_SIGNED_CERT_IN_CHAIN",
	"CERT_HAS_EXPIRED",
	"ERR_TLS_CERT_ALTNAME_INVALID",
	"CERT_UNTRUSTED",
]);
/** Names that only `fetch` uses, and what everybody else calls the same. */
const COMMON_CODES: Record<string, string> = {
	UND_ERR_CONNECT_TIMEOUT: "ETIMEDOUT",
	UND_ERR_HEADERS_TIMEOUT: "ETIMEDOUT",
	UND_ERR_BODY_TIMEOUT: "ETIMEDOUT",
	UND_ERR_SOCKET: "ECONNRESET",
	UND_ERR_RES_CONTENT_LENGTH_MISMATCH: "ERR_STREAM_PREMATURE_CLOSE",
};

/** `fetch` says "fetch failed" and hides the reason; a host with several addresses fails once for each. */
function findReason(error: unknown): unknown {
	if (error instanceof AggregateError && error.errors.length > 0) return findReason(error.errors[0]);
	return error instanceof Error && error.cause instanceof Error ? findReason(error.cause) : error;
}

/** A failure of the connection, in the words and codes that callers know. */
export function connectionError(error: unknown): unknown {
	const reason = findReason(error);
	if (!(reason instanceof Error) || reason instanceof DownloadError) return reason;
	const code = errorCode(reason);
	if (TLS_ERROR_CODES.has(code)) {
		return new DownloadError(`Certificate error: ${reason.message}`, { code: "TLS_ERROR", isTlsError: true });
	}
	const common = code && COMMON_CODES[code];
	return common ? new DownloadError(reason.message, { code: common }) : reason;
}
