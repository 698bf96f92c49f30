/*
 * Connects an integration in a fixed order: the adapter found by slug checks the credentials, they
 * are kept, the connection is recorded, and windows are told. A step that reports failure ends the
 * run, and its result goes back to the caller. The Slack sign-in takes its token from the returned
 * link and then goes the same way, with its outcome broadcast in addition.
 */
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { Broadcasting } from "#helpers/windows/broadcast.ts";
import type { IntegrationConnectResult } from "#types/integrations.ts";
import type { IntegrationCredentials } from "./integrationCredentials.ts";
import type { PushAdapter } from "./pushAdapters.ts";
import type { SlackOAuth } from "./slackOAuth.ts";

export interface ConnectNeeds extends Pick<Broadcasting, "broadcastToWindows"> {
	databaseManager: Pick<DatabaseManager, "upsertIntegrationConnection">;
	integrationCredentials: IntegrationCredentials;
	/** By slug. */
	pushAdapters: ReadonlyMap<string, PushAdapter>;
	slackOAuth: SlackOAuth;
}

/** Nothing is stored that the service hasn't accepted. */
export async function connectIntegration(
	hub: ConnectNeeds,
	slug: string,
	credentials: object,
): Promise<IntegrationConnectResult> {
	const adapter = hub.pushAdapters.get(slug);
	if (!adapter) return { success: false, code: "UNKNOWN_INTEGRATION" };
	const valid = await adapter.validate(credentials);
	if (!valid.success) return valid;
	// Comes before the connection row, so that a failure to keep the credentials leaves no row
	// that claims a connection.
	const kept = await hub.integrationCredentials.set(slug, credentials);
	if (!kept.success) return kept;
	hub.databaseManager.upsertIntegrationConnection({
		slug,
		account_label: valid.account.name,
		connected_at: new Date().toISOString(),
		last_error: null,
	});
	// Sent after both writes, so a window that reads the connection on this message finds it
	// stored.
	hub.broadcastToWindows("integrations-connection-changed", { slug, connected: true });
	return { success: true, account: valid.account };
}

/** Takes what the browser brings back from Slack. No window can ask for this. */
export async function completeSlackOAuth(
	hub: ConnectNeeds,
	deepLinkUrl: string,
): Promise<IntegrationConnectResult> {
	const result = await finishSignIn(hub, deepLinkUrl);
	if (!result.success)
		debugLogger.error("Slack OAuth did not complete", { code: result.code }, "integrations");
	// Goes out for failures, too, since the sign-in ended in the browser and no window is waiting
	// on a call for its result.
	hub.broadcastToWindows("integrations-oauth-result", { slug: "slack", ...result });
	return result;
}

async function finishSignIn(hub: ConnectNeeds, deepLinkUrl: string): Promise<IntegrationConnectResult> {
	const signIn = hub.slackOAuth.completeFlow(deepLinkUrl);
	if (!signIn.success) return signIn;
	const { token, authMode } = signIn;
	try {
		// Awaited inside the `try`, as a bare return would let a rejection slip past the `catch`.
		return await connectIntegration(hub, "slack", { token, authMode });
	} catch (error) {
		const kind = error instanceof Error ? error.name : "unknown"; // its message may hold the token
		debugLogger.error("Failed to complete Slack OAuth", { kind }, "integrations");
		return { success: false, code: "CONNECT_FAILED" };
	}
}
