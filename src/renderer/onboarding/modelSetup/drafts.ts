import { assignSpeech } from "#renderer/catalogue/assignSpeech.ts";
import { assignTextAgent } from "#renderer/catalogue/assignTextAgent.ts";
import { syncModelsIncompleteFlag } from "#renderer/catalogue/modelGate.ts";
import { findLastServer } from "#renderer/catalogue/ownServerKey.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import { isSameServer } from "#utils/catalogue/ownServer.ts";
import {
	isOwnServer,
	isRouteAvailable,
	ownProviderOf,
	routeOfFields,
} from "#utils/catalogue/presets/engineRoutes.ts";
import { type EngineDraft, modelOf, refuseServer } from "#utils/onboarding/engineForm.ts";
import type { EngineRole } from "#utils/onboarding/modelSetup.ts";
import { textChoiceOf } from "#utils/reasoning/whoReads.ts";

/** What the settings say of an engine, to begin with. */
export function readDraft(role: EngineRole, settings: SettingsValues = getSettings()): EngineDraft {
	const agent = textChoiceOf(settings);
	const speech = {
		mode: settings.useLocalWhisper ? "local" : settings.transcriptionMode,
		provider: settings.cloudTranscriptionProvider,
		cloudMode: settings.cloudTranscriptionMode,
	} as const;
	const route = routeOfFields(role === "stt" ? speech : agent);
	const provider = ownProviderOf((role === "stt" ? speech : agent).provider);
	const [model, address] =
		role === "stt"
			? [settings.cloudTranscriptionModel, settings.cloudTranscriptionBaseUrl]
			: [agent.model, agent.cloudBaseUrl || agent.remoteUrl];
	const storedServer = findLastServer(role === "stt" ? "speech" : "textAgent");
	const key = isSameServer(address, storedServer.address) ? storedServer.key : "";
	const server = refuseServer(address) === "providerAddress" ? { address: "", key: "" } : { address, key };
	const speechEngine = settings.localTranscriptionProvider === "nvidia" ? "parakeet" : "whisper";
	return {
		route: isRouteAvailable(route) ? route : null,
		localEngine: role === "stt" ? speechEngine : "llm",
		localModels: {
			whisper: settings.whisperModel,
			parakeet: settings.parakeetModel,
			llm: provider ? "" : agent.model,
		},
		provider,
		models: provider ? { [provider]: model } : {},
		server,
		storedServer,
	};
}

/** Puts it in force, all at once. */
export function writeDraft(role: EngineRole, draft: EngineDraft): void {
	const { route, provider, localEngine, server, storedServer } = draft;
	if (route !== "onDevice" && route !== "ownProvider") return;
	const model = modelOf(draft).trim();
	const isOwn = route === "ownProvider" && isOwnServer(provider);
	const address = isOwn ? server.address.trim() : "";
	// A locked keyring shows no key: what nobody has changed stays as it is stored.
	const storedKey = isSameServer(address, storedServer.address) ? storedServer.key : "";
	const customApiKey = isOwn && server.key !== storedKey ? server.key : undefined;
	if (role === "llm") {
		assignTextAgent({ route, provider, model, cloudBaseUrl: address, remoteUrl: address, customApiKey });
	} else {
		assignSpeech({
			route,
			localProvider: localEngine === "parakeet" ? "nvidia" : "whisper",
			localModel: model,
			cloudProvider: provider,
			cloudModel: model,
			cloudBaseUrl: address,
			customApiKey,
		});
	}
	syncModelsIncompleteFlag();
}
