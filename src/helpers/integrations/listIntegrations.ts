import { INTEGRATIONS } from "#config/integrationManifest.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { IntegrationListItem } from "#types/integrations.ts";
import { readRecentTargets } from "#utils/integrations/recentTargets.ts";

interface ListNeeds {
	databaseManager: Pick<DatabaseManager, "getIntegrationCatalog" | "getIntegrationConnections">;
	/** Those with stored credentials. */
	connectedSlugs: readonly string[];
	hasCalendar: boolean;
	/** What the sign-in in the browser needs is part of this build. */
	hasSignIn: boolean;
}

/** What can be connected, and what is. The hosted catalogue may rename an integration or put it off. */
export function listIntegrations(needs: ListNeeds): IntegrationListItem[] {
	const { databaseManager, connectedSlugs, hasCalendar, hasSignIn } = needs;
	const catalogue = databaseManager.getIntegrationCatalog();
	const connections = databaseManager.getIntegrationConnections();
	return INTEGRATIONS.map((entry) => {
		const { slug } = entry;
		const published = catalogue.find((row) => row.slug === slug);
		const connection = connections.find((row) => row.slug === slug);
		return {
			...entry,
			displayName: published?.display_name || slug,
			status: (published?.status as IntegrationListItem["status"] | undefined) || entry.status,
			connected: entry.authKind === "oauth-loopback" ? hasCalendar : connectedSlugs.includes(slug),
			isUnavailable: entry.authKind === "oauth-broker" && !hasSignIn,
			accountLabel: connection?.account_label || null,
			targetId: connection?.target_id || null,
			targetName: connection?.target_name || null,
			lastError: connection?.last_error || null,
			footerEnabled: connection?.footer_enabled !== 0,
			recentTargets: readRecentTargets(connection?.recent_targets),
		};
	});
}
