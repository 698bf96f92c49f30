/*
 * Keeps the access token and the longer-lived account session on behalf of the windows, and wipes
 * the sign-in on request. The two are stored apart and treat empty input differently: an empty
 * token is ignored, while an empty account session erases the stored one.
 */
import type { cloud } from "#bridge/contract/cloud.ts";
import type { HandlersOf } from "#bridge/define.ts";
import type { SecretFile } from "#helpers/app/configuration/secretFile.ts";
import type { TokenStore } from "#helpers/app/configuration/tokenStore.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { StreamAccess } from "#helpers/speech/streaming/dictationStreams.ts";
import type { ShellSession } from "#types/shell.ts";
import { attempt } from "#utils/lib/attempt.ts";

export interface SessionNeeds {
	tokenStore: Pick<TokenStore, "get" | "set" | "clear">;
	/** What windows need to get new tokens; it lives for months. */
	accountSession: SecretFile;
	session: Pick<ShellSession, "clearCookies">;
	dictationStreams: StreamAccess;
}

/** The session of the user's account: windows sign in and out, the main process keeps the token. */
export const sessionHandlers = ({ tokenStore, accountSession, session, dictationStreams }: SessionNeeds) =>
	({
		authGetToken: () => tokenStore.get(),
		authSetToken: (token) => {
			// An empty token leaves the stored one in place; signing out goes through
			// authClearSession.
			if (token && typeof token === "string") tokenStore.set(token);
			else debugLogger.debug("auth-set-token ignored: empty or non-string token", typeof token);
		},
		readAccountSession: () => accountSession.get(),
		saveAccountSession: (text) => {
			if (text && typeof text === "string") accountSession.set(text);
			else accountSession.clear();
		},
		authClearSession: () =>
			attempt(debugLogger, "Failed to clear auth session", async () => {
				// The token and the streams' access go first, so they are already dropped if
				// clearing the cookies fails and attempt reports the error.
				tokenStore.clear();
				for (const stream of Object.values(dictationStreams)) stream.forgetAccess();
				await session.clearCookies();
				return { success: true };
			}),
	}) satisfies Partial<HandlersOf<typeof cloud>>;
