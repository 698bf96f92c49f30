import { as, domain, local, request } from "#bridge/define.ts";
import type { BuildSettings } from "#types/buildSettings.ts";
import type { Platform, PlatformCapabilities } from "#types/platform.ts";
import type { Outcome } from "#types/result.ts";

/** The application itself: its platform, its language, its links, and the way back from a sign-in. */
export const app = domain({
	getPlatform: local(as<() => Platform>()),
	getBuildSettings: local(as<() => BuildSettings>()),
	getPlatformCapabilities: request("get-platform-capabilities", as<() => PlatformCapabilities>()),
	/** Removes everything of this user from the machine. */
	cleanupApp: request("cleanup-app", as<() => { success: boolean; message: string; errors?: string[] }>()),

	getPostMigrationState: request("get-post-migration-state", as<() => { justMigrated: boolean }>()),
	markBundleMigrated: request("mark-bundle-migrated", as<() => void>()),
	markBundleMigrationDismissed: request("mark-bundle-migration-dismissed", as<() => void>()),

	getOAuthProtocolRegistered: request("get-oauth-protocol-registered", as<() => boolean>()),
	getOAuthProtocol: request("get-oauth-protocol", as<() => string>()),
	getOAuthRedirectUrl: request("get-oauth-redirect-url", as<() => string>()),

	/** Web addresses and mail only. */
	openExternal: request("open-external", as<(url: string) => Outcome>()),

	getUiLanguage: request("get-ui-language", as<() => string>()),
	/** Stores it; `setUiLanguage` also switches the texts of the main process. */
	saveUiLanguage: request(
		"save-ui-language",
		as<(language: string) => { success: boolean; language: string }>(),
	),
	setUiLanguage: request(
		"set-ui-language",
		as<(language: string) => { success: boolean; language: string }>(),
	),
});
