import { statSync } from "node:fs";
import { mkdir, readdir, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { LlamaAccess, LlamaServerManager } from "#helpers/reasoning/llamaServer.ts";
import type { InferenceOptions } from "#helpers/reasoning/llamaWire.ts";
import { getCacheRoot } from "#helpers/speech/modelFiles.ts";
import type { LocalProviderData, ModelDefinition } from "#models/builtInCatalogue.ts";
import type { LlamaServerStatus } from "#types/engines.ts";
import type { ModelWithStatus } from "#utils/catalogue/catalogueRecords.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import { type ModelAnswer, messagesOf } from "#utils/reasoning/providerWire.ts";
import type { DownloadRegistry, ReportProgress } from "./downloadRegistry.ts";
import { fetchAsset } from "./downloads/fetchAsset.ts";
import { cleanupStaleDownloads } from "./downloads/housekeeping.ts";
import type { LocalModelCatalog } from "./localModelCatalog.ts";
import type { ModelContext } from "./modelContext.ts";
import { asModelError, ModelError } from "./modelError.ts";

/** A smaller file is no model. */
const SMALLEST_MODEL_BYTES = 1_000_000;
const SPACE_FACTOR = 1.2;
const jobIdOf = (modelId: string): string => `llm:${modelId}`;

interface ModelNeeds {
	localModelCatalog: Pick<LocalModelCatalog, "getLocalProviders" | "findLocalModelById">;
	downloadRegistry: DownloadRegistry;
	modelContext: Pick<ModelContext, "getEffectiveLocalContextLength">;
	serverManager: LlamaServerManager;
	modelsDir?: string;
	log?: Log;
}
export interface RunOptions extends Pick<InferenceOptions, "temperature" | "disableThinking"> {
	systemPrompt?: string;
	maxTokens?: number;
	threads?: number;
	signal?: AbortSignal;
}

/** The files of language models, and what they are put to. The folder is the only record of what is installed. */
export class ModelManager {
	readonly serverManager: LlamaServerManager;
	readonly modelsDir: string;
	/** What the server was last started for. It stays when the server ends by itself. */
	private currentServerModelId: string | null = null;
	private readonly log: Log;
	private hasSwept = false;

	constructor(private readonly needs: ModelNeeds) {
		this.serverManager = needs.serverManager;
		this.log = needs.log ?? debugLogger;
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
		const job = { id: jobIdOf(modelId), kind: "language", modelId } as const;
		return this.needs.downloadRegistry.runDownload(
			job,
			(...task) => this._fetch(modelId, ...task),
			onProgress,
		);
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
		if (this.currentServerModelId === modelId) this._freeRoom();
	}
	async deleteAllModels(): Promise<void> {
		await this.needs.downloadRegistry.cancelAll(jobIdOf("")); // they would write on into deleted files
		try {
			await mkdir(this.modelsDir, { recursive: true });
			const names = await readdir(this.modelsDir); // the folder itself may be a link to a larger disk
			await Promise.all(
				names.map((name) => rm(join(this.modelsDir, name), { recursive: true, force: true })),
			);
		} catch (error) {
			const reason = errorMessage(error);
			const message = `Failed to delete models directory: ${reason}`;
			throw new ModelError(message, "DELETE_ALL_ERROR", { error: reason });
		}
		this._freeRoom();
	}
	/** A deleted model takes its room on the disk until its server ends. */
	private _freeRoom(): void {
		inBackground(this.log, "The end of a deleted model's server", this.serverManager.stopWhenFree());
	}

	/** Fails where no program could run a model. */
	async ensureLlamaCpp(): Promise<true> {
		if (this.serverManager.isAvailable()) return true;
		const message = "llama-server binary not found. Please ensure the app is installed correctly.";
		throw new ModelError(message, "LLAMASERVER_NOT_FOUND");
	}
	getServerStatus(): LlamaServerStatus {
		return this.serverManager.getStatus();
	}

	/** Starts the model's server first, if another one or none is running. */
	async runInference(
		modelId: string,
		prompt: string,
		{ systemPrompt = "", maxTokens, threads, signal, ...options }: RunOptions = {},
	): Promise<ModelAnswer> {
		const startedAt = performance.now();
		await this.ensureLlamaCpp();
		const path = this._findFile(this._findModel(modelId).model);
		if (!path) {
			const message = `Model ${modelId} is not downloaded or is corrupted`;
			throw new ModelError(message, "MODEL_NOT_DOWNLOADED", { modelId });
		}
		const sizes = { systemPrompt: systemPrompt.length, prompt: prompt.length };
		this.log.debug("INFERENCE_START", { modelId, ...sizes }, "reasoning");
		const start = { ...this._startOptions(modelId), ...(threads && { threads }) };
		const messages = messagesOf(systemPrompt, prompt);
		const asked = { ...options, max_tokens: maxTokens };
		const { answer } = await this.serverManager.ask(path, start, messages, asked, signal);
		this.currentServerModelId = modelId;
		try {
			const { text, isCut } = await answer;
			const totalMs = Math.round(performance.now() - startedAt);
			this.log.debug("INFERENCE_SUCCESS", { totalMs, length: text.length, isCut }, "reasoning");
			return { text, isCut };
		} catch (error) {
			if (signal?.aborted) throw error;
			const reason = errorMessage(error);
			this.log.debug("INFERENCE_FAILED", reason, "reasoning");
			throw new ModelError(`Inference failed: ${reason}`, "INFERENCE_FAILED", { error: reason });
		}
	}

	/** Answers its port and key: windows may talk to it. */
	async startServer(modelId: string): Promise<LlamaAccess> {
		const found = this.needs.localModelCatalog.findLocalModelById(modelId);
		if (!found) throw new ModelError(`Model "${modelId}" not found`, "MODEL_NOT_FOUND", { modelId });
		const path = join(this.modelsDir, found.model.fileName);
		const access = await this.serverManager.start(path, this._startOptions(modelId));
		this.currentServerModelId = modelId;
		return access;
	}
	/** Loads a model before it is needed. False when it can't be run. */
	async prewarmServer(modelId: string): Promise<boolean> {
		if (!this.serverManager.isAvailable() || !(await this.isModelDownloaded(modelId))) return false;
		try {
			await this.startServer(modelId);
			this.log.info("llama-server pre-warmed", { modelId }, "reasoning");
			return true;
		} catch (error) {
			this.log.warn("Failed to pre-warm llama-server", errorMessage(error), "reasoning");
			return false;
		}
	}
	async stopServer(): Promise<void> {
		await this.serverManager.stop();
		this.currentServerModelId = null;
	}
	/** Another graphics card or another build is to do the work. Whoever waits for an answer still gets it. */
	async restartServer(): Promise<void> {
		const modelId = this.currentServerModelId;
		await this.serverManager.stopWhenFree();
		if (modelId) inBackground(this.log, "The language model's new start", this.prewarmServer(modelId));
	}

	/** Whoever plans a request counts with the same window. */
	private _startOptions(modelId: string): { contextSize?: number } {
		return { contextSize: this.needs.modelContext.getEffectiveLocalContextLength(modelId) ?? undefined };
	}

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
		try {
			const size = statSync(path, { throwIfNoEntry: false })?.size ?? 0;
			return size > SMALLEST_MODEL_BYTES ? path : null;
		} catch {
			return null; // one that can't be read is no use, and must not hide the others
		}
	}
}

export const getDownloadUrl = (
	{ baseUrl }: Pick<LocalProviderData, "baseUrl">,
	{ downloadUrl, hfRepo, fileName }: Pick<ModelDefinition, "downloadUrl" | "hfRepo" | "fileName">,
): string => downloadUrl || `${baseUrl}/${hfRepo}/resolve/main/${fileName}`;
