import type { FitVerdict } from "./modelFit.ts";

/** Why no set-up on this computer is worth offering; "none" also while too little is known. */
export type CloudAdviceKind = "none" | "tooHeavy" | "noDisk";

/** @param verdicts one for each ready-made set-up */
export function adviseCloudFallback(verdicts: readonly FitVerdict[]): CloudAdviceKind {
	if (verdicts.length === 0) return "none";
	if (verdicts.every((verdict) => verdict === "noDisk")) return "noDisk";
	return verdicts.every((verdict) => verdict === "noDisk" || verdict === "exceeds") ? "tooHeavy" : "none";
}
