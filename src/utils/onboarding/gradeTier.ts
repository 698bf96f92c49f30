import type { MachineProfile } from "#types/platform.ts";
import type { ResolvedModelTier } from "#utils/catalogue/catalogueRecords.ts";
import { type FitResult, fitPair } from "#utils/catalogue/grading/modelFit.ts";
import { type QualityTier, qualityTierForModel } from "#utils/catalogue/grading/qualityTier.ts";
import { gradeSustainedLoad, type LoadImpact } from "#utils/catalogue/grading/sustainedLoad.ts";

export interface GradedTier {
	tier: ResolvedModelTier;
	fit: FitResult;
	impact: LoadImpact;
	downloadBytes: number;
	/** Of the weaker of its two models. */
	quality: QualityTier;
}

export const gradeTier = (tier: ResolvedModelTier, machine: MachineProfile | null): GradedTier => {
	const { stt, llm, sttKind, sttModelId, llmModelId } = tier;
	const fit = fitPair(stt, llm, machine);
	const whisperKey = sttKind === "whisper" ? sttModelId : undefined;
	const qualities = [
		qualityTierForModel("stt", sttModelId, stt.name, whisperKey),
		qualityTierForModel("llm", llmModelId, llm.name),
	];
	return {
		tier,
		fit,
		impact: gradeSustainedLoad(fit, machine),
		downloadBytes: stt.sizeBytes + (Number(llm.sizeBytes) || 0),
		quality: Math.min(...qualities) as QualityTier,
	};
};

/** "0.8 GB", "12 GB" */
export function formatGigabytes(bytes: number, language: string): string {
	const gigabytes = bytes / 2 ** 30;
	const digits = gigabytes >= 10 ? 0 : 1;
	return `${gigabytes.toLocaleString(language, { minimumFractionDigits: digits, maximumFractionDigits: digits })} GB`;
}

/** With the name of its kind, unless it has that already. */
export function speechModelLabel(kind: ResolvedModelTier["sttKind"], name: string): string {
	const word = kind === "parakeet" ? "Parakeet" : "Whisper";
	return name.toLowerCase().includes(word.toLowerCase()) ? name : `${word} ${name}`;
}
