/*
 * Offers the providers of an engine role as pressable chips, with one for the user's own server,
 * and writes the press into the draft that the parent holds. The role decides which registry list
 * is read, for the chips as well as for the models that the form asks for through modelsOf.
 */
import { useTranslation } from "react-i18next";
import { findProvider } from "#config/providers.ts";
import { useCloudCatalogStore } from "#renderer/catalogue/catalogueStores.ts";
import { modelRegistry } from "#renderer/catalogue/modelRegistry.ts";
import { ProviderIcon } from "#renderer/catalogue/pickers/ProviderIcon.tsx";
import { Chip } from "#renderer/ui/Chip.tsx";
import {
	type CatalogModelOption,
	catalogProviderName,
	listCatalogModels,
	listCatalogProviders,
} from "#utils/catalogue/catalogOptions.ts";
import { type EngineRole, MODEL_ROLES } from "#utils/catalogue/engineRole.ts";
import { firstSpeechModel } from "#utils/catalogue/repairSpeechChoice.ts";
import type { EngineFormProps } from "./EngineConfigureStep.tsx";

const providersOf = (role: EngineRole) =>
	role === "speech" ? modelRegistry.getTranscriptionProviders() : modelRegistry.getCloudProviders();

export const modelsOf = (role: EngineRole, provider: string): CatalogModelOption[] =>
	listCatalogModels(providersOf(role), provider);

export const providerDisplayName = (id: string): string => {
	// An id that is in both lists gets its cloud entry, as find takes the first match. An id in
	// neither falls back to the label in the provider configuration.
	const known = [...modelRegistry.getCloudProviders(), ...modelRegistry.getTranscriptionProviders()];
	return catalogProviderName(
		known.find((provider) => provider.id === id) ?? { id, name: findProvider(id)?.label },
	);
};

/** A provider or a server of the user's own. Each keeps the model that was chosen there. */
export function ProviderChips({
	role,
	draft,
	onChange,
}: Pick<EngineFormProps, "role" | "draft" | "onChange">) {
	const { t } = useTranslation();
	// The value is dropped on purpose: subscribing is what renders the chips again, since the
	// registry is read outside React.
	useCloudCatalogStore((catalogue) => catalogue.revision); // the registry has new lists then
	const ids = listCatalogProviders(providersOf(role)).map(({ id }) => id);
	const { provider: chosen } = draft;
	const choose = (provider: string) => {
		// A language model that nobody has chosen could cost more than it is worth.
		const first =
			role === "speech" ? firstSpeechModel(modelRegistry.getTranscriptionProviders(), provider) : "";
		// The older models are spread last and win: with { groq: "a" } in the draft, pressing groq
		// again keeps "a", and the first speech model counts just for a provider without an entry.
		onChange((latest) => ({ ...latest, provider, models: { [provider]: first ?? "", ...latest.models } }));
	};
	// The set drops doubles, such as a chosen "custom", and the chosen id keeps its chip even when
	// the registry no longer lists it.
	return (
		<div
			className="flex flex-wrap gap-2"
			role="group"
			aria-label={t(`modelWizard.provider.${MODEL_ROLES[role]}Title`)}
		>
			{[...new Set([...ids, "custom", ...(chosen ? [chosen] : [])])].map((id) => (
				<Chip key={id} isPressed={id === chosen} onClick={() => choose(id)}>
					<ProviderIcon provider={id} className="size-4" />
					{id === "custom" ? t("modelWizard.providers.custom") : providerDisplayName(id)}
				</Chip>
			))}
		</div>
	);
}
