import { isGiven } from "./layRowOver.ts";

const MODEL_ID_PATTERN = /^[a-z0-9][a-z0-9._-]{0,63}$/;
const FILE_NAME_PATTERN = /^[A-Za-z0-9][A-Za-z0-9._-]{0,127}$/;
const HF_REPO_PATTERN = /^[A-Za-z0-9][A-Za-z0-9._-]{0,63}\/[A-Za-z0-9][A-Za-z0-9._-]{0,95}$/;

/** Two full stops anywhere: they would lead out of the models' folder. */
const matches = (value: unknown, pattern: RegExp): boolean =>
	typeof value === "string" && pattern.test(value) && !value.includes("..");

export const isValidModelId = (value: unknown): boolean => matches(value, MODEL_ID_PATTERN);
/** Upper and lower case differ: repositories know the exact name only. */
export const isValidModelFileName = (value: unknown): boolean => matches(value, FILE_NAME_PATTERN);
export const isValidHfRepo = (value: unknown): boolean => matches(value, HF_REPO_PATTERN);
export const isValidDownloadUrl = (value: unknown): boolean =>
	typeof value === "string" &&
	!/\s/.test(value) &&
	URL.canParse(value) &&
	new URL(value).protocol === "https:";

interface CatalogAsset {
	id: string;
	fileName?: string | undefined;
	hfRepo?: string | undefined;
	downloadUrl?: string | undefined;
}
type AssetFault = "bad-id" | "bad-file-name" | "bad-hf-repo" | "bad-download-url" | "no-download-source";

/**
 * These texts become a path in the models' folder and an address to download from, so whatever isn't clearly right is
 * refused: also in a field that the download wouldn't use.
 */
export function validateCatalogAsset(asset: CatalogAsset): { valid: boolean; reason?: AssetFault } {
	const reason = findFault(asset);
	return reason ? { valid: false, reason } : { valid: true };
}
function findFault({ id, fileName, hfRepo, downloadUrl }: CatalogAsset): AssetFault | null {
	if (!isValidModelId(id)) return "bad-id";
	if (isGiven(fileName) && !isValidModelFileName(fileName)) return "bad-file-name";
	if (isGiven(hfRepo) && !isValidHfRepo(hfRepo)) return "bad-hf-repo";
	if (isGiven(downloadUrl) && !isValidDownloadUrl(downloadUrl)) return "bad-download-url";
	return isGiven(downloadUrl) || (isGiven(hfRepo) && isGiven(fileName)) ? null : "no-download-source";
}
