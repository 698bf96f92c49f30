/*
 * Turns the saved preferences into a plan of names to set, names to clear and servers to stop, and
 * carries none of it out. planStartup makes one plan object, and planSpeech adds to that same
 * object in place. Speech goes first, so its stops stand ahead of the one for llama.
 */
import type { StartupPreferences } from "#types/settings.ts";

export type LocalServer = "whisper" | "parakeet" | "llama";
interface StartupPlan {
	set: Record<string, string>;
	clear: string[];
	/** Servers that the new choice doesn't need, with the occasion for the log. */
	stop: [server: LocalServer, occasion: "provider switch" | "cloud switch"][];
}

/** Which local engines the next start warms up, and which running ones have become needless. */
export function planStartup(preferences: StartupPreferences): StartupPlan {
	const plan: StartupPlan = { set: {}, clear: [], stop: [] };
	planSpeech(preferences, plan);

	const { cleanupProvider, cleanupModel, dictationAgentProvider, dictationAgentModel } = preferences;
	const formerCleanup = ["REASONING_PROVIDER", "LOCAL_REASONING_MODEL"];
	// "local" without a model matches neither branch: the names are then neither set nor cleared,
	// just as with no provider at all.
	if (cleanupProvider === "local" && cleanupModel) {
		Object.assign(plan.set, { CLEANUP_PROVIDER: "local", LOCAL_CLEANUP_MODEL: cleanupModel });
		plan.clear.push(...formerCleanup);
	} else if (cleanupProvider && cleanupProvider !== "local") {
		plan.clear.push("CLEANUP_PROVIDER", "LOCAL_CLEANUP_MODEL", ...formerCleanup);
	}
	const hasLocalAgent = dictationAgentProvider === "local" && Boolean(dictationAgentModel);
	// hasLocalAgent already implies a model; testing it again lets TypeScript see a string here.
	if (hasLocalAgent && dictationAgentModel) {
		Object.assign(plan.set, {
			DICTATION_AGENT_PROVIDER: "local",
			LOCAL_DICTATION_AGENT_MODEL: dictationAgentModel,
		});
	} else if (dictationAgentProvider && dictationAgentProvider !== "local") {
		plan.clear.push("DICTATION_AGENT_PROVIDER", "LOCAL_DICTATION_AGENT_MODEL");
	}
	// Cleanup and agent share llama, so a cleanup provider that isn't local stops it only if no
	// local agent with a model still needs it.
	if (cleanupProvider && cleanupProvider !== "local" && !hasLocalAgent) {
		plan.stop.push(["llama", "provider switch"]);
	}
	return plan;
}

function planSpeech(preferences: StartupPreferences, { set, clear, stop }: StartupPlan): void {
	const { useLocalWhisper, localTranscriptionProvider, model } = preferences;
	if (!useLocalWhisper) stop.push(["whisper", "cloud switch"], ["parakeet", "cloud switch"]);
	// A missing model clears the names as well, but by itself stops no server.
	if (!useLocalWhisper || !model) {
		clear.push("LOCAL_TRANSCRIPTION_PROVIDER", "PARAKEET_MODEL", "LOCAL_WHISPER_MODEL");
		return;
	}
	const isParakeet = localTranscriptionProvider === "nvidia";
	set.LOCAL_TRANSCRIPTION_PROVIDER = localTranscriptionProvider;
	// "nvidia" with model "m" sets PARAKEET_MODEL to "m", clears LOCAL_WHISPER_MODEL and stops
	// whisper; any other provider does the reverse.
	set[isParakeet ? "PARAKEET_MODEL" : "LOCAL_WHISPER_MODEL"] = model;
	clear.push(isParakeet ? "LOCAL_WHISPER_MODEL" : "PARAKEET_MODEL");
	stop.push([isParakeet ? "whisper" : "parakeet", "provider switch"]);
}
