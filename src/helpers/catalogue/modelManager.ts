import { statSync } from "node:fs";
import { mkdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { getCacheRoot } from "#helpers/speech/modelFiles.ts";
import { builtInCatalogue } from "#models/builtInCatalogue.ts";
import type { LlamaServerStatus } from "#types/engines.ts";
import type { ModelWithStatus } from "#utils/catalogue/catalogueRecords.ts";

/** A smaller file is what a broken download has left. */
const SMALLEST_MODEL_BYTES = 1_000_000;

/** Local language models can't be run yet; what an earlier version has downloaded is listed and can be deleted. */
export class ModelManager {
	readonly serverManager = { process: null, modelPath: null };

	constructor(private readonly modelsDir = join(getCacheRoot(), "models")) {}

	async getModelsWithStatus(): Promise<ModelWithStatus[]> {
		return builtInCatalogue.localProviders.flatMap((provider) =>
			provider.models.map((model) => {
				const path = join(this.modelsDir, model.fileName);
				const size = statSync(path, { throwIfNoEntry: false })?.size ?? 0;
				const isDownloaded = size > SMALLEST_MODEL_BYTES;
				return {
					...model,
					providerId: provider.id,
					providerName: provider.name,
					isDownloaded,
					path: isDownloaded ? path : null,
				};
			}),
		);
	}
	async isModelDownloaded(modelId: string): Promise<boolean> {
		const models = await this.getModelsWithStatus();
		return models.some(({ id, isDownloaded }) => id === modelId && isDownloaded);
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
	async deleteAllModels(): Promise<void> {
		await rm(this.modelsDir, { recursive: true, force: true });
		await mkdir(this.modelsDir, { recursive: true });
	}
}
