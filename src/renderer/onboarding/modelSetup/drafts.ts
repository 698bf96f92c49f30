import { deriveEngineRoute, deriveRouteProvider } from "#renderer/catalogue/applyEngineRoute.ts";
import { assignSpeech } from "#renderer/catalogue/assignSpeech.ts";
import { assignTextAgent } from "#renderer/catalogue/assignTextAgent.ts";
import { syncModelsIncompleteFlag } from "#renderer/catalogue/modelGate.ts";
import { findLastServer } from "#renderer/catalogue/ownServerKey.ts";
import { selectResolvedLLMConfig } from "#renderer/settings/roles.ts";
import { flushPendingSecrets } from "#renderer/settings/secretHandOff.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import { isOwnServer } from "#utils/catalogue/presets/engineRoutes.ts";
import { type EngineDraft, modelOf, refuseServer } from "#utils/onboarding/engineForm.ts";
import type { EngineRole } from "#utils/onboarding/modelSetup.ts";

const SPEECH = { kind: "stt" } as const;
const TEXT_AGENT = { kind: "llm", scope: "textAgent" } as const;

/** What the settings say of an engine, to begin with. */
export function readDraft(role: EngineRole, settings: SettingsValues = getSettings()): EngineDraft {
	const target = role === "stt" ? SPEECH : TEXT_AGENT;
	const agent = selectResolvedLLMConfig(settings, "textAgent");
	const route = deriveEngineRoute(settings, target);
	const provider = deriveRouteProvider(settings, target);
	const [model, address, key] =
		role === "stt"
			? [
					settings.cloudTranscriptionModel,
					settings.cloudTranscriptionBaseUrl,
					settings.customTranscriptionApiKey,
				]
			: [agent.model, agent.cloudBaseUrl || agent.remoteUrl || "", agent.customApiKey ?? ""];
	const server = refuseServer(address) === "providerAddress" ? { address: "", key: "" } : { address, key };
	const speechEngine = settings.localTranscriptionProvider === "nvidia" ? "parakeet" : "whisper";
	return {
		route,
		localEngine: role === "stt" ? speechEngine : "llm",
		localModels: {
			whisper: settings.whisperModel,
			parakeet: settings.parakeetModel,
			llm: provider ? "" : agent.model,
		},
		provider,
		models: provider ? { [provider]: model } : {},
		server,
		storedServer: findLastServer(role === "stt" ? "speech" : "textAgent"),
	};
}

/** Puts it in force, all at once. */
export function writeDraft(role: EngineRole, draft: EngineDraft): void {
	const { route, provider, localEngine, server } = draft;
	if (route !== "onDevice" && route !== "ownProvider") return;
	const model = modelOf(draft).trim();
	const isOwn = route === "ownProvider" && isOwnServer(provider);
	const address = isOwn ? server.address.trim() : "";
	const customApiKey = isOwn ? server.key : undefined;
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
	void flushPendingSecrets(); // with the next dictation, a server must not get the key of the one before
	syncModelsIncompleteFlag();
}
