import { type KeySetting, keySettingOf, PROVIDERS } from "#config/providers.ts";
import { type HearerSettings, type SpeechHearer, whoHears } from "#utils/speech/whoHears.ts";

export type ProviderKeys = Record<KeySetting, string>;

/** Whether somebody could hear the user, as far as the settings tell. */
export function isHearerReady(
	{ route, provider, model, address }: SpeechHearer,
	keys: ProviderKeys,
): boolean {
	if (route === "account") return true;
	if (provider === "custom") return address !== "";
	const key = "key" in PROVIDERS[provider] ? keys[keySettingOf(provider as "openai")] : "none needed";
	return model.trim() !== "" && key.trim() !== "";
}

export type SttAssignment = HearerSettings & ProviderKeys;
/** Whether the settings name all that whoever hears the user needs. */
export const isSttAssigned = (settings: SttAssignment): boolean =>
	isHearerReady(whoHears(settings), settings);
