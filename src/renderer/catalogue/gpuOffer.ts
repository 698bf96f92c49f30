import type { AppBridge } from "#bridge/appBridge.ts";
import { CUDA_WHISPER_RELEASE } from "#config/engineBuilds.ts";

/** Which models could run faster on this machine than they do. */
export interface GpuOffer {
	speech: boolean;
	text: boolean;
}
type GpuBridge = Pick<AppBridge, "getCudaWhisperStatus" | "detectVulkanGpu" | "getLlamaVulkanStatus">;
interface GpuUse {
	isWhisper: boolean;
	useCleanupModel: boolean;
}

/** What can't be asked isn't offered. */
export async function findGpuOffer(
	main: GpuBridge,
	{ isWhisper, useCleanupModel }: GpuUse,
	hasCudaBuild = CUDA_WHISPER_RELEASE !== "",
): Promise<GpuOffer> {
	const canSpeedUpSpeech = async () => {
		if (!hasCudaBuild || !isWhisper) return false;
		const status = await main.getCudaWhisperStatus();
		return Boolean(status.gpuInfo.hasNvidiaGpu && !status.downloaded);
	};
	const canSpeedUpLanguage = async () => {
		if (!useCleanupModel) return false;
		const [gpu, engine] = await Promise.all([main.detectVulkanGpu(), main.getLlamaVulkanStatus()]);
		return Boolean(gpu.available && !engine.downloaded);
	};
	const [speech, text] = await Promise.all(
		[canSpeedUpSpeech, canSpeedUpLanguage].map((ask) => ask().catch(() => false)),
	);
	return { speech: speech === true, text: text === true };
}
