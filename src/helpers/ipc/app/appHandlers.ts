/*
 * Answers questions about the application itself: platform abilities, the bundle migration, the
 * sign-in protocol, outside links and the language. Most members pass straight through to the hub.
 * Opening a link and changing the language take several steps, and their order matters.
 */
import type { app } from "#bridge/contract/app.ts";
import type { HandlersOf } from "#bridge/define.ts";
import type { BundleMigration } from "#helpers/app/bundleMigration.ts";
import type { EnvironmentManager } from "#helpers/app/configuration/environmentManager.ts";
import { changeLanguage } from "#helpers/app/i18nMain.ts";
import { buildPlatformCapabilities, type CapabilityNeeds } from "#helpers/app/platformCapabilities.ts";
import type { ShellSystem } from "#types/shell.ts";
import { assertAllowedExternalUrl } from "#utils/app/externalLinks.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

/**
 * The optional capability sources become required here, so whoever builds the hub must name each
 * one, with null where the platform has none.
 */
export interface AppNeeds extends Required<Omit<CapabilityNeeds, "windowManager">> {
	system: Pick<ShellSystem, "openExternal">;
	environmentManager: Pick<EnvironmentManager, "getUiLanguage" | "saveUiLanguage">;
	bundleMigration: BundleMigration;
	windowManager: CapabilityNeeds["windowManager"] & { refreshLocalizedUi(): void };
	trayManager: { updateTrayMenu(): void };
	oauthProtocolRegistered: Promise<boolean>;
	oauthProtocol: string;
	getOAuthRedirectUrl: () => string;
}

export const appHandlers = (hub: AppNeeds) =>
	({
		getPlatformCapabilities: () => buildPlatformCapabilities(hub),

		getPostMigrationState: () => ({ justMigrated: hub.bundleMigration.isReturningFromOldBundle() }),
		markBundleMigrated: () => hub.bundleMigration.markBundleMigrated(),
		markBundleMigrationDismissed: () => hub.bundleMigration.markBundleMigrationDismissed(),

		getOAuthProtocolRegistered: () => hub.oauthProtocolRegistered,
		getOAuthProtocol: () => hub.oauthProtocol,
		getOAuthRedirectUrl: () => hub.getOAuthRedirectUrl(),

		openExternal: async (url) => {
			try {
				await hub.system.openExternal(assertAllowedExternalUrl(url));
				return { success: true };
			} catch (error) {
				return { success: false, error: errorMessage(error) };
			}
		},

		getUiLanguage: () => hub.environmentManager.getUiLanguage(),
		saveUiLanguage: (language) => hub.environmentManager.saveUiLanguage(language),
		setUiLanguage: (language) => {
			const saved = hub.environmentManager.saveUiLanguage(language);
			// Takes the saved form, de for de_DE, and must run before the two refreshes, which
			// would otherwise draw their texts in the old language.
			changeLanguage(saved.language);
			hub.windowManager.refreshLocalizedUi();
			hub.trayManager.updateTrayMenu();
			return saved;
		},
	}) satisfies Partial<HandlersOf<typeof app>>;
