import { useTranslation } from "react-i18next";
import { classes } from "#renderer/ui/classes.ts";
import { LocalModelCards, type LocalModelCardsProps, type LocalPickerModel } from "./LocalModelCards.tsx";
import { ProviderTabs } from "./ProviderTabs.tsx";

export type { LocalPickerModel };
export interface LocalPickerProvider {
	id: string;
	name: string;
	models: readonly LocalPickerModel[];
}
export interface LocalModelPickerProps
	extends Omit<LocalModelCardsProps, "models" | "providerId" | "onMissing" | "heading"> {
	providers: readonly LocalPickerProvider[];
	/** The provider whose models are listed. */
	selectedProvider: string;
	/** Gets "" when the chosen model is no longer on disk. */
	onModelSelect: (modelId: string) => void;
	onProviderSelect: (providerId: string) => void;
	className?: string;
}
const none: LocalPickerModel[] = [];

/** The makers of models that run on this computer, and the models of one of them. */
export function LocalModelPicker(props: LocalModelPickerProps) {
	const { providers, selectedProvider, onProviderSelect, className, ...cards } = props;
	const { t } = useTranslation();
	const isBlue = props.colorScheme === "blue";
	return (
		<div className={classes("grid min-w-0 gap-3", className)}>
			{providers.length > 1 && (
				<ProviderTabs
					providers={providers}
					selectedId={selectedProvider}
					onSelect={onProviderSelect}
					scrollable
				/>
			)}
			<LocalModelCards
				{...cards}
				models={providers.find(({ id }) => id === selectedProvider)?.models ?? none}
				providerId={selectedProvider}
				onMissing={() => props.onModelSelect("")}
				heading={
					<h2 className={classes("font-semibold", isBlue && "text-sm")}>{t("common.availableModels")}</h2>
				}
			/>
		</div>
	);
}
