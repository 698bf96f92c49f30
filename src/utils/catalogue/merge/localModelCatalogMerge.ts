import {
	type BuiltInCatalogue,
	type LocalProviderData,
	MODEL_HOST,
	type ModelDefinition,
	type ParakeetModelInfo,
	type WhisperModelInfo,
} from "#models/builtInCatalogue.ts";
import { formatBytes } from "#utils/lib/formatBytes.ts";
import { layRowOver } from "./layRowOver.ts";
import { isValidDownloadUrl, isValidModelFileName, validateCatalogAsset } from "./modelAsset.ts";

type TextField =
	| "providerId"
	| "providerName"
	| "baseUrl"
	| "promptTemplate"
	| "name"
	| "description"
	| "descriptionKey"
	| "fileName"
	| "hfRepo"
	| "downloadUrl"
	| "sha256"
	| "quantization";
/** A row of the hosted catalogue as the store hands it out. */
export interface LocalCatalogRow extends Partial<Record<TextField, string | null>> {
	id: string;
	/** "llm", "whisper" or "parakeet"; others are for later versions. */
	kind: string;
	sizeBytes?: number | null;
	contextLength?: number | null;
	recommended?: boolean;
	supportsThinking?: boolean;
	status?: string;
	priority?: number;
}
/** Neither the id nor the provider: what users have chosen refers to them. */
const OVERRIDABLE_FIELDS = [
	"name",
	"sizeBytes",
	"fileName",
	"hfRepo",
	"downloadUrl",
	"contextLength",
	"quantization",
	"recommended",
	"supportsThinking",
	"sha256",
	"description",
	"descriptionKey",
	"priority",
] as const satisfies (keyof LocalCatalogRow)[];

type LocalSections = Pick<BuiltInCatalogue, "localProviders" | "whisperModels" | "parakeetModels">;
type Placing = "added" | "overridden" | "dropped";
/** Retired models included, so that they go on working where they are installed. */
export type MergedLocalCatalog = LocalSections & Record<Placing, number>;

/**
 * The built-in catalogue with the hosted rows laid over it, one after the other. A row may correct, add or hide a model,
 * never take one away; one that can't be trusted costs only itself.
 */
export function mergeLocalModelCatalog(
	{ localProviders, whisperModels, parakeetModels }: LocalSections,
	rows: readonly LocalCatalogRow[],
): MergedLocalCatalog {
	const merged = structuredClone({ localProviders, whisperModels, parakeetModels });
	const counts = { added: 0, overridden: 0, dropped: 0 };
	for (const row of rows) counts[place(merged, row)]++;
	return { ...merged, ...counts };
}

function place(merged: LocalSections, row: LocalCatalogRow): Placing {
	if (row.kind === "llm") return placeLanguageModel(merged.localProviders, row);
	if (row.kind === "whisper") return placeSpeechModel(merged.whisperModels, row, completeWhisper);
	if (row.kind === "parakeet") return placeSpeechModel(merged.parakeetModels, row, completeParakeet);
	return "dropped";
}

/** The text that windows show follows a size that has changed. */
function applyOverrides<T extends { size: string; sizeBytes?: number; expectedSizeBytes?: number }>(
	model: T,
	row: LocalCatalogRow,
): T {
	const changed = layRowOver(model, row, OVERRIDABLE_FIELDS);
	const { sizeBytes } = row;
	if (!sizeBytes || sizeBytes === (model.expectedSizeBytes ?? model.sizeBytes)) return changed;
	return { ...changed, size: formatBytes(sizeBytes, 1) };
}

/** A row may name its file by the address alone, but it is stored under a name. */
function fileNameOf(address: string, otherwise: string): string {
	const name = URL.canParse(address) ? new URL(address).pathname.split("/").at(-1) : undefined;
	return name && isValidModelFileName(name) ? name : otherwise;
}

// ---- speech models: their engines fetch from an address and know the size by another name

function placeSpeechModel<T extends WhisperModelInfo | ParakeetModelInfo>(
	models: Record<string, T>,
	row: LocalCatalogRow,
	complete: (model: T, row: LocalCatalogRow) => T,
): Placing {
	const { id, hfRepo, fileName, sizeBytes } = row;
	const existing = Object.hasOwn(models, id) ? models[id] : undefined;
	const address = hfRepo && fileName ? `${MODEL_HOST}/${hfRepo}/resolve/main/${fileName}` : "";
	const added = { name: id, description: "", size: "", sizeMb: 0, downloadUrl: address } as T;
	const model = complete(applyOverrides(existing ?? added, row), row);
	if (!validateCatalogAsset({ ...model, id }).valid) return "dropped";
	models[id] = { ...model, ...(sizeBytes && { expectedSizeBytes: sizeBytes }) };
	return existing ? "overridden" : "added";
}
const completeWhisper = (model: WhisperModelInfo, { id }: LocalCatalogRow): WhisperModelInfo => ({
	...model,
	fileName: model.fileName || fileNameOf(model.downloadUrl, `${id}.bin`),
});
/** An archive unpacks to the folder that it is named after. */
const completeParakeet = (model: ParakeetModelInfo, row: LocalCatalogRow): ParakeetModelInfo => ({
	...model,
	language: model.language ?? "multilingual",
	supportedLanguages: model.supportedLanguages ?? [],
	extractDir:
		model.extractDir && !row.downloadUrl
			? model.extractDir
			: fileNameOf(model.downloadUrl, row.id).replace(/\.tar\.bz2$/, ""),
});

// ---- language models

function placeLanguageModel(providers: LocalProviderData[], row: LocalCatalogRow): Placing {
	for (const { models } of providers) {
		const index = models.findIndex(({ id }) => id === row.id);
		const existing = models[index];
		if (!existing) continue;
		const model = applyOverrides(existing, row);
		if (!validateCatalogAsset(model).valid) return "dropped";
		models[index] = model;
		return "overridden";
	}
	const model = addedLanguageModel(row);
	const provider = validateCatalogAsset(model).valid && findProvider(providers, row);
	if (!provider) return "dropped";
	provider.models.push(model);
	return "added";
}
function addedLanguageModel(row: LocalCatalogRow): ModelDefinition {
	const { id, downloadUrl } = row;
	const fileName = downloadUrl ? fileNameOf(downloadUrl, `${id}.gguf`) : "";
	const unknown = { description: "", size: "", sizeBytes: 0, quantization: "", contextLength: 0, hfRepo: "" };
	return applyOverrides({ ...unknown, id, name: id, fileName }, row);
}
/** The first row of a new provider brings the prompt's form; without one nobody could talk to its models. */
function findProvider(providers: LocalProviderData[], row: LocalCatalogRow): LocalProviderData | null {
	const { providerId, providerName, promptTemplate, baseUrl } = row;
	const known = providers.find(({ id }) => id === providerId);
	if (known) return known;
	if (!providerId || !promptTemplate || (baseUrl && !isValidDownloadUrl(baseUrl))) return null;
	const provider = {
		id: providerId,
		name: providerName || providerId,
		baseUrl: baseUrl || MODEL_HOST,
		promptTemplate,
		models: [],
	};
	providers.push(provider);
	return provider;
}
