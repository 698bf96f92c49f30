/*
 * Lays out models as a grid of cards, with a search field where one is wanted and a question
 * before anything is deleted. The models pass through the filter and then to ModelCard, which
 * reports choices and downloads straight to the caller's handlers. Deleting alone takes a detour:
 * the card calls askToDelete, the dialog opens, and only its confirmation reaches onDelete. The
 * search text and the dialog are the only state here.
 */
import "./pickers.css";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { classes } from "#renderer/ui/classes.ts";
import { ConfirmDialog } from "#renderer/ui/Dialog.tsx";
import { SearchField } from "#renderer/ui/Field.tsx";
import { useDialogs } from "#renderer/ui/useDialogs.ts";
import { filterModelOptions, shouldOfferSearch } from "#utils/catalogue/grading/modelSearch.ts";
import type { ModelRole } from "#utils/catalogue/grading/qualityTier.ts";
import { type ModelActions, ModelCard } from "./ModelCard.tsx";
import type { ColorScheme, ModelCardOption } from "./modelCard.ts";

export interface ModelCardListProps extends ModelActions {
	models: readonly ModelCardOption[];
	selectedModel: string;
	/** The selected one works already. */
	isInForce?: boolean;
	onModelSelect: (modelId: string) => void;
	colorScheme?: ColorScheme;
	className?: string;
	/** Which models they are compared with. */
	role?: ModelRole;
	/**
	 * Needed for a search field at all; the threshold alone doesn't bring one.
	 */
	searchable?: boolean;
	/** More models than this get a search field. */
	searchThreshold?: number;
}
/** Models of a provider, or of this computer: then they are downloaded and deleted here, and only what is on disk can be chosen. */
export function ModelCardList(props: ModelCardListProps) {
	const { models, selectedModel, onModelSelect, colorScheme = "purple", className, role = "llm" } = props;
	// onDelete is kept apart from the other actions because the cards must get the asking version
	// of it, not the handler itself.
	const { searchable, searchThreshold, onDelete, ...actions } = props;
	const { t } = useTranslation();
	const [query, setQuery] = useState("");
	const { confirmDialog, showConfirmDialog, hideConfirmDialog } = useDialogs();
	// An empty list is told apart from a search without results, which is reported below the
	// field. With onDownload the sentence is the one about the provider.
	if (models.length === 0) {
		const text = actions.onDownload ? "modelSelection.noModelsForProvider" : "modelCardList.noModels";
		return <p className="text-sm text-muted">{t(`settingsPage.${text}`)}</p>;
	}

	// Judged by all models and not by those shown, so the field doesn't vanish while typing
	// narrows the list.
	const hasSearch = searchable && shouldOfferSearch(models, searchThreshold);
	// Without the field the query is ignored, so a text typed earlier can't hide models that
	// nobody could bring back.
	const shown = hasSearch ? filterModelOptions(models, query) : models;
	const askToDelete = (modelId: string) =>
		showConfirmDialog({
			title: t("transcription.deleteModel.title"),
			description: t("transcription.deleteModel.description"),
			variant: "destructive",
			// The id is held by this closure, so the dialog needn't know which model it is about.
			onConfirm: () => onDelete?.(modelId),
		});
	return (
		<div className={classes("grid min-w-0 gap-2", className)} data-scheme={colorScheme}>
			{hasSearch && (
				<SearchField
					role="searchbox"
					value={query}
					onChange={setQuery}
					placeholder={t("settingsPage.modelCardList.searchPlaceholder")}
				/>
			)}
			{shown.length === 0 && (
				<p role="status" className="text-sm text-muted">
					{t("settingsPage.modelCardList.noSearchResults", { query: query.trim() })}
				</p>
			)}
			<div className="grid grid-cols-[repeat(auto-fill,minmax(min(15rem,100%),1fr))] gap-2">
				{shown.map((model) => (
					<ModelCard
						key={model.value}
						model={model}
						role={role}
						isSelected={model.value === selectedModel}
						isInForce={props.isInForce}
						onSelect={onModelSelect}
						onDownload={actions.onDownload}
						onCancelDownload={actions.onCancelDownload}
						isCancelling={actions.isCancelling}
						onDelete={onDelete && askToDelete}
					/>
				))}
			</div>
			<ConfirmDialog {...confirmDialog} onClose={hideConfirmDialog} />
		</div>
	);
}
