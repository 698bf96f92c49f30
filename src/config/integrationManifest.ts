/*
 * Describes in one fixed table how each outside service is connected, what it can do and whether
 * it is ready, and finds an entry by its slug. Slack's scopes come from their own module, while
 * services without scopes carry an empty list. Entries that are still "coming_soon" stand in the
 * same table, so being listed doesn't mean being usable.
 */
import type { IntegrationListItem } from "#types/integrations.ts";
import { USER_SCOPES } from "./slackScopes.ts";

/**
 * Picked from the list item instead of declared anew, so a field renamed or retyped there shows up
 * here as a type error.
 */
export type IntegrationManifestEntry = Pick<
	IntegrationListItem,
	| "slug"
	| "i18nRoot"
	| "authKind"
	| "capabilities"
	| "surface"
	| "credentialFields"
	| "scopes"
	| "docsUrl"
	| "status"
>;

/** What can be connected, in the order of the integrations screen. */
export const INTEGRATIONS: readonly IntegrationManifestEntry[] = [
	{
		slug: "google-calendar",
		i18nRoot: "integrations.googleCalendar",
		authKind: "oauth-loopback",
		capabilities: [],
		surface: "bespoke",
		credentialFields: [],
		scopes: [],
		docsUrl: null,
		status: "active",
	},
	{
		slug: "slack",
		i18nRoot: "integrations.slack",
		authKind: "oauth-broker",
		capabilities: ["push-note", "push-brew"],
		surface: "generic",
		credentialFields: [],
		scopes: USER_SCOPES,
		docsUrl: "https://api.slack.com/apps",
		status: "active",
	},
	{
		slug: "notion",
		i18nRoot: "integrations.notion",
		authKind: "user-token",
		capabilities: ["push-note"],
		surface: "generic",
		credentialFields: [
			{
				key: "apiToken",
				secret: true,
				pattern: "^(secret_|ntn_)[A-Za-z0-9]+$",
				placeholderI18n: "integrations.notion.tokenPlaceholder",
			},
		],
		scopes: [],
		docsUrl: "https://www.notion.so/my-integrations",
		status: "coming_soon",
	},
];

/**
 * Compares exactly, so "Slack" gives null where "slack" gives the entry. "notion" is found as
 * well, with the status "coming_soon": check the status before connecting. The result is the
 * table's own object, not a copy.
 */
export const getIntegrationManifest = (slug: string): IntegrationManifestEntry | null =>
	INTEGRATIONS.find((entry) => entry.slug === slug) ?? null;
