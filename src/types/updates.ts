/** Where an offer came from: the release policy of the hosted database, or the release feed. */
export type UpdateSource = "supabase" | "feed";

export interface UpdateFile {
	url: string;
	sha512?: string;
	size?: number;
}

/** What is known of an offered release. */
export interface UpdateInfoResult {
	version?: string;
	releaseDate?: string;
	/** The feed may give a list in place of a text. */
	releaseNotes?: unknown;
	files?: UpdateFile[];
	/** The release policy requires the update. */
	forceUpdate?: boolean;
	source?: UpdateSource;
	minVersion?: string | null;
}
/** Sent with an offer; `channel` comes only with one that the release policy made. */
export type UpdateOffer = UpdateInfoResult & { channel?: string };

export interface UpdateCheckResult {
	updateAvailable: boolean;
	version?: string;
	releaseDate?: string;
	files?: UpdateFile[];
	releaseNotes?: unknown;
	message?: string;
	forceUpdate?: boolean;
	latestVersion?: string;
	/** The lowest version that the policy still allows. */
	minVersion?: string | null;
	policySource?: UpdateSource | null;
}

export interface UpdateStatusResult {
	updateAvailable: boolean;
	updateDownloaded: boolean;
	/** Updates are off. */
	isDevelopment: boolean;
	/** False where nothing tells this build of new versions. */
	hasSource?: boolean;
	forceUpdate?: boolean;
	policySource?: UpdateSource | null;
	minVersion?: string | null;
}

export interface UpdateResult {
	success: boolean;
	message?: string;
	/** Refused because this build is updated by hand. */
	manualInstall?: boolean;
}

export interface UpdateDownloadProgress {
	percent: number;
	transferred: number;
	total: number;
	bytesPerSecond?: number;
}

/** What a build that doesn't update itself tells people to do. */
export interface ManualUpdatePlan {
	manualInstall: boolean;
	kind: "command" | "download" | "none";
	command: string | null;
	version: string | null;
	releaseNotes: string | null;
}

export interface AppVersionResult {
	version: string;
}
