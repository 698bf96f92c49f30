import { KEYED_PROVIDERS, type KeySetting, keySettingOf } from "#config/providers.ts";
import { canRead, type TextSettings, textChoiceOf, whoReads } from "#utils/reasoning/whoReads.ts";

export type TextAgentAssignment = TextSettings & Record<KeySetting, string>;

/** Whether the settings name all that the language model needs. */
export function isTextAgentAssigned(settings: TextAgentAssignment): boolean {
	const reader = whoReads(textChoiceOf(settings));
	const keyed = KEYED_PROVIDERS.find((id) => id === reader.provider);
	return canRead(reader) && (!keyed || settings[keySettingOf(keyed)].trim() !== "");
}
