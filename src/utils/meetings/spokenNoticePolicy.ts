const normalize = (tag: string): string => tag.toLowerCase().replace("_", "-");
const primaryOf = (tag: string): string => tag.toLowerCase().split("-")[0]!;

/** Chinese has two scripts: only the system's own voice may read the other one. */
export function selectVoiceForLocale<T extends { lang: string; default: boolean }>(
	voices: readonly T[],
	tag: string,
): T | null {
	if (!tag) return null;
	const wanted = primaryOf(tag);
	return (
		voices.find(({ lang }) => normalize(lang) === normalize(tag)) ??
		voices.find((voice) => primaryOf(voice.lang) === wanted && (wanted !== "zh" || voice.default)) ??
		null
	);
}

/** Whoever records waits for the speech, whose end isn't always told. */
export const speechLimitMs = (text: string): number => Math.min(12_000, Math.max(4000, 90 * text.length));
