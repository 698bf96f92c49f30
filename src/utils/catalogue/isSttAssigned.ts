import { type KeySetting, keySettingOf, PROVIDERS } from "#config/providers.ts";
import { isOwnServer } from "#utils/catalogue/presets/engineRoutes.ts";
import { type HearerSettings, whoHears } from "#utils/speech/whoHears.ts";

export type SttAssignment = HearerSettings & Record<KeySetting, string>;

/** Whether the settings name all that whoever hears the user needs. */
export function isSttAssigned(settings: SttAssignment): boolean {
	const { route, provider, model, address } = whoHears(settings);
	if (route === "account") return true;
	if (isOwnServer(provider)) return address !== "";
	const key = "key" in PROVIDERS[provider] ? settings[keySettingOf(provider as "openai")] : "none needed";
	return model.trim() !== "" && key.trim() !== "";
}
