/*
 * Lets the user pick a language model to run on this computer. The tab is state of this form,
 * while the model belongs to the draft and changes through `onChange`.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useLocalCatalogStore } from "#renderer/catalogue/catalogueStores.ts";
import { modelRegistry } from "#renderer/catalogue/modelRegistry.ts";
import { LocalModelPicker } from "#renderer/catalogue/pickers/LocalModelPicker.tsx";
import { WizardFrame } from "#renderer/ui/Frames.tsx";
import { isInForce } from "./drafts.ts";
import type { EngineFormProps } from "./EngineConfigureStep.tsx";

export function LocalLanguageForm({ draft, onChange, role, ...footer }: EngineFormProps) {
	const { t } = useTranslation();
	// The value itself isn't used: subscribing to it is what renders the form again, since the
	// registry is read by a plain call.
	useLocalCatalogStore((catalogue) => catalogue.revision); // the registry has new lists then
	const providers = modelRegistry.getAllProviders();
	const model = draft.localModels.llm;
	// Opens on the provider that has the draft's model, else on the first one. This runs once, so
	// later lists don't move the user off their tab.
	const [tab, setTab] = useState(() => {
		const holder = providers.find(({ models }) => models.some(({ id }) => id === model));
		return (holder ?? providers[0])?.id ?? "";
	});
	return (
		<WizardFrame
			title={t("modelWizard.localLlm.title")}
			description={t("modelWizard.localLlm.description")}
			{...footer}
		>
			<LocalModelPicker
				modelType="llm"
				providers={providers}
				selectedProvider={tab}
				onProviderSelect={setTab}
				selectedModel={model}
				isInForce={isInForce(role, draft)}
				onModelSelect={(llm) =>
					onChange((latest) => ({ ...latest, localModels: { ...latest.localModels, llm } }))
				}
			/>
		</WizardFrame>
	);
}
