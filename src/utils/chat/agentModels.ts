import type { TextReader } from "#utils/reasoning/whoReads.ts";

/** What a model's name says of it, where it runs on this computer or on the user's own server. */

/** Some servers put the maker before the name, or write "llama3.3". */
const FAMILIES_WITH_TOOLS = /^(?:[^/]+\/)?(?:qwen2\.5|qwen3|llama-?3\.[1-9]|mistral-nemo|gpt-oss)/i;
const FEWEST_BILLIONS_FOR_TOOLS = 4;
const SMALL_BELOW_BILLIONS = 8;

/** 8 of "qwen3:8b"; 0 when the name doesn't say. */
export const modelSizeBillions = (modelId: string): number =>
	Number(/[-_:](\d+(?:\.\d+)?)b(?![a-z])/i.exec(modelId)?.[1] ?? 0);

/** Smaller ones call tools that don't exist, or never stop calling them. */
export const isToolCapableModel = (modelId: string): boolean =>
	FAMILIES_WITH_TOOLS.test(modelId) && modelSizeBillions(modelId) >= FEWEST_BILLIONS_FOR_TOOLS;
/** Servers name their models as they like, and refuse tools where a model has no use for them. */
export function isOfferedTools({ provider, model }: TextReader): boolean {
	if (provider === "local") return isToolCapableModel(model);
	const billions = modelSizeBillions(model);
	return provider !== "lan" || billions === 0 || billions >= FEWEST_BILLIONS_FOR_TOOLS;
}

/** Whether notes stay on this computer, or with the user's own server, when the agent reads them. */
export const isOnDeviceTextAgent = ({ provider, model, address }: TextReader): boolean =>
	provider === "lan" ? address !== "" : provider === "local" && model !== "";
export function isSmallLocalModel(reader: TextReader): boolean {
	if (!isOnDeviceTextAgent(reader)) return false;
	if (reader.provider === "local" && !isToolCapableModel(reader.model)) return true;
	const billions = modelSizeBillions(reader.model);
	return billions > 0 && billions < SMALL_BELOW_BILLIONS;
}
