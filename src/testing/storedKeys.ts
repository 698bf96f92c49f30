import type { EnvironmentManager } from "#helpers/app/configuration/environmentManager.ts";

/** What was typed into the configuration, by its getter's name. Whatever else is asked for is empty. */
export const storedKeys = (keys: Partial<Record<keyof EnvironmentManager, string>> = {}) =>
	new Proxy({} as EnvironmentManager, { get: (_all, name) => () => keys[name as keyof typeof keys] ?? "" });
