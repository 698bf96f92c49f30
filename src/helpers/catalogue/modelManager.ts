import { statSync } from "node:fs";
import { mkdir, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import { getCacheRoot } from "#helpers/speech/modelFiles.ts";
import type { LocalProviderData, ModelDefinition } from "#models/builtInCatalogue.ts";
import type { LlamaServerStatus } from "#types/engines.ts";
import type { ModelWithStatus } from "#utils/catalogue/catalogueRecords.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { DownloadRegistry, ReportProgress } from "./downloadRegistry.ts";
import { DownloadError } from "./downloads/downloadError.ts";
import { fetchAsset } from "./downloads/fetchAsset.ts";
import { cleanupStaleDownloads, DiskSpaceError } from "./downloads/housekeeping.ts";
import type { LocalModelCatalog } from "./localModelCatalog.ts";

/** A smaller file is no model. */
const SMALLEST_MODEL_BYTES = 1_000_000;
const SPACE_FACTOR = 1.2;
const jobIdOf = (modelId: string): string => `llm:${modelId}`;

export class ModelError extends Error {
	override readonly name = "ModelError";
	constructor(
		message: string,
		readonly code: string,
		readonly details: Record<string, unknown> = {},
	) {
		super(message);
	}
}

interface ModelNeeds {
	localModelCatalog: Pick<LocalModelCatalog, "getLocalProviders" | "findLocalModelById">;
	downloadRegistry: DownloadRegistry;
	modelsDir?: string;
}

/** The files of language models. The folder is the only record of what is installed. They can't be run yet. */
export class ModelManager {
	readonly serverManager = { process: null, modelPath: null };
	readonly modelsDir: string;
	private hasSwept = false;

	constructor(private readonly needs: ModelNeeds) {
		this.modelsDir = needs.modelsDir ?? join(getCacheRoot(), "models");
	}

	async getModelsWithStatus(): Promise<ModelWithStatus[]> {
		if (!this.hasSwept) void cleanupStaleDownloads(this.modelsDir);
		this.hasSwept = true;
		return this.needs.localModelCatalog.getLocalProviders().flatMap((provider) =>
			provider.models.map((model) => {
				const path = this._findFile(model);
				const { id: providerId, name: providerName } = provider;
				return { ...model, providerId, providerName, isDownloaded: path !== null, path };
			}),
		);
	}
	async isModelDownloaded(modelId: string): Promise<boolean> {
		const models = await this.getModelsWithStatus();
		return models.some(({ id, isDownloaded }) => id === modelId && isDownloaded);
	}

	/** Answers the path of the finished file. What an earlier download has left is used again. */
	async downloadModel(modelId: string, onProgress?: ReportProgress): Promise<string> {
		const id = jobIdOf(modelId);
		const { downloadRegistry } = this.needs;
		if (downloadRegistry.isRunning(id)) {
			throw new ModelError("Model is already being downloaded", "DOWNLOAD_IN_PROGRESS", { modelId });
		}
		const job = { id, kind: "language", modelId } as const;
		return downloadRegistry.runDownload(job, (...task) => this._fetch(modelId, ...task), onProgress);
	}
	cancelDownload(modelId: string): boolean {
		return this.needs.downloadRegistry.cancel(jobIdOf(modelId));
	}

	/** What a stopped download has left stays. */
	async deleteModel(modelId: string): Promise<void> {
		const path = join(this.modelsDir, this._findModel(modelId).model.fileName);
		try {
			await rm(path, { force: true });
		} catch {
			await this.stopServer(); // some systems keep a file that is in use
			await rm(path, { force: true });
		}
	}
	async deleteAllModels(): Promise<void> {
		await this.needs.downloadRegistry.cancelAll(jobIdOf("")); // they would write on into deleted files
		try {
			await rm(this.modelsDir, { recursive: true, force: true });
		} catch (error) {
			const reason = errorMessage(error);
			const message = `Failed to delete models directory: ${reason}`;
			throw new ModelError(message, "DELETE_ALL_ERROR", { error: reason });
		} finally {
			await mkdir(this.modelsDir, { recursive: true });
		}
	}

	getServerStatus(): LlamaServerStatus {
		return {
			available: false,
			running: false,
			port: null,
			modelPath: null,
			modelName: null,
			contextSize: null,
			backend: null,
			gpuAccelerated: false,
		};
	}
	async prewarmServer(model: string): Promise<never> {
		throw new Error(`The language model ${model} can't be run: llama-server is missing`);
	}
	async stopServer(): Promise<void> {}

	private async _fetch(modelId: string, onProgress: ReportProgress, signal: AbortSignal): Promise<string> {
		const { model, provider } = this._findModel(modelId);
		const installed = this._findFile(model);
		if (installed) return installed;
		const { sizeBytes, sha256 } = model;
		const path = join(this.modelsDir, model.fileName);
		const url = getDownloadUrl(provider, model);
		try {
			await fetchAsset({ url, path, sizeBytes, sha256, spaceFactor: SPACE_FACTOR }, onProgress, signal);
			if (this._findFile(model)) return path;
			const { size } = await stat(path);
			await rm(path, { force: true });
			const details = { size, minSize: SMALLEST_MODEL_BYTES };
			throw new ModelError(
				"Downloaded file appears to be corrupted or incomplete",
				"DOWNLOAD_CORRUPTED",
				details,
			);
		} catch (error) {
			throw signal.aborted
				? new ModelError("Download cancelled by user", "DOWNLOAD_CANCELLED", { modelId })
				: asModelError(error, model);
		}
	}

	private _findModel(modelId: string): { model: ModelDefinition; provider: LocalProviderData } {
		const found = this.needs.localModelCatalog.findLocalModelById(modelId);
		if (!found) throw new ModelError(`Model ${modelId} not found`, "MODEL_NOT_FOUND", { modelId });
		return found;
	}
	private _findFile({ fileName }: ModelDefinition): string | null {
		const path = join(this.modelsDir, fileName);
		const size = statSync(path, { throwIfNoEntry: false })?.size ?? 0;
		return size > SMALLEST_MODEL_BYTES ? path : null;
	}
}

export const getDownloadUrl = (
	{ baseUrl }: Pick<LocalProviderData, "baseUrl">,
	{ downloadUrl, hfRepo, fileName }: Pick<ModelDefinition, "downloadUrl" | "hfRepo" | "fileName">,
): string => downloadUrl || `${baseUrl}/${hfRepo}/resolve/main/${fileName}`;

function asModelError(error: unknown, { sizeBytes: required }: ModelDefinition): ModelError {
	if (error instanceof ModelError) return error;
	if (error instanceof DiskSpaceError) {
		const details = { required, available: error.availableBytes };
		return new ModelError(error.message, "INSUFFICIENT_DISK_SPACE", details);
	}
	if (error instanceof DownloadError && error.isHttpError) {
		const { statusCode } = error;
		return new ModelError(`Download failed with status ${statusCode}`, "DOWNLOAD_FAILED", { statusCode });
	}
	const reason = errorMessage(error);
	return new ModelError(`Network error: ${reason}`, "NETWORK_ERROR", { error: reason });
}
