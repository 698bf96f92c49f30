import { type ReactNode, useEffect, useMemo, useRef } from "react";
import { useTranslation } from "react-i18next";
import { i18n } from "#renderer/app/i18n.ts";
import { assignSpeech } from "#renderer/catalogue/assignSpeech.ts";
import { assignTextAgent } from "#renderer/catalogue/assignTextAgent.ts";
import { goOnWithAnother } from "#renderer/catalogue/localChoice.ts";
import type { ModelType } from "#renderer/catalogue/requestModel.ts";
import { useHardwareProfile } from "#renderer/catalogue/useHardwareProfile.ts";
import { type InstalledModel, useInstalledModels } from "#renderer/catalogue/useInstalledModels.ts";
import { useModelDownload } from "#renderer/catalogue/useModelDownload.ts";
import { compareByFit, fitModel } from "#utils/catalogue/grading/modelFit.ts";
import { fitWarning, formatTokens } from "#utils/catalogue/modelFacts.ts";
import { readBy } from "#utils/reasoning/whoReads.ts";
import { onThisComputer } from "#utils/speech/whoHears.ts";
import { DownloadProgressBanner } from "./DownloadProgressBanner.tsx";
import { ModelCardList } from "./ModelCardList.tsx";
import type { ColorScheme } from "./modelCard.ts";
import { getProviderIcon, isMonochromeProvider } from "./providerIcons.ts";

/** An entry of the catalogue serves as it is. */
export interface LocalPickerModel {
	id: string;
	name: string;
	/** "1.5GB" */
	size: string;
	sizeBytes?: number;
	contextLength?: number;
	quantization?: string;
	description?: string;
	descriptionKey?: string;
	recommended?: boolean;
	specUrl?: string;
}
export interface LocalModelCardsProps {
	models: readonly LocalPickerModel[];
	/** Whose logo the models have. */
	providerId: string;
	modelType: ModelType;
	/** "" for none. */
	selectedModel: string;
	/** False as long as it is only going to be. */
	isInForce?: boolean;
	/** Also when a download has arrived, even if the screen has gone by then, unless another one was chosen since. */
	onModelSelect: (modelId: string) => void;
	/** The chosen model isn't on disk. */
	onMissing: (models: readonly InstalledModel[]) => void;
	colorScheme?: ColorScheme;
	/** Above the cards. */
	heading?: ReactNode;
	/** After each download that has ended, also by a cancel. */
	onDownloadComplete?: () => void;
}
/** Models that run on this computer, the best fitting ones first, with their downloads. */
export function LocalModelCards(props: LocalModelCardsProps) {
	const { models, providerId, modelType, selectedModel, onModelSelect, onMissing } = props;
	const { t } = useTranslation();
	const profile = useHardwareProfile();
	const installed = useInstalledModels(modelType, selectedModel, onMissing);
	const download = useModelDownload({
		modelType,
		onDownloadComplete: () => {
			props.onDownloadComplete?.();
			return installed.read();
		},
		onModelsCleared: installed.read,
	});

	const graded = useMemo(() => {
		const known = new Set(models.map(({ id }) => id));
		// Speech models that are offered no longer, or that no window has heard of yet.
		const unheard = installed.models.filter(({ id, isDownloaded }) => isDownloaded && !known.has(id));
		const others = (modelType === "llm" ? [] : unheard).map(
			({ id }): LocalPickerModel => ({ id, name: id, size: t("common.unknown") }),
		);
		return [...models, ...others]
			.map((model) => ({ model, fit: fitModel(model, profile) }))
			.toSorted((one, other) => compareByFit(one.fit.verdict, other.fit.verdict));
	}, [models, profile, modelType, installed.models, t]);
	const onDisk = new Set(installed.models.flatMap(({ id, isDownloaded }) => (isDownloaded ? [id] : [])));
	const cards = graded.map(({ model, fit }) => {
		const warning = fitWarning(fit);
		return {
			value: model.id,
			label: model.name,
			sizeLabel: model.size,
			detail: detailOf(model),
			specUrl: model.specUrl,
			icon: getProviderIcon(providerId),
			invertInDark: isMonochromeProvider(providerId),
			recommended: model.recommended,
			fit: fit.verdict,
			fitLabel: warning ? t(warning.key, { required: warning.required }) : undefined,
			isDownloaded: onDisk.has(model.id),
			isDownloading: download.isDownloadingModel(model.id),
			error: download.errorOf(model.id),
		};
	});
	const selected = useRef(selectedModel);
	useEffect(() => {
		selected.current = selectedModel;
	}, [selectedModel]);
	const fetchModel = (modelId: string) =>
		void download.downloadModel(modelId, () => {
			const before = selected.current;
			return () => selected.current === before && onModelSelect(modelId);
		});
	/** It is gone at once, whatever becomes of the choice that is being made here. */
	const remove = async (deleted: string) => {
		if (!(await download.deleteModel(deleted, installed.read))) return;
		if (modelType === "llm") {
			const choose = (model: string) => assignTextAgent(readBy("local", model));
			return goOnWithAnother("text", deleted, installed.models, choose);
		}
		const engine = modelType === "parakeet" ? "nvidia" : "whisper";
		const choose = (model: string) => assignSpeech(onThisComputer(engine, model));
		goOnWithAnother("speech", deleted, installed.models, choose);
	};
	const running = download.downloadingModel;
	return (
		<>
			{running && (
				<DownloadProgressBanner
					modelName={models.find(({ id }) => id === running)?.name ?? running}
					progress={download.downloadProgress}
					isInstalling={download.isInstalling}
				/>
			)}
			{props.heading}
			<ModelCardList
				role={modelType === "llm" ? "llm" : "stt"}
				models={cards}
				selectedModel={selectedModel}
				isInForce={props.isInForce}
				onModelSelect={onModelSelect}
				colorScheme={props.colorScheme}
				onDownload={fetchModel}
				onDelete={(modelId) => void remove(modelId)}
				onCancelDownload={(modelId) => void download.cancelDownload(modelId)}
				isCancelling={download.isCancelling}
			/>
		</>
	);
}

/** What speaks for and against a model; else how it was made. */
function detailOf({ descriptionKey, quantization, contextLength, description }: LocalPickerModel) {
	const tradeoff = descriptionKey?.replace(".descriptions.", ".tradeoffs.");
	if (tradeoff && tradeoff !== descriptionKey && i18n.exists(tradeoff))
		return i18n.t(tradeoff as "common.unknown");
	const context =
		contextLength && i18n.t("models.facts.contextTokens", { tokens: formatTokens(contextLength) });
	return [quantization, context].filter(Boolean).join(" · ") || description;
}
