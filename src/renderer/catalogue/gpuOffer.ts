import type { AppBridge } from "#bridge/appBridge.ts";
import { CUDA_WHISPER_RELEASE } from "#config/engineBuilds.ts";

/** Whether speech could be recognised faster on this machine than it is. For language models no window fetches such an engine. */
export async function findGpuOffer(
	main: Pick<AppBridge, "getCudaWhisperStatus">,
	isWhisper: boolean,
	hasCudaBuild = CUDA_WHISPER_RELEASE !== "",
): Promise<boolean> {
	if (!hasCudaBuild || !isWhisper) return false;
	const status = await main.getCudaWhisperStatus().catch(() => null); // what can't be asked isn't offered
	return Boolean(status?.gpuInfo.hasNvidiaGpu && !status.downloaded);
}
