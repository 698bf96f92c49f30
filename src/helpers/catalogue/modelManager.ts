import { mkdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { getCacheRoot } from "#helpers/speech/modelFiles.ts";

/** Local language models can't be run yet; what an earlier version has downloaded can be deleted. */
export class ModelManager {
	readonly serverManager = { process: null, modelPath: null };

	async getModelsWithStatus(): Promise<[]> {
		return [];
	}
	async prewarmServer(model: string): Promise<never> {
		throw new Error(`The language model ${model} can't be run: llama-server is missing`);
	}
	async stopServer(): Promise<void> {}
	async deleteAllModels(): Promise<void> {
		const folder = join(getCacheRoot(), "models");
		await rm(folder, { recursive: true, force: true });
		await mkdir(folder, { recursive: true });
	}
}
