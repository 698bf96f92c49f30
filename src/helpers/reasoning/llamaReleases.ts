import { pickAsset, releaseSchema } from "#helpers/catalogue/downloads/releaseAsset.ts";
import { proxyFetch } from "#shell/messages/proxyFetch.ts";

const LATEST_RELEASE = "https://api.github.com/repos/ggml-org/llama.cpp/releases/latest";
const RELEASE_LIMIT_MS = 30_000;

/** A file of llama.cpp's newest release. The pattern must match no name that leads out of a folder. */
export async function findReleaseAsset(
	{ name: pattern, what }: { name: RegExp; what: string },
	signal: AbortSignal,
	url = LATEST_RELEASE,
) {
	const token = process.env.GITHUB_TOKEN || process.env.GH_TOKEN;
	const headers = {
		Accept: "application/vnd.github+json",
		"User-Agent": "Corvalen/1.0",
		...(token && { Authorization: `Bearer ${token}` }),
	};
	const limit = AbortSignal.any([signal, AbortSignal.timeout(RELEASE_LIMIT_MS)]);
	const reply = await proxyFetch(url, { headers, signal: limit });
	if (!reply.ok) throw new Error(`HTTP ${reply.status} fetching ${url}`);
	const release = releaseSchema.safeParse(await reply.json());
	if (!release.success) throw new Error("Could not fetch llama.cpp release info");
	const found = pickAsset(release.data, pattern);
	if (!found) throw new Error(`${what} not found in latest release`);
	return found;
}
