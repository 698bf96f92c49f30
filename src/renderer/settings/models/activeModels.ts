import { selectTextReader } from "#renderer/settings/selectors.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import { isOwnServer } from "#utils/catalogue/presets/engineRoutes.ts";
import { whoHears } from "#utils/speech/whoHears.ts";

/** Settings offer one entry for all servers of the user's own. */
const entryOf = (provider: string): string => (isOwnServer(provider) ? "custom" : provider);

/** The speech engine in force, as its tab shows it. A new record on every call: screens select it with `useShallow`. */
export function selectSpeechChoice(state: SettingsValues) {
	const { route, provider, model, address: server } = whoHears(state);
	return {
		isLocal: provider === "local",
		isWhisper: route !== "parakeet",
		provider: entryOf(provider),
		model,
		server,
	};
}

/** The same for the language model. */
export function selectLanguageChoice(state: SettingsValues) {
	const { provider, model, address: server } = selectTextReader(state);
	return { provider: entryOf(provider), model, server };
}
