/*
 * Turns texts into vectors with a model that the ONNX worker process runs. The model's folder is
 * settled once, at construction; `downloadModel` fills it where files are missing, and `embedText`
 * waits until the current process has loaded the model before it asks for an embedding. Callers
 * share one load, which is tied to the worker's generation, so that a new process gets a load of
 * its own.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import type { DownloadRegistry } from "#helpers/catalogue/downloadRegistry.ts";
import { fetchAsset } from "#helpers/catalogue/downloads/fetchAsset.ts";
import { getModelsDirForService } from "#helpers/speech/modelFiles.ts";
import type { ShellApp } from "#types/shell.ts";
import type { OnnxWorkerClient } from "./onnxWorkerClient.ts";

const MODEL_SUBDIR = "all-MiniLM-L6-v2";
const HUB = "https://huggingface.co/sentence-transformers/all-MiniLM-L6-v2/resolve/main";
/** Where each stands on the hub. */
const FILES = { "model.onnx": "onnx/model.onnx", "tokenizer.json": "tokenizer.json" };

const hasModel = (folder: string): boolean =>
	Object.keys(FILES).every((name) => existsSync(join(folder, name)));

interface EmbeddingsNeeds {
	app: Pick<ShellApp, "appPath" | "resourcesPath">;
	worker: Pick<OnnxWorkerClient, "request" | "getGeneration">;
	downloadRegistry: Pick<DownloadRegistry, "runDownload">;
	hub?: string;
}

/** What a text means, as 384 numbers, from a model on this computer. */
export class LocalEmbeddings {
	readonly modelDir: string;
	private loaded: { generation: number; load: Promise<unknown> } | null = null;

	constructor(private readonly needs: EmbeddingsNeeds) {
		const { appPath, resourcesPath } = needs.app;
		const shipped = [resourcesPath, join(appPath, "resources")].flatMap((folder) =>
			folder === null ? [] : [join(folder, "bin", MODEL_SUBDIR)],
		);
		// A shipped folder counts if it has both files; one with just the model is passed over.
		this.modelDir = shipped.find(hasModel) ?? join(getModelsDirForService("embedding"), MODEL_SUBDIR);
	}

	isAvailable(): boolean {
		return hasModel(this.modelDir);
	}

	/** Fetches what is missing of it. */
	async downloadModel(): Promise<void> {
		if (this.isAvailable()) return;
		const { downloadRegistry, hub = HUB } = this.needs;
		const job = { id: `embedding:${MODEL_SUBDIR}`, kind: "embedding", modelId: MODEL_SUBDIR } as const;
		await downloadRegistry.runDownload(job, async (report, signal) => {
			for (const [name, address] of Object.entries(FILES)) {
				const path = join(this.modelDir, name);
				// After a download that broke off between the two files, just the second is
				// fetched.
				if (existsSync(path)) continue;
				const isModel = name === "model.onnx";
				const asset = { url: `${hub}/${address}`, path, sizeBytes: 0, spaceFactor: 1 };
				await fetchAsset(asset, isModel ? report : () => {}, signal);
			}
		});
	}

	async embedText(text: string): Promise<Float32Array> {
		await this._ensureLoaded();
		const { embedding } = await this.needs.worker.request("text.embed", { text });
		return Float32Array.from(embedding);
	}

	/** One after the other, so that a question needn't wait for all of them. */
	async embedTexts(texts: readonly string[]): Promise<Float32Array[]> {
		const embeddings: Float32Array[] = [];
		for (const text of texts) embeddings.push(await this.embedText(text));
		return embeddings;
	}

	private _ensureLoaded(): Promise<unknown> {
		const { worker } = this.needs;
		const generation = worker.getGeneration();
		// Two texts in generation 0 wait for the same load. After a crash the worker reports 1,
		// which no longer matches, and the model is loaded again.
		if (this.loaded?.generation === generation) return this.loaded.load;
		this.loaded = null;
		if (!this.isAvailable())
			return Promise.reject(new Error("Embedding model not found. It comes with the index's first start."));
		const load = worker.request("text.load", { modelDir: this.modelDir });
		const loaded = { generation, load };
		// A failed load is forgotten, so that the next text tries again. The comparison keeps the
		// late failure of an old load from discarding a newer one. Callers still see the
		// rejection, as they hold `load` itself.
		load.catch(() => {
			if (this.loaded === loaded) this.loaded = null;
		});
		this.loaded = loaded;
		return load;
	}
}
