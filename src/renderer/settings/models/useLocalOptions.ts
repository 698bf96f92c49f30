import { useTranslation } from "react-i18next";
import type {
	ModelProviderPanelProps,
	PanelModelOption,
} from "#renderer/catalogue/pickers/ModelProviderPanel.tsx";
import { chooseUntilPreset, findWantedPreset } from "#renderer/catalogue/presetInstall.ts";
import type { ModelType } from "#renderer/catalogue/requestModel.ts";
import { useInstalledModels } from "#renderer/catalogue/useInstalledModels.ts";
import { useModelDownload } from "#renderer/catalogue/useModelDownload.ts";
import { selectTextReader } from "#renderer/settings/selectors.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import { whoHears } from "#utils/speech/whoHears.ts";
import { type CatalogueModel, describeModel } from "./providerOptions.ts";

type LocalOptions = ReturnType<typeof useLocalOptions> & {
	/** Their engine isn't here. */
	isUseless?: boolean;
};
const ignore = () => {};

/** The models of one kind for this computer, and how far their downloads are. */
export function useLocalOptions(modelType: ModelType, models: readonly CatalogueModel[]) {
	const { t } = useTranslation();
	const installed = useInstalledModels(modelType, "", ignore);
	const download = useModelDownload({
		modelType,
		onDownloadComplete: installed.read,
		onModelsCleared: installed.read,
	});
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

type Role = "speech" | "text";
const inForce = (of: Role) => {
	const settings = getSettings();
	return of === "speech" ? whoHears(settings) : selectTextReader(settings);
};

/** Of each engine, the model that was asked for last, and what was in force then. */
const wanted: Partial<Record<Role, { model: string; before: string }>> = {};
const isStillWanted = (of: Role) => wanted[of]?.before === JSON.stringify(inForce(of));
/** For a model that is on its way: it is chosen when it arrives, unless something else was chosen or asked for since. */
function whenStillWanted(of: Role, model: string, choose: (id: string) => void) {
	wanted[of] = { model, before: JSON.stringify(inForce(of)) };
	const preset = findWantedPreset();
	return () => {
		if (wanted[of]?.model !== model || !isStillWanted(of)) return;
		if (findWantedPreset() === preset) choose(model);
		else chooseUntilPreset(() => choose(model)); // it was asked for later
	};
}
/** What is chosen until then takes nothing from it. */
function chooseMeanwhile(of: Role, choose: () => void) {
	const asked = isStillWanted(of) ? wanted[of] : undefined;
	chooseUntilPreset(choose);
	if (asked) asked.before = JSON.stringify(inForce(of));
}

/** What the panel lists and does with the models of this computer. */
export function localPanelProps(
	of: Role,
	kinds: readonly [LocalOptions, ...LocalOptions[]],
	choose: (id: string) => void,
) {
	const find = (id: string) =>
		kinds.find(({ options }) => options.some((model) => model.id === id)) ?? kinds[0];
	/** Whoever deletes the model in force goes on with another one that is here. */
	const remove = async (id: string) => {
		const own = find(id);
		const isDeleted = await own.download.deleteModel(id, own.readInstalled);
		const another = [...kinds.filter((kind) => kind !== own && !kind.isUseless), own]
			.flatMap(({ options }) => options)
			.findLast((one) => one.isDownloaded && one.id !== id);
		if (isDeleted && another && inForce(of).model === id) chooseMeanwhile(of, () => choose(another.id));
	};
	const busy = kinds.find(({ download }) => download.isDownloading)?.download;
	return {
		isLocalMode: true,
		modelOptions: kinds.flatMap(({ options }) => options),
		downloadingModel: busy?.downloadingModel,
		downloadProgress: busy?.downloadProgress,
		isCancelling: kinds.some(({ download }) => download.isCancelling),
		onDownload: (id) => void find(id).download.downloadModel(id, () => whenStillWanted(of, id, choose)),
		onDelete: (id) => void remove(id),
		onCancelDownload: (id) => void find(id).download.cancelDownload(id),
	} satisfies Partial<ModelProviderPanelProps>;
}
