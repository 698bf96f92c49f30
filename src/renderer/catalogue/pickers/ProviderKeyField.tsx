/*
 * Shows one provider's API key, read from and written to the settings store. The provider's id
 * gives the name of a setting, and that name gives both the value and its setter. The input is
 * keyed by provider, so another provider gets a fresh one with no leftover inner state.
 */
import { useTranslation } from "react-i18next";
import { findProvider } from "#config/providers.ts";
import { createExternalLinkHandler } from "#renderer/app/externalLinks.ts";
import { ApiKeyInput } from "#renderer/catalogue/pickers/ApiKeyInput.tsx";
import { setterName } from "#renderer/settings/settingsState.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { LinkButton } from "#renderer/ui/Button.tsx";
import { providerKeySetting } from "#utils/onboarding/engineForm.ts";

/** The user's key of a provider, with the way to get one; nothing for those that have none. */
export function ProviderKeyField({ provider }: { provider: string }) {
	const { t } = useTranslation();
	const keySetting = providerKeySetting(provider);
	const key = useSettingsStore((settings) => (keySetting ? settings[keySetting] : ""));
	const setKey = useSettingsStore((settings) => keySetting && settings[setterName(keySetting)]);
	const keysPage = findProvider(provider)?.pages?.keys;
	// Without a key setting there is no setter either. This return stands below the hooks, because
	// React needs them to run in the same order on each render.
	if (!setKey) return null;
	return (
		<div className="grid gap-1.5">
			<div className="flex justify-between gap-2">
				<b className="font-semibold">{t("common.apiKey")}</b>
				{keysPage && (
					<LinkButton onClick={createExternalLinkHandler(keysPage)}>{t("transcription.getKey")}</LinkButton>
				)}
			</div>
			<ApiKeyInput key={provider} apiKey={key} setApiKey={setKey} label="" ariaLabel={t("common.apiKey")} />
		</div>
	);
}
