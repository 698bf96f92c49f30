import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { assignTextAgent } from "./assignTextAgent.ts";
import { syncModelsIncompleteFlag } from "./modelGate.ts";
import { modelRegistry } from "./modelRegistry.ts";

/**
 * Takes a local language model out of the settings that is neither offered nor on the disk any more: it would fail after
 * every dictation. Answers whether it did.
 */
export async function repairStaleLocalModelAssignments(): Promise<boolean> {
	const { textAgentProvider, textAgentModel } = getSettings();
	if (textAgentProvider !== "local" || !textAgentModel.trim()) return false;
	if (modelRegistry.getLocalModel(textAgentModel)) return false;
	try {
		const models = await bridge.modelGetAll();
		if (models.some(({ id, isDownloaded }) => id === textAgentModel && isDownloaded)) return false;
	} catch (error) {
		logger.warn("Nobody knows which models are installed", { error: errorMessage(error) }, "startup");
		return false;
	}
	if (getSettings().textAgentModel !== textAgentModel) return false; // another one was chosen meanwhile
	assignTextAgent({ route: "onDevice", provider: "local", model: "" });
	syncModelsIncompleteFlag();
	return true;
}
