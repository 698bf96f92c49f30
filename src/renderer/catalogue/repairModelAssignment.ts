import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { getTextReader } from "#renderer/settings/selectors.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { readBy } from "#utils/reasoning/whoReads.ts";
import { assignTextAgent } from "./assignTextAgent.ts";
import { syncModelsIncompleteFlag } from "./modelGate.ts";
import { modelRegistry } from "./modelRegistry.ts";

/**
 * Takes a local language model out of the settings that is neither offered nor on the disk any more: it would fail after
 * every dictation. Answers whether it did.
 */
export async function repairStaleLocalModelAssignments(): Promise<boolean> {
	const { provider, model } = getTextReader();
	if (provider !== "local" || !model || modelRegistry.getLocalModel(model)) return false;
	try {
		const models = await bridge.modelGetAll();
		if (models.some(({ id, isDownloaded }) => id === model && isDownloaded)) return false;
	} catch (error) {
		logger.warn("Nobody knows which models are installed", { error: errorMessage(error) }, "startup");
		return false;
	}
	if (getTextReader().model !== model) return false; // another one was chosen meanwhile
	assignTextAgent(readBy("local"));
	syncModelsIncompleteFlag();
	return true;
}
