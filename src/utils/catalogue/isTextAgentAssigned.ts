import { KEYED_PROVIDERS, keySettingOf } from "#config/providers.ts";
import {
	canRead,
	type TextReader,
	type TextSettings,
	textChoiceOf,
	whoReads,
} from "#utils/reasoning/whoReads.ts";
import type { ProviderKeys } from "./isSttAssigned.ts";

/** Whether somebody could read the user's text, as far as the settings tell. */
export function isReaderReady(reader: TextReader, keys: ProviderKeys): boolean {
	const keyed = KEYED_PROVIDERS.find((id) => id === reader.provider);
	return canRead(reader) && (!keyed || keys[keySettingOf(keyed)].trim() !== "");
}

export type TextAgentAssignment = TextSettings & ProviderKeys;
/** Whether the settings name all that the language model needs. */
export const isTextAgentAssigned = (settings: TextAgentAssignment): boolean =>
	isReaderReady(whoReads(textChoiceOf(settings)), settings);
