import type { engines } from "#bridge/contract/engines.ts";
import type { models } from "#bridge/contract/models.ts";
import type { reasoning } from "#bridge/contract/reasoning.ts";
import type { HandlersOf } from "#bridge/define.ts";
import type { EnvironmentManager } from "#helpers/app/configuration/environmentManager.ts";
import type { GpuDetection } from "#helpers/app/gpuDetection.ts";
import type { DownloadRegistry } from "#helpers/catalogue/downloadRegistry.ts";
import type { ModelManager } from "#helpers/catalogue/modelManager.ts";

/** Which models there are, those that this machine has, and everything that is being downloaded. */
export const modelsHandlers = (hub: { modelManager: ModelManager; downloadRegistry: DownloadRegistry }) =>
	({
		modelGetAll: () => hub.modelManager.getModelsWithStatus(),
		modelCheck: (modelId) => hub.modelManager.isModelDownloaded(modelId),
		getDownloadJobs: () => hub.downloadRegistry.list(),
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
