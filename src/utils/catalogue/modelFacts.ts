import type { FitResult, FitVerdict } from "./grading/modelFit.ts";

const GIB = 2 ** 30;

/** How much of the machine a model takes, as dots of three. */
export const FIT_METER = {
	fits: { pips: 1, labelKey: "models.load.comfortable" },
	tight: { pips: 2, labelKey: "models.load.tight" },
	exceeds: { pips: 3, labelKey: "models.load.tooHeavy" },
	noDisk: { pips: 3, labelKey: "models.load.noDisk" },
	unknown: { pips: 0, labelKey: "models.load.unknown" },
} as const satisfies Record<FitVerdict, { pips: number; labelKey: string }>;

const FIT_WARNINGS = {
	tight: "models.fit.tight",
	exceeds: "models.fit.exceeds",
	noDisk: "models.fit.disk",
} as const;
/** The text that warns of a model, and what stands in it; null when it fits or nobody knows. */
export function fitWarning({ verdict, requiredBytes }: Pick<FitResult, "verdict" | "requiredBytes">) {
	if (verdict === "fits" || verdict === "unknown") return null;
	return { key: FIT_WARNINGS[verdict], required: `${Math.max(1, Math.round(requiredBytes / GIB))} GB` };
}

/** "128K" for 128000 and 131072. */
export function formatTokens(tokens: number): string {
	if (tokens < 1000) return String(tokens);
	return `${Math.round(tokens / (tokens % 1000 === 0 ? 1000 : 1024))}K`;
}

/** "42s", "1m 30s" */
export function formatETA(seconds: number): string {
	const whole = Math.round(seconds);
	return whole < 60 ? `${whole}s` : `${Math.floor(whole / 60)}m ${whole % 60}s`;
}
