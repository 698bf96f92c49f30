import type { AppBridge } from "#bridge/appBridge.ts";
import { CUDA_WHISPER_RELEASE } from "#config/engineBuilds.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";

/** Which models could run faster on this machine than they do. */
export interface GpuOffer {
	speech: boolean;
	language: boolean;
}
type GpuBridge = Pick<AppBridge, "getCudaWhisperStatus" | "detectVulkanGpu" | "getLlamaVulkanStatus">;
type GpuSettings = Pick<SettingsValues, "useLocalWhisper" | "localTranscriptionProvider" | "useCleanupModel">;

/** What can't be asked isn't offered. */
export async function findGpuOffer(
	main: GpuBridge,
	settings: GpuSettings,
	hasCudaBuild = CUDA_WHISPER_RELEASE !== "",
): Promise<GpuOffer> {
	const canSpeedUpSpeech = async () => {
		if (!hasCudaBuild) return false;
		if (!settings.useLocalWhisper || settings.localTranscriptionProvider !== "whisper") return false;
		const status = await main.getCudaWhisperStatus();
		return Boolean(status.gpuInfo.hasNvidiaGpu && !status.downloaded);
	};
	const canSpeedUpLanguage = async () => {
		if (!settings.useCleanupModel) return false;
		const [gpu, engine] = await Promise.all([main.detectVulkanGpu(), main.getLlamaVulkanStatus()]);
		return Boolean(gpu.available && !engine.downloaded);
	};
	const [speech, language] = await Promise.all(
		[canSpeedUpSpeech, canSpeedUpLanguage].map((ask) => ask().catch(() => false)),
	);
	return { speech: speech === true, language: language === true };
}
