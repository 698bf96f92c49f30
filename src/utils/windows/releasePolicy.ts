import type { ReleaseChannel } from "#utils/app/releaseChannel.ts";

export type PolicyChannel = Exclude<ReleaseChannel, "development">;

/** What the maker has published of a channel, besides the installers in the feed. */
export interface ReleasePolicyRow {
	latest_version?: unknown;
	min_version?: unknown;
	release_notes?: unknown;
	enabled?: unknown;
}
export interface ReleasePolicyEvaluation {
	/** This version is older than the oldest one allowed. */
	forceUpdate: boolean;
	updateAvailable: true;
	latestVersion: string;
	minVersion: string;
	releaseNotes: string;
	channel: PolicyChannel;
}

/** Major, minor and patch; whatever follows them doesn't count. */
function parseSemver(version: unknown): number[] | null {
	const parts = typeof version === "string" ? /^\s*v?(\d+)\.(\d+)\.(\d+)/i.exec(version) : null;
	return parts && parts.slice(1).map(Number);
}

/** Below 0 when the first is older, null when one of them is no version. */
export function compareSemver(version: unknown, other: unknown): number | null {
	const [ours, theirs] = [parseSemver(version), parseSemver(other)];
	if (!ours || !theirs) return null;
	return ours.map((part, index) => part - (theirs[index] ?? 0)).find((difference) => difference !== 0) ?? 0;
}

const textOr = (value: unknown, otherwise: string) =>
	typeof value === "string" && value ? value : otherwise;

/** Null when the policy asks for nothing. "invalid" when a version can't be read: that must never lock anybody out. */
export function decideReleasePolicy(
	row: ReleasePolicyRow,
	version: string,
	channel: PolicyChannel,
): ReleasePolicyEvaluation | "invalid" | null {
	if (row.enabled === false) return null;
	const latestVersion = textOr(row.latest_version, "");
	const minVersion = textOr(row.min_version, "0.0.0");
	const toLatest = compareSemver(version, latestVersion);
	const toMinimum = compareSemver(version, minVersion);
	if (toLatest === null || toMinimum === null) return "invalid";
	if (toLatest >= 0 && toMinimum >= 0) return null;
	const releaseNotes = textOr(row.release_notes, "");
	return {
		forceUpdate: toMinimum < 0,
		updateAvailable: true,
		latestVersion,
		minVersion,
		releaseNotes,
		channel,
	};
}
