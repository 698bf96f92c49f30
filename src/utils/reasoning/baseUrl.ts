import { PROVIDERS } from "#config/providers.ts";

/** People copy whole request addresses out of a manual. In this order, each looks at what the one before has left. */
const REQUEST_PATHS = [
	"chat/completions",
	"responses",
	"models",
	"audio/transcriptions",
	"audio/translations",
];
const ENDINGS = REQUEST_PATHS.flatMap((path): [RegExp, string][] => [
	[new RegExp(`/v1/${path}$`, "i"), "/v1"],
	[new RegExp(`/${path}$`, "i"), ""],
]);
const withoutSlashes = (text: string) => text.replace(/\/+$/, "");

/** The base of an address that somebody typed; empty when there is none. */
export function normalizeBaseUrl(address: string | null | undefined): string {
	let base = withoutSlashes(address?.trim() ?? "");
	for (const [ending, rest] of ENDINGS)
		if (ending.test(base)) base = withoutSlashes(base.replace(ending, rest));
	return base;
}

export function buildApiUrl(base: string, path: string): string {
	const start = normalizeBaseUrl(base) || PROVIDERS.openai.base;
	return path ? `${start}/${path.replace(/^\//, "")}` : start;
}

/** Most servers name their version, some a later one. */
export function ensureV1Suffix(base: string): string {
	if (!base) return base;
	const start = normalizeBaseUrl(base) || base;
	return /\/v\d+$/i.test(start) ? start : `${start}/v1`;
}
