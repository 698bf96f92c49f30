import { assignSpeech } from "#renderer/catalogue/assignSpeech.ts";
import { assignTextAgent } from "#renderer/catalogue/assignTextAgent.ts";
import { syncModelsIncompleteFlag } from "#renderer/catalogue/modelGate.ts";
import { findLastServer, findLeftServer } from "#renderer/catalogue/ownServerKey.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import { isSameServer } from "#utils/catalogue/ownServer.ts";
import {
	isOwnServer,
	isRouteAvailable,
	ownProviderOf,
	routeOfFields,
} from "#utils/catalogue/presets/engineRoutes.ts";
import { captureSttConfig } from "#utils/catalogue/presets/modelPresets.ts";
import { type EngineDraft, modelOf, refuseServer } from "#utils/onboarding/engineForm.ts";
import type { EngineRole } from "#utils/onboarding/modelSetup.ts";
import { textChoiceOf, whoReads } from "#utils/reasoning/whoReads.ts";
import { byService, onThisComputer } from "#utils/speech/whoHears.ts";

/** What the settings say of an engine, to begin with. */
export function readDraft(role: EngineRole, settings: SettingsValues = getSettings()): EngineDraft {
	const agent = textChoiceOf(settings);
	const speech = captureSttConfig(settings);
	const route = role === "stt" ? speech.route : routeOfFields(agent);
	const provider = ownProviderOf(role === "stt" ? speech.cloudProvider : agent.provider);
	const [model, address] =
		role === "stt" ? [speech.cloudModel, speech.cloudBaseUrl] : [agent.model, whoReads(agent).address];
	const owner = role === "stt" ? "speech" : "textAgent";
	const [storedServer, left] = [findLastServer(owner), findLeftServer(owner)];
	const own = refuseServer(address) === "providerAddress" ? "" : address;
	const server = own || (left?.address ?? "");
	const key = isSameServer(server, storedServer.address) ? storedServer.key : "";
	return {
		route: isRouteAvailable(route) ? route : null,
		localEngine: role === "llm" ? "llm" : speech.localProvider === "nvidia" ? "parakeet" : "whisper",
		localModels: {
			whisper: settings.whisperModel,
			parakeet: settings.parakeetModel,
			llm: provider ? "" : agent.model,
		},
		provider,
		models: {
			...(left?.model && { custom: left.model }),
			...(provider && { [provider]: model }),
		},
		server: { address: server, key },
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
		const here = () => onThisComputer(localEngine === "parakeet" ? "nvidia" : "whisper", model);
		assignSpeech(route === "onDevice" ? here() : byService(provider, model, address), customApiKey);
	}
	syncModelsIncompleteFlag();
}
