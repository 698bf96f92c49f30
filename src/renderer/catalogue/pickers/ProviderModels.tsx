/*
 * Turns a provider's catalogue models into cards and leaves the list itself, with search and
 * selection, to `ModelCardList`. Each card carries the same provider logo, and a description that
 * is translated where the model has a key for it, with the catalogue's own text as the fallback.
 */
import { useId } from "react";
import { useTranslation } from "react-i18next";
import type { CatalogModelOption } from "#utils/catalogue/catalogOptions.ts";
import type { ModelRole } from "#utils/catalogue/grading/qualityTier.ts";
import { ModelCardList } from "./ModelCardList.tsx";
import { getProviderIcon, isMonochromeProvider } from "./providerIcons.ts";

interface ProviderModelsProps {
	role: ModelRole;
	provider: string;
	models: readonly CatalogModelOption[];
	selectedModel: string;
	/** False as long as it is only going to be. */
	isInForce?: boolean;
	onModelSelect: (modelId: string) => void;
	/** The place around it says what they are. */
	hasLabel?: boolean;
}
/** The models that a provider runs for its customers. */
export function ProviderModels(props: ProviderModelsProps) {
	// `hasLabel` counts as true unless it is given, while `isInForce` is passed on as it came, so
	// the list can tell undefined from false.
	const { role, provider, models, selectedModel, onModelSelect, hasLabel = true } = props;
	const { t } = useTranslation();
	// Joins the group to its heading for screen readers, and stays unique when several such lists
	// are on one page.
	const id = useId();
	return (
		<div className="grid gap-1.5" role="group" aria-labelledby={hasLabel ? id : undefined}>
			{hasLabel && (
				<b id={id} className="font-semibold">
					{t("common.model")}
				</b>
			)}
			<ModelCardList
				role={role}
				models={models.map(({ id: value, name, description, descriptionKey }) => ({
					value,
					label: name,
					description: descriptionKey
						? t(descriptionKey as "common.unknown", { defaultValue: description })
						: description,
					icon: getProviderIcon(provider),
					invertInDark: isMonochromeProvider(provider),
				}))}
				selectedModel={selectedModel}
				isInForce={props.isInForce}
				onModelSelect={onModelSelect}
				searchable
			/>
		</div>
	);
}
