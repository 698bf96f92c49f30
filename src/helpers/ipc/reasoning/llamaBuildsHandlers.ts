/*
 * Lets a window fetch, cancel and delete the Vulkan build of llama.cpp's server, and manage an
 * installed copy. A download reports its progress to the page that asked for it, and the startup
 * environment changes only after the download or deletion has succeeded. The requests for the
 * installed copy go straight to its installer.
 */
import type { reasoning } from "#bridge/contract/reasoning.ts";
import { fromPage, type HandlersOf } from "#bridge/define.ts";
import type { EnvironmentManager } from "#helpers/app/configuration/environmentManager.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { terminalStatusForError } from "#helpers/catalogue/downloads/terminalStatus.ts";
import type { LlamaCppInstaller } from "#helpers/reasoning/llamaCppInstaller.ts";
import type { LlamaVulkanManager } from "#helpers/reasoning/llamaVulkanManager.ts";
import { sendEvent } from "#helpers/windows/sendEvent.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { settle } from "#utils/lib/settle.ts";

/** The builds of llama.cpp's server that can be fetched, and those that the user has installed. */
export const llamaBuildsHandlers = (hub: {
	llamaVulkan: Pick<LlamaVulkanManager, "getStatus" | "download" | "cancelDownload" | "deleteBinary">;
	llamaCppInstaller: Pick<LlamaCppInstaller, "check" | "install" | "uninstall">;
	environmentManager: Pick<EnvironmentManager, "syncStartupEnv">;
}) =>
	({
		getLlamaVulkanStatus: () => hub.llamaVulkan.getStatus(),
		downloadLlamaVulkanBinary: fromPage(async (page) => {
			try {
				const installed = await hub.llamaVulkan.download((downloaded, total) => {
					// With 50 of 200 bytes this gives 25. A total of 0 gives 0, as the division
					// would otherwise yield NaN or Infinity.
					const percentage = total > 0 ? Math.round((downloaded / total) * 100) : 0;
					sendEvent(page, "llama-vulkan-download-progress", { downloaded, total, percentage });
				});
				// Setting the one and clearing the other belong together: a backend chosen earlier
				// doesn't stay beside the new build.
				hub.environmentManager.syncStartupEnv({ LLAMA_VULKAN_ENABLED: "true" }, ["LLAMA_GPU_BACKEND"]);
				return installed;
			} catch (error) {
				// Canceling ends the download with an error as well. It is told apart here, so
				// that it is neither logged nor shown as a failure.
				if (terminalStatusForError(error) === "cancelled") return { success: false, cancelled: true };
				debugLogger.error("Vulkan binary download failed", errorMessage(error), "llama");
				return { success: false, error: errorMessage(error) };
			}
		}),
		cancelLlamaVulkanDownload: () => ({ success: hub.llamaVulkan.cancelDownload() }),
		deleteLlamaVulkanBinary: () =>
			settle(
				hub.llamaVulkan.deleteBinary().then((deletedCount) => {
					// Reached only when the deletion went through; after a failure the variables
					// stay as they were.
					hub.environmentManager.syncStartupEnv({}, ["LLAMA_VULKAN_ENABLED", "LLAMA_GPU_BACKEND"]);
					return { success: true, deletedCount };
				}),
			),
		llamaCppCheck: () => hub.llamaCppInstaller.check(),
		llamaCppInstall: () => hub.llamaCppInstaller.install(),
		llamaCppUninstall: () => hub.llamaCppInstaller.uninstall(),
	}) satisfies Partial<HandlersOf<typeof reasoning>>;
