import type { MachineProfile } from "#types/platform.ts";
import type { FitResult } from "./modelFit.ts";

/** Above this, a processor alone has to work hard for a long time. */
const CPU_WARM_THRESHOLD_BYTES = 6 * 2 ** 30;

/** How hard a model makes this computer work while it runs. Says nothing of temperature. */
export type LoadImpact = "cool" | "warm" | "hot" | "unknown";

/** Filled pips, of three, and the text beside them. */
export const LOAD_IMPACT_METER = {
	cool: { pips: 1, labelKey: "models.impact.cool" },
	warm: { pips: 2, labelKey: "models.impact.warm" },
	hot: { pips: 3, labelKey: "models.impact.hot" },
	unknown: { pips: 0, labelKey: "models.impact.unknown" },
} as const satisfies Record<LoadImpact, { pips: number; labelKey: string }>;

type Accelerators = Pick<MachineProfile, "unifiedMemory" | "vramBytes">;

const hasAccelerator = (machine: Accelerators | null): boolean =>
	machine !== null && (machine.unifiedMemory || Number(machine.vramBytes) > 0);

export function gradeSustainedLoad(fit: FitResult | null, machine: Accelerators | null): LoadImpact {
	if (!fit || !machine) return "unknown";
	const isAccelerated = hasAccelerator(machine);
	switch (fit.verdict) {
		case "unknown":
		case "noDisk":
			return "unknown";
		case "exceeds":
			return "hot";
		case "tight":
			return isAccelerated ? "warm" : "hot";
		case "fits":
			return !isAccelerated && fit.requiredBytes > CPU_WARM_THRESHOLD_BYTES ? "warm" : "cool";
	}
}

export const needsPerformanceWarning = (load: LoadImpact): boolean => load === "warm" || load === "hot";
