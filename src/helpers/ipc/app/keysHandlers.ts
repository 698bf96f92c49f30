/*
 * Builds the handlers for the contract of keys from one hub of services. Contract members that the
 * environment manager has under the same name are forwarded to it. The handlers written out after
 * the spread replace a forwarded one of the same name, as happens with saveOpenAIKey, and add what
 * a plain save doesn't do.
 */
import { keys } from "#bridge/contract/keys.ts";
import type { HandlersOf } from "#bridge/define.ts";
import type { SettingMethods } from "#helpers/app/configuration/environmentKeys.ts";
import type { EnvironmentManager } from "#helpers/app/configuration/environmentManager.ts";
import type { SecretCrypto } from "#helpers/app/configuration/secretCrypto.ts";
import { findServerKey, saveServerKey } from "#helpers/app/configuration/serverKeys.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { StreamAccess } from "#helpers/speech/streaming/dictationStreams.ts";
import { type LocalServer, planStartup } from "#utils/app/startupPreferences.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

interface Stoppable {
	stopServer(): Promise<unknown>;
}
export interface KeysNeeds {
	environmentManager: EnvironmentManager;
	secretCrypto: Pick<SecretCrypto, "getMode">;
	dictationStreams: StreamAccess;
	whisperManager: Stoppable;
	parakeetManager: Stoppable;
	/** Runs the server of local language models. */
	modelManager: Stoppable;
}

/** Members that are named like the manager's own methods. */
type Forwarded = Pick<SettingMethods, keyof SettingMethods & keyof HandlersOf<typeof keys>>;
const forwarded = (manager: EnvironmentManager): Forwarded => {
	// `in` also finds methods on the prototype, so those of a class instance count.
	const names = Object.keys(keys).filter((name) => name in manager) as (keyof Forwarded)[];
	// Called as a member of the manager, so that `this` stays the manager. Just one value is
	// passed on, so a method with more arguments needs a handler of its own.
	const forward = (name: keyof Forwarded) => (value: never) => manager[name](value);
	return Object.fromEntries(names.map((name) => [name, forward(name)])) as unknown as Forwarded;
};

export const keysHandlers = (hub: KeysNeeds) =>
	({
		...forwarded(hub.environmentManager),
		saveOpenAIKey: (key) => {
			const saved = hub.environmentManager.saveOpenAIKey(key);
			// Comes after the save, so that access asked for from now on can rest on the new key.
			hub.dictationStreams["openai-realtime"].forgetAccess();
			return saved;
		},
		getServerKey: (role, address) => findServerKey(hub.environmentManager, role, address),
		saveServerKey: (role, key, server) => saveServerKey(hub.environmentManager, role, key, server),
		getSecretStorageMode: () => {
			try {
				return hub.secretCrypto.getMode();
			} catch {
				// A throw becomes an answer that the window can show, not a rejected call.
				return "unavailable";
			}
		},
		saveAllKeysToEnv: () => hub.environmentManager.saveAllKeysToEnvFile(),
		syncStartupPreferences: (preferences) => {
			const { set, clear, stop } = planStartup(preferences);
			const servers: Record<LocalServer, Stoppable> = {
				whisper: hub.whisperManager,
				parakeet: hub.parakeetManager,
				llama: hub.modelManager,
			};
			// The stops aren't awaited: the environment is synced at once, and a stop that is
			// rejected is logged without holding up the others.
			for (const [name, occasion] of stop) {
				servers[name].stopServer().catch((error: unknown) => {
					debugLogger.error(`Failed to stop ${name}-server on ${occasion}`, errorMessage(error));
				});
			}
			hub.environmentManager.syncStartupEnv(set, clear);
		},
	}) satisfies Partial<HandlersOf<typeof keys>>;
