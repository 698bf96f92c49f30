import type { LiveCallMeta } from "#types/liveCall.ts";

/** Words show up as people speak: a minute is enough to judge the speed by. */
const STREAM_SUGGEST_AFTER_MS = 60_000;

/** "behind" tells of a problem, the others are suggestions. */
export type LiveTranscriptBannerVariant = "behind" | "cloud" | "realtime";
interface BannerInput {
	meta: LiveCallMeta | null;
	/** The call on which "Not now" was pressed. */
	notNowSessionId: string | null;
	neverSuggest: boolean;
	now: number;
}

/** What the live transcript says of its own speed, if anything. The first matching line wins. */
export function decideLiveTranscriptBanner(input: BannerInput): LiveTranscriptBannerVariant | null {
	const { meta, notNowSessionId, neverSuggest, now } = input;
	if (!meta?.active) return null;
	const { route } = meta.engine;
	if (route === "cloud-realtime" || notNowSessionId === meta.sessionId) return null;
	if (meta.behind) return "behind";
	const isEarly =
		route === "local-streaming" ? now - meta.startedAt < STREAM_SUGGEST_AFTER_MS : !meta.lastPassAt;
	if (neverSuggest || isEarly) return null;
	return route === "cloud-batch" ? "realtime" : "cloud";
}
