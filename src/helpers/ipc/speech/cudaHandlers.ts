/*
 * Lets a window ask about the CUDA build of whisper's server, fetch it, stop the download and
 * delete it. The manager does the work on the files, and the handlers keep `WHISPER_CUDA_ENABLED`
 * in step with it: it is set once a download has finished and cleared once a deletion has
 * succeeded. Download and deletion run inside `attempt`, so a failure is logged and answered
 * instead of thrown.
 */
import type { engines } from "#bridge/contract/engines.ts";
import { fromPage, type HandlersOf } from "#bridge/define.ts";
import type { EnvironmentManager } from "#helpers/app/configuration/environmentManager.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { GpuDetection } from "#helpers/app/gpuDetection.ts";
import type { WhisperCudaManager } from "#helpers/speech/whisperCudaManager.ts";
import { sendEvent } from "#helpers/windows/sendEvent.ts";
import { attempt } from "#utils/lib/attempt.ts";

/** The build of whisper's server for NVIDIA cards. What the next start of the application runs follows from it. */
export const cudaHandlers = (hub: {
	whisperCudaManager: WhisperCudaManager;
	gpus: Pick<GpuDetection, "detectNvidiaGpu">;
	environmentManager: Pick<EnvironmentManager, "syncStartupEnv">;
}) =>
	({
		getCudaWhisperStatus: async () => ({
			downloaded: hub.whisperCudaManager.isDownloaded(),
			downloading: hub.whisperCudaManager.isDownloading(),
			path: hub.whisperCudaManager.getCudaBinaryPath(),
			gpuInfo: await hub.gpus.detectNvidiaGpu(),
		}),
		downloadCudaWhisperBinary: fromPage((page) =>
			attempt(debugLogger, "CUDA binary download failed", async () => {
				await hub.whisperCudaManager.download((downloadedBytes, totalBytes) => {
					// The total can be 0, and dividing by it would give no usable number, so 0
					// percent is told. Otherwise 512 of 2048 bytes make 25.
					const percentage = totalBytes > 0 ? Math.round((downloadedBytes / totalBytes) * 100) : 0;
					sendEvent(page, "cuda-download-progress", { downloadedBytes, totalBytes, percentage });
				});
				// Reached only when the download didn't throw, so a cancelled or refused one
				// doesn't change the next start.
				hub.environmentManager.syncStartupEnv({ WHISPER_CUDA_ENABLED: "true" });
				return { success: true } as const;
			}),
		),
		cancelCudaWhisperDownload: () =>
			hub.whisperCudaManager.cancelDownload()
				? { success: true, message: "Download cancelled" }
				: { success: false, error: "No active download to cancel" },
		deleteCudaWhisperBinary: () =>
			attempt(debugLogger, "Deleting the CUDA build failed", async () => {
				const result = await hub.whisperCudaManager.delete();
				// If the deletion reports a failure the variable stays, as the build may still be
				// there.
				if (result.success) hub.environmentManager.syncStartupEnv({}, ["WHISPER_CUDA_ENABLED"]);
				return result;
			}),
	}) satisfies Partial<HandlersOf<typeof engines>>;
