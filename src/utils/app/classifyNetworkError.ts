import { errorCode } from "#utils/lib/errorMessage.ts";

const texts = "streaming.errors.cloudUnreachable";
export const UNKNOWN_NETWORK_ERROR = { code: "UNKNOWN", messageKey: `${texts}.generic` };
/** By the error's code, or its name. */
const TEXTS: Record<string, string> = {
	ENOTFOUND: "dnsBlocked",
	ECONNREFUSED: "refused",
	ECONNRESET: "refused",
	UND_ERR_SOCKET: "refused",
	ETIMEDOUT: "timeout",
	UND_ERR_CONNECT_TIMEOUT: "timeout",
	TimeoutError: "timeout",
	AbortError: "timeout",
	CERT_HAS_EXPIRED: "tls",
	UNABLE_TO_VERIFY_LEAF_SIGNATURE: "tls",
	DEPTH_ZERO_SELF_SIGNED_CERT: "tls",
};

/** Why a server couldn't be reached, with the key of the text for it; null when the network isn't to blame. */
export function classifyNetworkError(error: unknown): { code: string; messageKey: string } | null {
	if (!(error instanceof Object)) return null;
	const { cause, name = "" } = error as { cause?: unknown; name?: string };
	const known = [errorCode(error), errorCode(cause), name].find(
		(code) => code !== undefined && Object.hasOwn(TEXTS, code),
	);
	return known === undefined ? null : { code: known, messageKey: `${texts}.${TEXTS[known]}` };
}
