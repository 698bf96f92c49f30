/*
 * Joins the catalogue's models with what is on disk and being downloaded, and gives the panel its
 * actions for them. useLocalOptions does this for one kind of model; localPanelProps then merges
 * several kinds into one list and sends each action to the kind that owns the model. Which model
 * is used after a download or a deletion is left to the functions of localChoice.
 */
import { useTranslation } from "react-i18next";
import { goOnWithAnother, whenStillWanted } from "#renderer/catalogue/localChoice.ts";
import type {
	ModelProviderPanelProps,
	PanelModelOption,
} from "#renderer/catalogue/pickers/ModelProviderPanel.tsx";
import type { ModelType } from "#renderer/catalogue/requestModel.ts";
import { useInstalledModels } from "#renderer/catalogue/useInstalledModels.ts";
import { useModelDownload } from "#renderer/catalogue/useModelDownload.ts";
import type { EngineRole } from "#utils/catalogue/engineRole.ts";
import { type CatalogueModel, describeModel } from "./providerOptions.ts";

type LocalOptions = ReturnType<typeof useLocalOptions> & {
	/** Their engine isn't here. */
	isUseless?: boolean;
};
/**
 * One function for all draws, so the hook is handed the same reference each time.
 */
const ignore = () => {};

/** The models of one kind for this computer, and how far their downloads are. */
export function useLocalOptions(modelType: ModelType, models: readonly CatalogueModel[]) {
	const { t } = useTranslation();
	const installed = useInstalledModels(modelType, "", ignore);
	// Both events change what is on disk, so the installed models are read again and isDownloaded
	// follows.
	const download = useModelDownload({
		modelType,
		onDownloadComplete: installed.read,
		onModelsCleared: installed.read,
	});
	// The ids that are really here; a catalogue model outside this set is shown as not downloaded.
	const onDisk = new Set(installed.models.flatMap(({ id, isDownloaded }) => (isDownloaded ? [id] : [])));
	const options = models.map(
		(model): PanelModelOption => ({
			...describeModel(model, t),
			isDownloaded: onDisk.has(model.id),
			isDownloading: download.isDownloadingModel(model.id),
			error: download.errorOf(model.id),
		}),
	);
	return { options, download, readInstalled: installed.read };
}

/** What the panel lists and does with the models of this computer. */
export function localPanelProps(
	of: EngineRole,
	kinds: readonly [LocalOptions, ...LocalOptions[]],
	choose: (id: string) => void,
) {
	// An id that no kind lists falls to the first kind. The tuple type of kinds ensures that there
	// is one.
	const find = (id: string) =>
		kinds.find(({ options }) => options.some((model) => model.id === id)) ?? kinds[0];
	const remove = async (id: string) => {
		const own = find(id);
		const isDeleted = await own.download.deleteModel(id, own.readInstalled);
		// The model's own kind goes last. The tests expect the later of the remaining models to
		// follow, so its own engine is preferred to another.
		const usable = [...kinds.filter((kind) => kind !== own && !kind.isUseless), own];
		const models = usable.flatMap(({ options }) => options);
		// A deletion that didn't succeed leaves the choice as it is.
		if (isDeleted) goOnWithAnother(of, id, models, choose);
	};
	// Name and progress are taken from the same kind. If two were downloading at once, the first
	// would be shown.
	const busy = kinds.find(({ download }) => download.isDownloading)?.download;
	return {
		isLocalMode: true,
		modelOptions: kinds.flatMap(({ options }) => options),
		downloadingModel: busy?.downloadingModel,
		downloadProgress: busy?.downloadProgress,
		isCancelling: kinds.some(({ download }) => download.isCancelling),
		// whenStillWanted is wrapped in a function so that the request is only noted when the
		// download begins. Called directly, a refused download would displace an earlier request.
		onDownload: (id) => void find(id).download.downloadModel(id, () => whenStillWanted(of, id, choose)),
		onDelete: (id) => void remove(id),
		onCancelDownload: (id) => void find(id).download.cancelDownload(id),
	} satisfies Partial<ModelProviderPanelProps>;
}
