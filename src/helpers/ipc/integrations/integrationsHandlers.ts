/*
 * Answers the windows' requests about outside services: listing them, connecting with credentials
 * or through the Slack sign-in, choosing a target, pushing content and disconnecting. Credentials
 * come from integrationCredentials, while target, footer choice, recent targets and last error
 * live in the connection row of databaseManager; both are found by slug. A push reads the two,
 * refuses early with a code when something is missing, lets the slug's adapter send, and then
 * writes the outcome back to the row. Since sending takes time, state is read again after it.
 * Disconnecting and changed settings are broadcast to the windows.
 */
import { isDeepStrictEqual } from "node:util";
import type { integrations } from "#bridge/contract/integrations.ts";
import type { HandlersOf } from "#bridge/define.ts";
import { getIntegrationManifest } from "#config/integrationManifest.ts";
import { getFunctionsUrl, getSlackClientId } from "#helpers/account/cloudAddresses.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { pull } from "#helpers/catalogue/hostedTables.ts";
import { type ConnectNeeds, connectIntegration } from "#helpers/integrations/connectIntegration.ts";
import type { GoogleCalendarManager } from "#helpers/integrations/googleCalendarManager.ts";
import { listIntegrations } from "#helpers/integrations/listIntegrations.ts";
import { readPushContent } from "#helpers/integrations/pushContent.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { IntegrationPushResult } from "#types/integrations.ts";
import type { Outcome, Result } from "#types/result.ts";
import type { ShellSystem } from "#types/shell.ts";
import { forgetTarget, rememberTarget } from "#utils/integrations/recentTargets.ts";
import { attempt } from "#utils/lib/attempt.ts";

/**
 * ConnectNeeds brings the credentials, adapters, Slack flow and broadcasting; it is extended
 * because integrationsConnect passes this whole hub on to connectIntegration.
 */
interface IntegrationsNeeds extends ConnectNeeds {
	databaseManager: DatabaseManager;
	googleCalendarManager: Pick<GoogleCalendarManager, "getConnectionStatus">;
	system: Pick<ShellSystem, "openExternal">;
	/** The scheme of our own addresses. */
	oauthProtocol: string;
}
const scope = "integrations";
const refuse = (code: string) => ({ success: false as const, code });
const now = () => new Date().toISOString();

/** Connections to other services. Their tokens never leave the main process. */
export const integrationsHandlers = (hub: IntegrationsNeeds) => {
	const { databaseManager, integrationCredentials, pushAdapters, slackOAuth, broadcastToWindows } = hub;
	const tell = (slug: string, connected: boolean) =>
		broadcastToWindows("integrations-connection-changed", { slug, connected });
	const asResult = ({ success, error = "" }: Outcome): Result =>
		success ? { success } : { success: false, error };
	const change = (...changes: Parameters<DatabaseManager["upsertIntegrationConnection"]>): Result => {
		const saved = databaseManager.upsertIntegrationConnection(...changes);
		tell(changes[0].slug, true);
		return asResult(saved);
	};
	/** While the credentials are still there, the connection is too. */
	const disconnect = async (slug: string): Promise<Result> => {
		// Credentials go first: if their removal fails, the row stays and no window is told, so
		// the service still counts as connected and the user can try again.
		const removed = await integrationCredentials.remove(slug);
		if (!removed.success) return { success: false, error: removed.code };
		const forgotten = databaseManager.deleteIntegrationConnection(slug);
		tell(slug, false);
		return asResult(forgotten);
	};

	// Refuses in this order: unknown adapter, no credentials, no target, content that
	// readPushContent turns down. Nothing is sent or written to the row until all four have
	// passed.
	const push = async (
		slug: string,
		payload: Parameters<typeof readPushContent>[1],
	): Promise<IntegrationPushResult> => {
		const adapter = pushAdapters.get(slug);
		if (!adapter) return refuse("UNKNOWN_INTEGRATION");
		const credentials = integrationCredentials.get(slug);
		if (!credentials) return refuse("NOT_CONNECTED");
		const connection = databaseManager.getIntegrationConnection(slug);
		// A target named in the payload replaces the stored one as a pair: targetId "C1" without a
		// targetName gets an empty name, not the stored name of another target.
		const target = payload.targetId
			? { id: payload.targetId, name: payload.targetName ?? "" }
			: { id: connection?.target_id, name: connection?.target_name ?? "" };
		const { id: targetId, name } = target;
		if (!targetId) return refuse("NO_TARGET");
		const words = readPushContent(databaseManager, payload);
		if ("refusal" in words) {
			const about = { slug, code: words.refusal };
			if (payload.kind === "selection")
				debugLogger.warn("Refused a selection push", { ...about, noteId: payload.noteId }, scope);
			return refuse(words.refusal);
		}
		// The footer is on unless the row holds 0: 1 gives true, and so does a missing row, where
		// undefined is compared with 0.
		const footer = connection?.footer_enabled !== 0;
		const result = await adapter.push(credentials, { ...words, targetId, footer });
		// Disconnected meanwhile, and perhaps connected anew: this says nothing of what is there now.
		if (!isDeepStrictEqual(integrationCredentials.get(slug), credentials)) return result;
		if (result.success) {
			const stored = databaseManager.getIntegrationConnection(slug)?.recent_targets; // of another push meanwhile
			const recent_targets = rememberTarget(stored, { id: targetId, name });
			// A success also wipes last_error, so an old failure does not outlive the push that
			// worked.
			databaseManager.upsertIntegrationConnection({
				slug,
				last_push_at: now(),
				last_error: null,
				recent_targets,
			});
			return result;
		}
		// The error is stored before the action runs, since disconnect deletes the row; an upsert
		// afterwards would create it anew for a service without credentials.
		databaseManager.upsertIntegrationConnection({ slug, last_error: result.code });
		if (result.action === "disconnect") await disconnect(slug);
		if (result.action === "clear-target") {
			const stored = databaseManager.getIntegrationConnection(slug); // another may have been chosen meanwhile
			const recent_targets = forgetTarget(stored?.recent_targets, targetId);
			// A destination chosen for this one message says nothing about the usual one.
			const isUsual = targetId === stored?.target_id;
			// Spreading false adds nothing. With a stored target_id of "A", a failed push to "B"
			// only rewrites recent_targets; a failed push to "A" also empties the target, so the
			// next push without a targetId is refused with NO_TARGET.
			change({ slug, recent_targets, ...(isUsual && { target_id: "", target_name: "" }) });
		}
		return result;
	};

	return {
		integrationsList: () => {
			// Sign-in counts as available only when both the Slack client id and the functions
			// address are known, the same pair that integrationsOAuthStart demands.
			const listed = attempt(debugLogger, { failure: "Failed to list integrations", scope }, () => ({
				success: true as const,
				items: listIntegrations({
					databaseManager,
					connectedSlugs: integrationCredentials.listConnectedSlugs(),
					hasCalendar: hub.googleCalendarManager.getConnectionStatus().connected,
					hasSignIn: Boolean(getSlackClientId() && getFunctionsUrl()),
				}),
				secureStorageAvailable: integrationCredentials.isSecureStorageAvailable(),
			}));
			// A failed listing still carries an items array, so a window can go through it without
			// checking first.
			return listed.success ? listed : { ...listed, items: [] };
		},

		integrationsConnect: async (slug, credentials) => {
			// Services with authKind "oauth-broker" can't be connected by handing in credentials.
			// A slug without a manifest passes this check and is left to connectIntegration.
			if (getIntegrationManifest(slug)?.authKind === "oauth-broker") return refuse("USE_OAUTH");
			const connected = await attempt(
				debugLogger,
				{ failure: "Failed to connect integration", scope, about: { slug } },
				() => connectIntegration(hub, slug, credentials),
			);
			// A code that came with the failure is kept; one without gets CONNECT_FAILED.
			return connected.success || connected.code ? connected : { ...connected, code: "CONNECT_FAILED" };
		},

		integrationsOAuthStart: async (slug) => {
			if (slug !== "slack") return refuse("UNKNOWN_INTEGRATION");
			const [clientId, functionsUrl] = [getSlackClientId(), getFunctionsUrl()];
			if (!clientId || !functionsUrl) return refuse("OAUTH_NOT_CONFIGURED");
			const started = await attempt(
				debugLogger,
				{ failure: "Failed to start integration OAuth", scope, about: { slug } },
				async () => {
					const redirectUri = `${functionsUrl}/slack-oauth-callback`;
					// startFlow has to come first, as it makes the address to open. Success here
					// means no more than that the address was handed to the system; the sign-in
					// ends later, through completeSlackOAuth on IPCHandlers.
					const address = slackOAuth.startFlow({ clientId, redirectUri, scheme: hub.oauthProtocol });
					await hub.system.openExternal(address);
					return { success: true as const };
				},
			);
			return started.success ? started : refuse("OAUTH_START_FAILED");
		},
		integrationsOAuthCancel: (slug) => {
			if (slug === "slack") slackOAuth.cancelFlow();
			return { success: true };
		},

		integrationsDisconnect: (slug) =>
			attempt(debugLogger, { failure: "Failed to disconnect integration", scope, about: { slug } }, () =>
				disconnect(slug),
			),

		integrationsListTargets: async (slug) => {
			const adapter = pushAdapters.get(slug);
			if (!adapter) return { ...refuse("UNKNOWN_INTEGRATION"), targets: [] };
			const credentials = integrationCredentials.get(slug);
			if (!credentials) return { ...refuse("NOT_CONNECTED"), targets: [] };
			return adapter.listTargets(credentials);
		},

		// An empty text clears what is stored.
		integrationsSetTarget: (slug, targetId, targetName) =>
			change({ slug, target_id: targetId ?? "", target_name: targetName ?? "" }),
		// Anything but an explicit false turns the footer on, so undefined gives true, in line
		// with what push assumes for a missing row.
		integrationsSetFooter: (slug, enabled) => change({ slug, footer_enabled: enabled !== false }),

		integrationsPush: async (slug, payload) => {
			const about = { slug };
			const pushed = await attempt(
				debugLogger,
				{ failure: "Failed to push to integration", scope, about },
				() => push(slug, payload),
			);
			return pushed.success ? pushed : { ...pushed, code: pushed.code ?? "PUSH_FAILED" };
		},

		integrationsSyncCatalog: () =>
			pull("integration_catalog", { databaseManager, env: process.env, log: debugLogger }),
	} satisfies Partial<HandlersOf<typeof integrations>>;
};
