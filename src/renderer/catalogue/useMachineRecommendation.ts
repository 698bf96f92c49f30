/*
 * Advises whether speech and text should run on this computer or with the user's own provider, and
 * says why. The hardware profile, held against the catalogue's tiers, shows whether the models are
 * too heavy, while the graphics probes run once per mount. Until these have answered, the platform
 * still yields a complete advice; the route always follows from the reason through ROUTES.
 */
import { useEffect, useState } from "react";
import { CUDA_WHISPER_RELEASE } from "#config/engineBuilds.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { getCachedPlatform } from "#renderer/app/platform.ts";
import { adviseCloudFallback } from "#utils/catalogue/grading/cloudFallbackAdvice.ts";
import { fitPair } from "#utils/catalogue/grading/modelFit.ts";
import type { EngineRoute } from "#utils/catalogue/presets/engineRoutes.ts";
import { settle } from "#utils/lib/settle.ts";
import { useLocalCatalogStore } from "./catalogueStores.ts";
import { useHardwareProfile } from "./useHardwareProfile.ts";

/**
 * The reasons are typed from these keys, so a new reason starts here, together with its route.
 */
const ROUTES = {
	mac: "onDevice",
	nvidiaGpu: "onDevice",
	vulkanGpu: "onDevice",
	noAccelerator: "ownProvider",
	lowMemory: "ownProvider",
} as const satisfies Record<string, EngineRoute>;
type RecommendationReason = keyof typeof ROUTES;

export interface MachineRecommendation {
	recommended: EngineRoute;
	reason: RecommendationReason;
	/** The graphics cards are still being asked. What is recommended until then is complete: nobody waits for it. */
	isRefining: boolean;
}

/** One that an engine here can use. A question that fails is one without a card. */
async function findGpu(): Promise<"nvidiaGpu" | "vulkanGpu" | null> {
	// A failed question comes back without the fields asked for, hence the "in" checks below.
	// NVIDIA comes first: when it is usable, Vulkan isn't asked about.
	const cuda = await settle(bridge.getCudaWhisperStatus());
	const hasEngine = CUDA_WHISPER_RELEASE !== "" || ("downloaded" in cuda && cuda.downloaded);
	if (hasEngine && "gpuInfo" in cuda && cuda.gpuInfo.hasNvidiaGpu) return "nvidiaGpu";
	if (getCachedPlatform() === "darwin") return null;
	const [gpu, engine] = await Promise.all([
		settle(bridge.detectVulkanGpu()),
		settle(bridge.getLlamaVulkanStatus()),
	]);
	// A card alone isn't enough: without its downloaded engine it counts as none.
	return "available" in gpu && gpu.available && "downloaded" in engine && engine.downloaded
		? "vulkanGpu"
		: null;
}

/** Where this computer's speech and text are best processed, and why. */
export function useMachineRecommendation(): MachineRecommendation {
	const tiers = useLocalCatalogStore((state) => state.tiers);
	const machine = useHardwareProfile();
	const [{ gpu, isRefining }, setFound] = useState({
		gpu: null as Awaited<ReturnType<typeof findGpu>>,
		isRefining: true,
	});
	useEffect(() => {
		// The probes can't be called back, so an answer that comes after unmounting is dropped.
		let isGone = false;
		void findGpu().then((gpu) => {
			if (!isGone) setFound({ gpu, isRefining: false });
		});
		return () => {
			isGone = true;
		};
	}, []);
	const advice = adviseCloudFallback(tiers.map(({ stt, llm }) => fitPair(stt, llm, machine).verdict));
	const seed = getCachedPlatform() === "darwin" ? "mac" : "noAccelerator";
	// Too little memory outranks a card: with an NVIDIA card and the advice "tooHeavy", the reason
	// is "lowMemory" and the route "ownProvider". Otherwise a card that was found replaces the
	// platform's seed.
	const reason = advice === "tooHeavy" ? "lowMemory" : (gpu ?? seed);
	return { recommended: ROUTES[reason], reason, isRefining };
}
