import type { UpdateFile, UpdateInfoResult } from "#types/updates.ts";
import type { Environment, ReleaseChannel } from "#utils/app/releaseChannel.ts";
import { configurationValue } from "#utils/app/releaseChannel.ts";
import { isTrustedSource, resolveArtifactUrl } from "./manualUpdate.ts";
import { compareSemver } from "./releasePolicy.ts";

/** The newest release of one channel, as `<channel>.json` describes it: the same fields as `UpdateInfoResult`. */
export type FeedRelease = UpdateInfoResult & { version: string; files: UpdateFile[] };
/** A file that can be checked before it runs. */
export type Installer = Required<UpdateFile>;

/** 64 bytes in base64. */
const SHA512 = /^[A-Za-z\d+/]{86}==$/;

/** Each channel has a feed of its own; on macOS each processor, too. */
export function feedChannel(channel: ReleaseChannel, platform: string, architecture: string): string {
	const name = channel === "production" ? "latest" : `latest-${channel}`;
	if (platform !== "darwin") return name;
	return `${name}-${architecture === "arm64" ? "arm64" : "x64"}`;
}

/** The configured mirror, else the releases of the repository; null when neither is named. */
export function feedBase(env: Environment, releases: { owner: string; repository: string }): string | null {
	const mirror = configurationValue(env, "R2_UPDATE_URL").trim().replace(/\/+$/, "");
	if (isTrustedSource(mirror)) return mirror;
	const owner = env.GH_UPDATE_OWNER || releases.owner;
	if (!owner) return null;
	const repository = env.GH_UPDATE_REPO || releases.repository;
	return `https://github.com/${encodeURIComponent(owner)}/${encodeURIComponent(repository)}/releases/latest/download`;
}

/** Throws when it describes no release. */
export function parseFeed(feed: unknown): FeedRelease {
	const { version, releaseDate, releaseNotes, files } = (feed ?? {}) as Record<string, unknown>;
	if (typeof version !== "string" || compareSemver(version, "0.0.0") === null) {
		throw new Error("The update feed names no version");
	}
	const known = (Array.isArray(files) ? files : []).filter(
		(file: unknown): file is UpdateFile =>
			file instanceof Object && "url" in file && typeof file.url === "string",
	);
	return {
		version,
		...(typeof releaseDate === "string" && { releaseDate }),
		releaseNotes: releaseNotes ?? null,
		files: known.map(({ url, size, sha512 }) => ({ url, size, sha512 })),
	};
}

/** The release's installer for Windows, with its full address. Null when the feed lists none that can be checked. */
export function pickInstaller({ files }: FeedRelease, base: string): Installer | null {
	for (const { url, size = 0, sha512 = "" } of files) {
		const address = /\.exe$/i.test(url.trim()) ? resolveArtifactUrl(base, url) : null;
		if (address && Number.isSafeInteger(size) && size > 0 && SHA512.test(sha512)) {
			return { url: address, size, sha512 };
		}
	}
	return null;
}
