import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import type { NoteFormattingPreferences, StartupPreferences } from "#types/settings.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { joinStops } from "#utils/lib/joinStops.ts";
import { pick } from "./pick.ts";
import { selectResolvedLLMConfig } from "./roles.ts";
import type { SettingsValues } from "./settingsState.ts";
import { useSettingsStore } from "./settingsStore.ts";

/** Which local engines the main process keeps warm. Here the shared text model wins whenever it is chosen. */
export function startupPreferences(state: SettingsValues): StartupPreferences {
	const hasRoot = state.textAgentProvider !== "";
	const effective = (provider: string, model: string) =>
		hasRoot ? [state.textAgentProvider, state.textAgentModel] : [provider, model];
	const [cleanupProvider = "", cleanupModel] = effective(state.cleanupProvider, state.cleanupModel);
	const [dictationAgentProvider = "", dictationAgentModel] = effective(
		state.dictationAgentProvider,
		state.dictationAgentModel,
	);
	const isNvidia = state.localTranscriptionProvider === "nvidia";
	const model = isNvidia ? state.parakeetModel : state.whisperModel;
	return {
		useLocalWhisper: state.useLocalWhisper,
		localTranscriptionProvider: state.localTranscriptionProvider,
		...(model && { model }),
		cleanupProvider,
		...(cleanupProvider === "local" && { cleanupModel }),
		dictationAgentProvider,
		...(dictationAgentProvider === "local" && { dictationAgentModel }),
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
	"isSignedIn",
	"bedrockRegion",
	"bedrockProfile",
	"azureEndpoint",
	"azureApiVersion",
	"vertexProject",
	"vertexLocation",
] as const;

/** What brews without a window are made with. Keys are none of it: not every window holds them, the main process does. */
export function noteFormattingPreferences(state: SettingsValues): NoteFormattingPreferences {
	const { scope: _scope, customApiKey: _key, ...role } = selectResolvedLLMConfig(state, "noteFormatting");
	const isOnNetwork = role.mode === "self-hosted" || role.provider === "lan";
	const ownAddress = isOnNetwork ? state.noteFormattingRemoteUrl : state.noteFormattingCloudBaseUrl;
	return {
		...role,
		serverScope: ownAddress ? "noteFormatting" : "textAgent",
		cloudMode: role.cloudMode ?? "",
		cloudBaseUrl: role.cloudBaseUrl ?? "",
		remoteUrl: role.remoteUrl ?? "",
		...pick(state, COPIED),
	};
}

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
	]);
}
