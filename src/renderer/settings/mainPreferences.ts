import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import type { NoteFormattingPreferences, StartupPreferences } from "#types/settings.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { joinStops } from "#utils/lib/joinStops.ts";
import { textChoiceOf } from "#utils/reasoning/whoReads.ts";
import { engineOf, whoHears, whoHearsHere } from "#utils/speech/whoHears.ts";
import { pick } from "./pick.ts";
import { selectTextReader } from "./selectors.ts";
import type { SettingsValues } from "./settingsState.ts";
import { useSettingsStore } from "./settingsStore.ts";

/** Which local engines the main process keeps warm. */
export function startupPreferences(state: SettingsValues): StartupPreferences {
	const { provider, model: textModel } = selectTextReader(state);
	const here = whoHearsHere(state);
	return {
		useLocalWhisper: whoHears(state).provider === "local",
		localTranscriptionProvider: engineOf(here),
		...(here.model && { model: here.model }),
		cleanupProvider: provider,
		...(provider === "local" && { cleanupModel: textModel }),
		dictationAgentProvider: provider,
		...(provider === "local" && { dictationAgentModel: textModel }),
	};
}

const COPIED = [
	"customDictionary",
	"uiLanguage",
	"autoGenerateNoteTitle",
	"autoBrewNewNotesDefault",
	"brewContextIncludePriorBrews",
	"brewContextIncludeLinkedChat",
	"brewContextPriorBrewCount",
	"brewContextBudgetPercent",
	"bedrockRegion",
	"bedrockProfile",
	"azureEndpoint",
	"azureApiVersion",
	"vertexProject",
	"vertexLocation",
] as const;

/** What brews without a window are made with. Keys are none of it: not every window holds them, the main process does. */
export function noteFormattingPreferences(state: SettingsValues): NoteFormattingPreferences {
	return {
		...textChoiceOf(state),
		disableThinking: state.textAgentDisableThinking,
		...pick(state, COPIED),
	};
}

const IN_TRAY = [
	"dictationDestination",
	"dictationTargetNoteId",
	"preferBuiltInMic",
	"selectedMicDeviceId",
] as const;

/** Sends a complete record now and whenever it has changed. Answers how to stop. */
function keepTold<T>(build: (state: SettingsValues) => T, send: (record: T) => unknown, failure: string) {
	let told = "";
	const tell = (state: SettingsValues) => {
		const record = build(state);
		const text = JSON.stringify(record);
		if (text === told) return;
		told = text;
		const work = async () => send(record);
		work().catch((error: unknown) => logger.warn(failure, { error: errorMessage(error) }, "settings"));
	};
	tell(useSettingsStore.getState());
	return useSettingsStore.subscribe(tell);
}

/** What no single row of the table can tell: it follows from several settings, and from keys. */
export function keepMainInformed(): () => void {
	return joinStops([
		keepTold(
			startupPreferences,
			(preferences) => bridge.syncStartupPreferences(preferences),
			"Failed to sync startup preferences",
		),
		keepTold(
			noteFormattingPreferences,
			(preferences) => bridge.syncNoteFormattingPreferences(preferences),
			"Failed to sync note formatting preferences",
		),
		keepTold(
			(state) => pick(state, IN_TRAY),
			(choices) => bridge.syncTray(choices),
			"Failed to sync the tray",
		),
	]);
}
