/*
 * Translates between the settings and the draft that the set-up steps edit. readDraft gathers what
 * is in force and what was left behind, the steps change copies of it, and writeDraft puts the
 * result in force. The two have to mirror each other: writing a draft that was just read must
 * change nothing.
 */
import { assignSpeech } from "#renderer/catalogue/assignSpeech.ts";
import { assignTextAgent, findLeftModel } from "#renderer/catalogue/assignTextAgent.ts";
import { syncModelsIncompleteFlag } from "#renderer/catalogue/modelGate.ts";
import { findLastServer, findLeftServer } from "#renderer/catalogue/ownServerKey.ts";
import { selectTextReader } from "#renderer/settings/selectors.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import type { EngineRole } from "#utils/catalogue/engineRole.ts";
import { isSameServer } from "#utils/catalogue/ownServer.ts";
import { entryOf, isOwnServer } from "#utils/catalogue/presets/engineRoutes.ts";
import { type EngineDraft, modelOf, refuseServer } from "#utils/onboarding/engineForm.ts";
import { readBy } from "#utils/reasoning/whoReads.ts";
import { byService, onThisComputer, whoHears, whoHearsElsewhere } from "#utils/speech/whoHears.ts";

/** What the settings say of an engine, to begin with. */
export function readDraft(role: EngineRole, settings: SettingsValues = getSettings()): EngineDraft {
	const reader = selectTextReader(settings);
	const inForce = role === "speech" ? whoHears(settings) : reader;
	/** Whoever would be asked elsewhere; for speech also while this computer hears. */
	const service = role === "speech" ? whoHearsElsewhere(settings) : reader;
	const { model, address } = service;
	// A blank provider means that no chip is chosen.
	const provider = ["local", "orvasi"].includes(service.provider) ? "" : entryOf(service.provider);
	const [storedServer, left] = [findLastServer(role), findLeftServer(role)];
	// An address that belongs to a known provider is not offered as the user's own server; the one
	// they left, if any, takes its place.
	const own = refuseServer(address) === "providerAddress" ? "" : address;
	const server = own || (left?.address ?? "");
	// A key is shown only with the address it was stored for.
	const key = isSameServer(server, storedServer.address) ? storedServer.key : "";
	// While a provider reads, model is the provider's, so the local one comes from what was left.
	// In models the provider in force is spread last: if it is "custom", its model replaces the
	// left one.
	return {
		route: inForce.provider === "local" ? "onDevice" : "ownProvider",
		localEngine:
			role === "text" ? "llm" : settings.localTranscriptionProvider === "nvidia" ? "parakeet" : "whisper",
		localModels: {
			whisper: settings.whisperModel,
			parakeet: settings.parakeetModel,
			llm: provider ? findLeftModel() : model,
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

/** "Next" would change nothing: the chosen model works already. */
export function isInForce(role: EngineRole, draft: EngineDraft): boolean {
	// Reads the settings afresh and compares route, provider and model; a server's address and key
	// play no part.
	const now = readDraft(role);
	return now.route === draft.route && now.provider === draft.provider && modelOf(now) === modelOf(draft);
}

/** Puts it in force, all at once. */
export function writeDraft(role: EngineRole, draft: EngineDraft): void {
	const { route, provider, localEngine, server, storedServer } = draft;
	// Any other route, or none yet, writes nothing.
	if (route !== "onDevice" && route !== "ownProvider") return;
	const model = modelOf(draft).trim();
	const isOwn = route === "ownProvider" && isOwnServer(provider);
	const address = isOwn ? server.address.trim() : "";
	// A locked keyring shows no key: what nobody has changed stays as it is stored.
	const storedKey = isSameServer(address, storedServer.address) ? storedServer.key : "";
	// Undefined means "not changed", while "" means that the user emptied the field. A hidden key
	// reads as "" in the draft and in storedServer, so the two are equal and no key is passed on.
	const typedKey = isOwn && server.key !== storedKey ? server.key : undefined;
	if (role === "text") {
		assignTextAgent(readBy(route === "onDevice" ? "local" : provider, model, address), typedKey);
	} else {
		// The counterpart of readDraft, which turns "nvidia" into "parakeet".
		const here = () => onThisComputer(localEngine === "parakeet" ? "nvidia" : "whisper", model);
		assignSpeech(route === "onDevice" ? here() : byService(provider, model, address), typedKey);
	}
	// Takes no arguments and so goes by what the assignment above has left; it has to come last.
	syncModelsIncompleteFlag();
}
