import type { engines } from "#bridge/contract/engines.ts";
import type { models } from "#bridge/contract/models.ts";
import type { reasoning } from "#bridge/contract/reasoning.ts";
import { fromPage, type HandlersOf } from "#bridge/define.ts";
import type { EnvironmentManager } from "#helpers/app/configuration/environmentManager.ts";
import type { GpuDetection } from "#helpers/app/gpuDetection.ts";
import type { DownloadRegistry } from "#helpers/catalogue/downloadRegistry.ts";
import { ModelError, type ModelManager } from "#helpers/catalogue/modelManager.ts";
import { sendEvent } from "#helpers/windows/sendEvent.ts";
import { settle } from "#utils/lib/settle.ts";

const done = { success: true } as const;

/** A failure with its code, and with what people need to know to do something about it. */
const answer = <T extends { success: true }>(work: Promise<T>) =>
	settle(
		work.catch((error: unknown) => {
			if (!(error instanceof ModelError)) throw error;
			const { message, code, details } = error;
			return { success: false as const, error: message, code, details };
		}),
	);

/** The language models that this machine has, and everything that is being downloaded. */
export const modelsHandlers = (hub: { modelManager: ModelManager; downloadRegistry: DownloadRegistry }) =>
	({
		modelGetAll: () => hub.modelManager.getModelsWithStatus(),
		modelCheck: (modelId) => hub.modelManager.isModelDownloaded(modelId),
		modelDownload: fromPage((page, modelId) => {
			const download = hub.modelManager.downloadModel(modelId, (downloadedSize, totalSize) => {
				const progress = totalSize > 0 ? (downloadedSize / totalSize) * 100 : 0;
				sendEvent(page, "model-download-progress", { modelId, progress, downloadedSize, totalSize });
			});
			return answer(download.then((path) => ({ ...done, path })));
		}),
		modelCancelDownload: (modelId) => ({ success: hub.modelManager.cancelDownload(modelId) }),
		modelDelete: (modelId) => answer(hub.modelManager.deleteModel(modelId).then(() => done)),
		modelDeleteAll: () => answer(hub.modelManager.deleteAllModels().then(() => done)),
		getDownloadJobs: () => hub.downloadRegistry.list(),
		cancelDownloadJob: (jobId) =>
			hub.downloadRegistry.cancel(jobId) ? done : { success: false, error: "unknown_job" },
		llamaServerStatus: () => hub.modelManager.getServerStatus(),
		checkLocalReasoningAvailable: async () => {
			if (!hub.modelManager.getServerStatus().available) return false;
			return (await hub.modelManager.getModelsWithStatus()).some(({ isDownloaded }) => isDownloaded);
		},
	}) satisfies Partial<HandlersOf<typeof models> & HandlersOf<typeof reasoning>>;

const GPU_INDEX = {
	transcription: "TRANSCRIPTION_GPU_INDEX",
	intelligence: "INTELLIGENCE_GPU_INDEX",
} as const;

/** The graphics cards that both kinds of engines can use. */
export const gpuHandlers = (hub: {
	gpus: GpuDetection;
	environmentManager: Pick<EnvironmentManager, "_getKey">;
}) =>
	({
		detectGpu: () => hub.gpus.detectNvidiaGpu(),
		listGpus: () => hub.gpus.listNvidiaGpus(),
		detectVulkanGpu: () => hub.gpus.detectVulkanGpu(),
		getGpuDeviceIndex: (purpose) => {
			const name = Object.hasOwn(GPU_INDEX, purpose) && GPU_INDEX[purpose];
			return (name && hub.environmentManager._getKey(name)) || "0";
		},
	}) satisfies Partial<HandlersOf<typeof engines> & HandlersOf<typeof reasoning>>;
