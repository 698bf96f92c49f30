/** Connections to other services, and the local server through which other programs reach the notes. */

export interface IntegrationCredentialField {
	key: string;
	secret: boolean;
	/** What the value must match. */
	pattern?: string;
	placeholderI18n?: string;
}
export interface RecentTarget {
	id: string;
	name: string;
}
export interface PushTarget extends RecentTarget {
	kind: "channel" | "group-dm" | "dm";
	isPrivate: boolean;
}
interface IntegrationAccount {
	id: string;
	name: string;
}

export interface IntegrationListItem {
	slug: string;
	/** Root of its texts, for example "integrations.slack". */
	i18nRoot: string;
	authKind: "oauth-loopback" | "user-token" | "oauth-broker";
	capabilities: readonly string[];
	/** "bespoke": the integration has a card of its own. */
	surface: "bespoke" | "generic";
	credentialFields: readonly IntegrationCredentialField[];
	/** What the provider's consent page will ask for. */
	scopes: readonly string[];
	docsUrl: string | null;
	displayName: string;
	status: "active" | "coming_soon" | "hidden";
	connected: boolean;
	/** This build has no sign-in for it. */
	isUnavailable?: boolean;
	accountLabel: string | null;
	targetId: string | null;
	targetName: string | null;
	/** Code of the last push that failed; null after one that worked. */
	lastError: string | null;
	footerEnabled: boolean;
	/** At most five, newest first. */
	recentTargets: RecentTarget[];
}
export interface IntegrationConnectionChange {
	slug: string;
	connected: boolean;
}

/** Why an integration refused; `i18nKey` is the text for it. */
interface IntegrationFailure {
	success: false;
	code?: string;
	i18nKey?: string;
	error?: string;
}
export type IntegrationConnectResult = { success: true; account: IntegrationAccount } | IntegrationFailure;
export type IntegrationOAuthResult = { slug: string } & IntegrationConnectResult;
export type IntegrationTargetsResult =
	| { success: true; targets: PushTarget[]; truncated: boolean }
	| (IntegrationFailure & { targets: PushTarget[] });

/** Notes and brews go by id: their text is read from the store. */
export type IntegrationPushPayload = (
	| { kind: "note"; id: number }
	| { kind: "brew"; id: number; noteId: number }
	| { kind: "selection"; noteId: number; markdown: string }
) & { targetId?: string; targetName?: string };
export type IntegrationPushResult =
	| { success: true; permalink: string | null; chunks: number }
	| (IntegrationFailure & {
			code: string;
			action?: string;
			/** What had been posted before it failed. */
			partial?: { sent: number; total: number } | null;
	  });

export interface McpServerStatus {
	/** This build has the server. */
	available: boolean;
	/** The user's choice. */
	enabled: boolean;
	running: boolean;
	port: number | null;
	maskedKey: string | null;
	hasKey: boolean;
	shimPath: string | null;
	/** Made with the masked key. */
	configSnippet: string | null;
	secureStorageAvailable: boolean;
}
