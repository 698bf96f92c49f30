import { as, domain, event, request } from "#bridge/define.ts";
import type {
	IntegrationConnectionChange,
	IntegrationConnectResult,
	IntegrationListItem,
	IntegrationOAuthResult,
	IntegrationPushPayload,
	IntegrationPushResult,
	IntegrationTargetsResult,
	McpServerStatus,
} from "#types/integrations.ts";
import type { Failure, Result } from "#types/result.ts";

/** No member answers a stored credential. The server's full key is answered to three requests only. */
export const integrations = domain({
	integrationsList: request(
		"integrations-list",
		as<
			() =>
				| { success: true; items: IntegrationListItem[]; secureStorageAvailable: boolean }
				| { success: false; items: IntegrationListItem[]; error: string }
		>(),
	),
	integrationsConnect: request(
		"integrations-connect",
		as<(slug: string, credentials: Record<string, string>) => IntegrationConnectResult>(),
	),
	integrationsOAuthStart: request(
		"integrations-oauth-start",
		as<(slug: string) => { success: true } | { success: false; code: string }>(),
	),
	integrationsOAuthCancel: request("integrations-oauth-cancel", as<(slug: string) => { success: true }>()),
	onIntegrationsOAuthResult: event("integrations-oauth-result", as<IntegrationOAuthResult>()),
	integrationsDisconnect: request("integrations-disconnect", as<(slug: string) => Result>()),
	integrationsListTargets: request(
		"integrations-list-targets",
		as<(slug: string) => IntegrationTargetsResult>(),
	),
	integrationsSetTarget: request(
		"integrations-set-target",
		as<(slug: string, targetId: string | null, targetName: string | null) => Result>(),
	),
	integrationsSetFooter: request("integrations-set-footer", as<(slug: string, enabled: boolean) => Result>()),
	integrationsPush: request(
		"integrations-push",
		as<(slug: string, payload: IntegrationPushPayload) => IntegrationPushResult>(),
	),
	integrationsSyncCatalog: request("integrations-sync-catalog", as<() => Result>()),
	onIntegrationsConnectionChanged: event(
		"integrations-connection-changed",
		as<IntegrationConnectionChange>(),
	),

	mcpServerGetStatus: request(
		"mcp-server-get-status",
		as<() => ({ success: true } & McpServerStatus) | Failure>(),
	),
	mcpServerSetEnabled: request(
		"mcp-server-set-enabled",
		as<(enabled: boolean) => Refusable<McpServerStatus>>(),
	),
	mcpServerGetKey: request("mcp-server-get-key", as<() => Refusable<{ key: string }>>()),
	mcpServerGetConfigSnippet: request(
		"mcp-server-get-config-snippet",
		as<() => Refusable<{ snippet: string }>>(),
	),
	mcpServerRegenerateKey: request(
		"mcp-server-regenerate-key",
		as<() => Refusable<McpServerStatus & { key: string }>>(),
	),
	onMcpServerStatusChanged: event("mcp-server-status-changed", as<McpServerStatus>()),
});

/** A refusal may come with a code alone. */
type Refusable<T> = ({ success: true } & T) | { success: false; code?: string; error?: string };
