export type ModelRole = "stt" | "llm";
/** From basic to best; 0: nobody knows, which is not the worst. */
export type QualityTier = 0 | 1 | 2 | 3 | 4;

/** The names of these models don't tell their size. */
const WHISPER_PARAM_MILLIONS: Readonly<Record<string, number>> = {
	tiny: 39,
	base: 74,
	small: 244,
	medium: 769,
	large: 1550,
	turbo: 809,
};
/** Millions of parameters from which the grades 2, 3 and 4 begin. */
const GRADES_FROM = { stt: [100, 500, 1000], llm: [4000, 8000, 20_000] } as const;
const NAMES = ["ungraded", "basic", "good", "strong", "best"] as const;

/** "q4", "f16", "mxfp4": how a file was packed. Their digits are no size. */
const PACKING = /^(?:i?q\d+[a-z\d]*|b?f\d+|mxfp\d+|int\d+)$/i;
/** "4b", "1.7B", "e4b"; not "a4b", the share of a larger model that works at a time. */
const BILLIONS = /(?:^|[^a-z\d])e?(\d+(?:\.\d+)?)b(?![a-z\d])/i;

function readMillions(text: string | undefined): number | null {
	const segments = (text ?? "").split(/[\s_/-]+/).filter((segment) => segment && !PACKING.test(segment));
	const billions = Number(BILLIONS.exec(segments.join("-"))?.[1]);
	return Number.isFinite(billions) && billions > 0 ? billions * 1000 : null;
}
const parseParameterMillions = (id: string, label?: string): number | null =>
	readMillions(id) ?? readMillions(label);

function qualityTier(role: ModelRole, millions: number | null): QualityTier {
	if (millions === null || !Number.isFinite(millions) || millions <= 0) return 0;
	return (1 + GRADES_FROM[role].filter((from) => millions >= from).length) as QualityTier;
}

export function qualityTierForModel(
	role: ModelRole,
	id: string,
	label?: string,
	whisperKey?: string,
): QualityTier {
	const key = [whisperKey, id].find((name) => name && Object.hasOwn(WHISPER_PARAM_MILLIONS, name));
	return qualityTier(role, key ? (WHISPER_PARAM_MILLIONS[key] ?? null) : parseParameterMillions(id, label));
}

export const qualityLabelKey = (tier: QualityTier) => `models.quality.${NAMES[tier]}` as const;
