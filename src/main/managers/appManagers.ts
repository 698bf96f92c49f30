import { join } from "node:path";
import { EnvironmentManager } from "#helpers/app/configuration/environmentManager.ts";
import { SecretCrypto } from "#helpers/app/configuration/secretCrypto.ts";
import { SecretFile } from "#helpers/app/configuration/secretFile.ts";
import { TokenStore } from "#helpers/app/configuration/tokenStore.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { changeLanguage, findTextsIn } from "#helpers/app/i18nMain.ts";
import { removeFolder } from "#helpers/app/running.ts";
import { IntegrationCredentials } from "#helpers/integrations/integrationCredentials.ts";
import { Recipe } from "#main/recipe.ts";

/** Secrets and settings: all that follows may ask for them. */
export const appManagers = new Recipe()
	.add("secretCrypto", (_, { shell, running }) =>
		running.own(new SecretCrypto(shell.keychain, shell.app.dataPath), {
			wipe: { "Secure keys": () => removeFolder(shell.app.dataPath, "secure-keys") },
		}),
	)
	.add("tokenStore", ({ secretCrypto }, { shell, running }) =>
		running.own(new TokenStore(shell.app.dataPath, secretCrypto), {
			wipe: { "Account token": (token) => token.clear() },
		}),
	)
	.add("accountSession", ({ secretCrypto }, { shell, running }) =>
		running.own(new SecretFile(join(shell.app.dataPath, "account-session.bin"), secretCrypto), {
			wipe: { "Account session": (session) => session.clear() },
		}),
	)
	.add(
		"integrationCredentials",
		({ secretCrypto }, { shell }) => new IntegrationCredentials(shell.app.dataPath, secretCrypto),
	)
	/** Where a browser returns to after a sign-in; a run from the sources finds another way before its first window. */
	.add("signInReturn", (_, { protocol }) => ({ url: `${protocol}://auth/callback` }))
	.add("environmentManager", ({ secretCrypto }, { shell, running }) =>
		running.own(new EnvironmentManager(shell.app, secretCrypto), {
			// Plain settings are in the environment at once, and in the file only after a while.
			stop: (environment) => environment.saveAllKeysToEnvFile(),
			wipe: { "Env file": (environment) => environment.forgetEverything() },
		}),
	)
	.join(({ environmentManager }, { shell }) => {
		findTextsIn(shell.app);
		process.env.UI_LANGUAGE = changeLanguage(environmentManager.getUiLanguage());
		debugLogger.refreshLogLevel(); // the configuration files may name another one
	});
