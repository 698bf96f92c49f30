import { builtInCatalogue } from "#models/builtInCatalogue.ts";
import type {
	CancelDownloadResult,
	LocalTranscriptionOptions,
	ParakeetCheckResult,
	ParakeetDiagnosticsResult,
	ParakeetModelDeleteResult,
	ParakeetModelResult,
	ParakeetModelsListResult,
	ParakeetServerStatus,
	ParakeetTranscriptionResult,
	ServerStartResult,
	SpeechModelDownloadResult,
	SpeechModelsDeleteResult,
} from "#types/engines.ts";
import type { ShellApp } from "#types/shell.ts";
import { getModelsDirForService } from "./modelFiles.ts";

const NOT_FOUND = "sherpa-onnx binary not found";

/** Recognition by Parakeet. This build comes without its engine, and every request says so. */
export class ParakeetManager {
	constructor(private readonly app: Pick<ShellApp, "resourcesPath" | "packaged">) {}

	async transcribeLocalParakeet(
		_audio: unknown,
		_options?: LocalTranscriptionOptions & { signal?: AbortSignal },
	): Promise<ParakeetTranscriptionResult> {
		throw new Error(`${NOT_FOUND}. Please ensure the app is installed correctly.`);
	}
	async checkParakeetInstallation(): Promise<ParakeetCheckResult> {
		return { installed: false, working: false };
	}

	async startServer(_model: string): Promise<ServerStartResult> {
		return { success: false, reason: NOT_FOUND };
	}
	async stopServer(): Promise<void> {}
	getServerStatus(): ParakeetServerStatus {
		return { available: false, running: false, port: null, modelName: null };
	}

	async checkModelStatus(model: string): Promise<ParakeetModelResult> {
		return { model, downloaded: false, success: true };
	}
	async listParakeetModels(): Promise<ParakeetModelsListResult> {
		const names = Object.keys(builtInCatalogue.parakeetModels);
		const models = names.map((model) => ({ model, downloaded: false, success: true }));
		return { models, cache_dir: getModelsDirForService("parakeet"), success: true };
	}
	async downloadParakeetModel(_model: string): Promise<SpeechModelDownloadResult> {
		return { success: false, error: "Parakeet isn't available yet.", code: "DOWNLOADS_UNAVAILABLE" };
	}
	async cancelDownload(): Promise<CancelDownloadResult> {
		return { success: false, error: "No active download to cancel" };
	}
	async deleteParakeetModel(model: string): Promise<ParakeetModelDeleteResult> {
		return { model, deleted: false, error: "Model not found", success: false };
	}
	async deleteAllParakeetModels(): Promise<SpeechModelsDeleteResult> {
		return { success: true, deleted_count: 0, freed_bytes: 0, freed_mb: 0 };
	}

	async getDiagnostics(): Promise<ParakeetDiagnosticsResult> {
		return {
			platform: process.platform,
			arch: process.arch,
			resourcesPath: this.app.resourcesPath,
			isPackaged: this.app.packaged,
			sherpaOnnx: { available: false, path: null },
			modelsDir: getModelsDirForService("parakeet"),
			models: [],
		};
	}
}
