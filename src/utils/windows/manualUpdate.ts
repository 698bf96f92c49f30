import { isInAppUpdateDownloadEnabled, MACOS_MANUAL_UPDATE_ENABLED } from "#config/productFeatures.ts";
import { RELEASES } from "#config/releases.ts";
import type { ManualUpdatePlan, UpdateFile } from "#types/updates.ts";

export type ManualInstruction = Pick<ManualUpdatePlan, "kind" | "command">;

const LINUX_DOWNLOAD_DEST = "~/Downloads/Corvalen.AppImage";
/** What is safe in a command that people paste into a terminal. Anything else is refused, never repaired. */
const SAFE_CHARACTERS = /^[\w.:/%-]+$/;
const LOOPBACK_HOSTS: ReadonlySet<string> = new Set(["localhost", "127.0.0.1", "[::1]"]);
const NO_INSTRUCTION: ManualInstruction = { kind: "none", command: null };

/** Whether people install an update themselves, with the help of a guide. */
export const shouldUseManualUpdate = ({
	platform,
	enabled,
	downloadEnabled,
}: {
	platform: string;
	enabled?: boolean;
	downloadEnabled?: boolean;
}): boolean => downloadEnabled === false || (enabled === true && platform === "darwin");

/** The same, for this build. */
export const updatesByHand = (platform: string): boolean =>
	shouldUseManualUpdate({
		platform,
		enabled: MACOS_MANUAL_UPDATE_ENABLED,
		downloadEnabled: isInAppUpdateDownloadEnabled(platform),
	});

/** Programs may come only from where nobody on the way can change them. */
export function isTrustedSource(address: string): boolean {
	if (!URL.canParse(address)) return false;
	const { protocol, hostname } = new URL(address);
	return protocol === "https:" || (protocol === "http:" && LOOPBACK_HOSTS.has(hostname));
}

/** Without a slash at its end. */
export function resolveMirrorUrl(address: string | undefined): string {
	const mirror = (address ?? "").trim();
	if (!SAFE_CHARACTERS.test(mirror) || !isTrustedSource(mirror)) return RELEASES.mirror;
	const { origin, pathname } = new URL(mirror);
	return origin + pathname.replace(/\/+$/, "");
}

/** Null for a path that could lead anywhere but below the mirror: it comes from the network. */
export function resolveArtifactUrl(mirror: string, path: unknown): string | null {
	const artifact = typeof path === "string" ? path.trim() : "";
	const isBelow =
		SAFE_CHARACTERS.test(artifact) &&
		!/^([a-z][a-z\d+.-]*:|\/)/i.test(artifact) &&
		!artifact.split("/").some((segment) => segment.replaceAll(/%2e/gi, ".") === "..");
	return isBelow ? `${mirror}/${artifact}` : null;
}

export const buildInstallCommand = (mirrorUrl: string | undefined): string =>
	`curl -fsSL ${resolveMirrorUrl(mirrorUrl)}/install.sh | bash`;

/** Only the AppImage needs neither a package manager nor an administrator. */
const pickLinuxArtifactPath = (files: readonly Partial<UpdateFile>[]): string | undefined =>
	files.map(({ url }) => (typeof url === "string" ? url.trim() : "")).find((url) => /\.appimage$/i.test(url));

export function buildManualUpdateInstruction({
	platform,
	mirrorUrl,
	files = [],
}: {
	platform: string;
	mirrorUrl?: string;
	files?: readonly Partial<UpdateFile>[];
}): ManualInstruction {
	if (platform === "darwin") return { kind: "command", command: buildInstallCommand(mirrorUrl) };
	if (platform !== "linux") return NO_INSTRUCTION;
	const url = resolveArtifactUrl(resolveMirrorUrl(mirrorUrl), pickLinuxArtifactPath(files));
	if (!url) return NO_INSTRUCTION;
	const command = `curl -fL -o ${LINUX_DOWNLOAD_DEST} ${url} && chmod +x ${LINUX_DOWNLOAD_DEST}`;
	return { kind: "download", command };
}
