import { z } from "zod";
import { proxyFetch } from "#shell/messages/proxyFetch.ts";

const LATEST_RELEASE = "https://api.github.com/repos/ggml-org/llama.cpp/releases/latest";
const RELEASE_LIMIT_MS = 30_000;

const releaseSchema = z.object({
	assets: z.array(
		z.object({
			name: z.string(),
			size: z.number().catch(0),
			browser_download_url: z.string(),
			digest: z.string().nullish(),
		}),
	),
});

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
	const found = release.data.assets.find(({ name }) => pattern.test(name));
	if (!found) throw new Error(`${what} not found in latest release`);
	const [, sha256] = /^sha256:([0-9a-f]{64})$/i.exec(found.digest ?? "") ?? [];
	if (!sha256) throw new Error(`${found.name} has no checksum, so nobody can tell whether it is genuine`);
	return { url: found.browser_download_url, name: found.name, size: found.size, sha256 };
}
