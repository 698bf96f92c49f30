/*
 * Turns providers and models of the catalogue into what the model panel displays, and supplies the
 * keys that go with them. The plain functions only reshape data, with the translation function
 * passed in by the caller. The hooks read the settings store and the open choices, so the panel
 * follows both.
 */
import type { TFunction } from "i18next";
import { useTranslation } from "react-i18next";
import { findProvider } from "#config/providers.ts";
import { findOpenRole, useOpenChoices } from "#renderer/catalogue/chooseEngines.ts";
import type {
	ModelProviderOption,
	PanelModelOption,
} from "#renderer/catalogue/pickers/ModelProviderPanel.tsx";
import { setterName } from "#renderer/settings/settingsState.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { type CatalogProviderOption, listCatalogProviders } from "#utils/catalogue/catalogOptions.ts";
import { type EngineRole, MODEL_ROLES } from "#utils/catalogue/engineRole.ts";
import { providerKeySetting } from "#utils/onboarding/engineForm.ts";

/**
 * Put in front of the catalogue's providers by hand. Its id is what SpeechTab compares with to
 * tell local models from those of a service.
 */
const LOCAL_PROVIDER_OPTION: ModelProviderOption = {
	id: "local",
	name: "Local",
	requiresKey: false,
	isCustom: false,
};
/**
 * "openai" gives requiresKey true and isCustom false; "custom" gives the reverse; "orvasi" gives
 * false for both.
 */
const toModelProviderOption = ({ id, name }: CatalogProviderOption): ModelProviderOption => ({
	id,
	name,
	requiresKey: id !== "custom" && id !== "orvasi",
	isCustom: id === "custom",
});
/** This computer first, then the services of the catalogue. */
export const listProviderOptions = (
	providers: Parameters<typeof listCatalogProviders>[0],
): ModelProviderOption[] => [
	LOCAL_PROVIDER_OPTION,
	...listCatalogProviders(providers).map(toModelProviderOption),
];

/**
 * The fields that describeModel reads, so lists from different sources fit as long as they have
 * these.
 */
export interface CatalogueModel extends Pick<PanelModelOption, "id" | "name" | "size" | "recommended"> {
	description?: string;
	/** Of the text in the user's language. */
	descriptionKey?: string;
}
export const describeModel = (model: CatalogueModel, t: TFunction): PanelModelOption => {
	// A description key wins over the plain description, which then serves as the default if the
	// key has no translation. The key is only known at run time, so the cast names an existing one
	// to satisfy the type of t.
	const { id, name, size, recommended, description = "", descriptionKey } = model;
	const text = descriptionKey
		? t(descriptionKey as "common.unknown", { defaultValue: description })
		: description;
	// Fields are named one by one, so whatever else a model carries stays out of the panel.
	return { id, name, size, recommended, description: text };
};

/** The key that the user has of a provider, as the panel takes it. */
export function useProviderKey(provider: string) {
	// Null for a provider without a key setting. The hooks below still run then, as hooks must,
	// but give an empty key and no setter, and typing does nothing.
	const setting = providerKeySetting(provider);
	const apiKey = useSettingsStore((settings) => (setting ? settings[setting] : ""));
	const setKey = useSettingsStore((settings) => setting && settings[setterName(setting)]);
	return { showApiKey: setting !== null, apiKey, onApiKeyChange: (key: string) => setKey?.(key) };
}

/** Whose key a chosen preset also lacks: it is typed on the other tab. */
export function useOtherKey(of: EngineRole): string | undefined {
	// Gives undefined when no open choice includes this role, when no key is missing, or when the
	// missing one is this role's own.
	const { t } = useTranslation();
	const choice = useOpenChoices(({ open }) => open.find((one) => one[of]));
	// The selector ignores the state it is handed. Its place in the store hook has findOpenRole
	// asked again after each change of the settings.
	const missing = useSettingsStore(() => choice && findOpenRole(choice));
	const other = missing && missing !== of && choice?.[missing]?.provider;
	if (!other) return undefined;
	// A provider that findProvider doesn't know is shown by its id.
	return t("settingsPage.modelSelection.otherKeyMissing", {
		provider: findProvider(other)?.label ?? other,
		tab: t(`settingsPage.modelSelection.tabs.${MODEL_ROLES[missing]}`),
	});
}
