/*
 * Handles language models on this machine and the choice of graphics card for the engines.
 * Downloads and deletions go through `answer`, which keeps the code and details of a ModelError
 * for the window; deletions also have the readiness of speech looked at again. The second set of
 * handlers stores a card for each purpose and restarts the server concerned when the choice has
 * changed. These restarts run in the background, so the window doesn't wait for them.
 */
import type { engines } from "#bridge/contract/engines.ts";
import type { models } from "#bridge/contract/models.ts";
import type { reasoning } from "#bridge/contract/reasoning.ts";
import { fromPage, type HandlersOf } from "#bridge/define.ts";
import type { EnvironmentManager } from "#helpers/app/configuration/environmentManager.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { GpuDetection } from "#helpers/app/gpuDetection.ts";
import type { DownloadRegistry } from "#helpers/catalogue/downloadRegistry.ts";
import { ModelError } from "#helpers/catalogue/modelError.ts";
import type { ModelManager } from "#helpers/catalogue/modelManager.ts";
import type { ReadinessWatch } from "#helpers/speech/readinessWatch.ts";
import type { SpeechSettings } from "#helpers/speech/speechSettings.ts";
import type { WhisperManager } from "#helpers/speech/whisperManager.ts";
import { sendEvent } from "#helpers/windows/sendEvent.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { settle } from "#utils/lib/settle.ts";

/**
 * Shared by the answers that carry nothing else; the download spreads it into a new object to add
 * its path.
 */
const done = { success: true } as const;

/** A failure with its code, and with what people need to know to do something about it. */
const answer = <T extends { success: true }>(work: Promise<T>) =>
	settle(
		work.catch((error: unknown) => {
			// Just a ModelError has a code and details to pass on. Other errors are thrown again
			// and left to `settle`.
			if (!(error instanceof ModelError)) throw error;
			const { message, code, details } = error;
			return { success: false as const, error: message, code, details };
		}),
	);

/** It may have been the one in use. */
const removed = (hub: { speechReadiness: Pick<ReadinessWatch, "watch"> }, work: Promise<void>) =>
	answer(work.then(() => done).finally(() => hub.speechReadiness.watch()));

/** The language models that this machine has, and everything that is being downloaded. */
export const modelsHandlers = (hub: {
	modelManager: ModelManager;
	downloadRegistry: DownloadRegistry;
	speechReadiness: Pick<ReadinessWatch, "lookForLanguage" | "watch">;
}) =>
	({
		modelGetAll: () => hub.modelManager.getModelsWithStatus(),
		modelCheck: (modelId) => hub.modelManager.isModelDownloaded(modelId),
		modelDownload: fromPage((page, modelId) => {
			// Started alongside the download and not awaited, so that the engine's check can't
			// delay the model.
			inBackground(debugLogger, "The language engine", hub.speechReadiness.lookForLanguage());
			const download = hub.modelManager.downloadModel(modelId, (downloadedSize, totalSize) => {
				// A total of 0 gives a progress of 0, where a division would give NaN or Infinity.
				// 50 of 200 bytes make 25.
				const progress = totalSize > 0 ? (downloadedSize / totalSize) * 100 : 0;
				// Goes to the page that asked for the download, not to every window.
				sendEvent(page, "model-download-progress", { modelId, progress, downloadedSize, totalSize });
			});
			return answer(download.then((path) => ({ ...done, path })));
		}),
		modelCancelDownload: (modelId) => ({ success: hub.modelManager.cancelDownload(modelId) }),
		// The readiness check in `removed` hangs on a finally, so it also runs when the deletion
		// failed, which may have happened halfway.
		modelDelete: (modelId) => removed(hub, hub.modelManager.deleteModel(modelId)),
		modelDeleteAll: () => removed(hub, hub.modelManager.deleteAllModels()),
		getDownloadJobs: () => hub.downloadRegistry.list(),
		// The registry says whether it knew the job; an id it can't cancel is answered as a
		// failure, not thrown.
		cancelDownloadJob: (jobId) =>
			hub.downloadRegistry.cancel(jobId) ? done : { success: false, error: "unknown_job" },
	}) satisfies Partial<HandlersOf<typeof models>>;

/**
 * The setting that holds the card of each purpose. Its keys are also the list of purposes that the
 * handlers below accept.
 */
const GPU_INDEX = {
	transcription: "TRANSCRIPTION_GPU_INDEX",
	intelligence: "INTELLIGENCE_GPU_INDEX",
} as const;

/**
 * Taken from the handlers' own parameter, so the restart functions can't ask for something the hub
 * doesn't have.
 */
type Engines = Parameters<typeof gpuHandlers>[0];
/** One that doesn't run uses the new card when it is needed. */
async function restartLanguageModel({ modelManager }: Pick<Engines, "modelManager">): Promise<void> {
	if (modelManager.getServerStatus().running) await modelManager.restartServer();
}
async function restartSpeech(hub: Pick<Engines, "whisperManager" | "speechSettings">): Promise<void> {
	// The restart is given the options for dictation anew, and CUDA is read from the environment
	// at this moment, where any non-empty value counts as on.
	const options = hub.speechSettings.getWhisperVadOptionsForContext("dictation");
	await hub.whisperManager.restartServer({
		...options,
		useCuda: Boolean(process.env.WHISPER_CUDA_ENABLED),
	});
}

/** The graphics cards that both kinds of engines can use. */
export const gpuHandlers = (hub: {
	gpus: GpuDetection;
	environmentManager: Pick<EnvironmentManager, "_getKey" | "saveAndWrite">;
	modelManager: Pick<ModelManager, "getServerStatus" | "restartServer">;
	whisperManager: Pick<WhisperManager, "restartServer">;
	speechSettings: Pick<SpeechSettings, "getWhisperVadOptionsForContext">;
}) =>
	({
		detectGpu: () => hub.gpus.detectNvidiaGpu(),
		listGpus: () => hub.gpus.listNvidiaGpus(),
		detectVulkanGpu: () => hub.gpus.detectVulkanGpu(),
		getGpuDeviceIndex: (purpose) => {
			// The own-key check keeps inherited names such as "toString" from being taken for a
			// purpose. An unknown one gives false and so ends in "0", like a setting that is
			// empty.
			const name = Object.hasOwn(GPU_INDEX, purpose) && GPU_INDEX[purpose];
			return (name && hub.environmentManager._getKey(name)) || "0";
		},
		setGpuDeviceIndex: (purpose, chosen) => {
			// Reads whole numbers from text or numbers alike: "2" and 2 both give 2, and "abc"
			// gives NaN.
			const index = Number.parseInt(String(chosen), 10);
			const name = Object.hasOwn(GPU_INDEX, purpose) && GPU_INDEX[purpose];
			// Written as a negation so that NaN is refused along with negative numbers; `index <
			// 0` would let NaN through.
			if (!name || !(index >= 0)) return { success: false };
			// Must be read before the save, or the comparison below would find the new value on
			// both sides. With nothing stored it is "0", so choosing card 0 then restarts nothing.
			const former = hub.environmentManager._getKey(name) || "0";
			const saved = hub.environmentManager.saveAndWrite(name, String(index));
			if (!saved.success) debugLogger.error("Failed to save the GPU choice", saved.error, "gpu");
			if (former !== String(index)) {
				debugLogger.info("Restarting a server for GPU change", { purpose, from: former, to: index }, "gpu");
				// The purpose was checked above, so whatever isn't "intelligence" is
				// "transcription".
				const restart = purpose === "intelligence" ? restartLanguageModel(hub) : restartSpeech(hub);
				inBackground(debugLogger, "The server's new start after a GPU change", restart);
			}
			return done;
		},
	}) satisfies Partial<HandlersOf<typeof engines> & HandlersOf<typeof reasoning>>;
