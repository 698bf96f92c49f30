/*
 * Wraps a cloud request so that an expired session is renewed behind the caller's back. Errors of
 * another kind pass through unchanged, while an expiry that can't be mended comes out with a code
 * and a message key.
 */
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { errorCode } from "#utils/lib/errorMessage.ts";
import { getHostedAuthClient } from "./authProvider.ts";
import { recordSignIn } from "./signInTime.ts";

const EXPIRED = "AUTH_EXPIRED";
export const SESSION_EXPIRED = "hooks.audioRecording.errorDescriptions.sessionExpired";

/**
 * Expiry may show in the code, in an error field or in the message. A thrown value that is no
 * object has neither field and is judged by errorCode alone.
 */
function isAuthExpiredError(error: unknown): boolean {
	const { error: said, message } = (error instanceof Object ? error : {}) as {
		error?: unknown;
		message?: unknown;
	};
	return (
		errorCode(error) === EXPIRED || said === EXPIRED || /(?:session|auth) expired/i.test(String(message))
	);
}
/**
 * Marks the given error itself, so its message and stack are kept.
 */
const toSessionExpiredError = (error: unknown): Error =>
	Object.assign(error instanceof Error ? error : new Error("Session expired"), {
		code: EXPIRED,
		messageKey: SESSION_EXPIRED,
	});

/** A request to the account's cloud that fails for a token too old is made again with a new one, once. */
export async function withSessionRefresh<T>(request: () => Promise<T>): Promise<T> {
	try {
		return await request();
	} catch (error) {
		if (!isAuthExpiredError(error)) throw error;
		const client = await getHostedAuthClient();
		const token = (await client?.refreshSession())?.data.session?.access_token;
		if (!token) {
			logger.warn("withSessionRefresh: session refresh failed", undefined, "auth");
			throw toSessionExpiredError(error);
		}
		// The new token has to be handed over before the request is repeated.
		await bridge.authSetToken(token);
		recordSignIn();
		return request().catch((again: unknown) => {
			throw isAuthExpiredError(again) ? toSessionExpiredError(again) : again;
		});
	}
}
