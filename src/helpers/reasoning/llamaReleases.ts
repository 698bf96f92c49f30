/*
 * Finds one file in a llama.cpp release on GitHub by a pattern for its name. It reads the latest
 * release, follows the pointer file to a numbered build if there is one, and picks from the
 * release where it ends up. Whatever fails on the way is thrown.
 */
import { pickAsset, releaseSchema } from "#helpers/catalogue/downloads/releaseAsset.ts";
import { proxyFetch } from "#shell/messages/proxyFetch.ts";

const LATEST_RELEASE = "https://api.github.com/repos/ggml-org/llama.cpp/releases/latest";
const RELEASE_LIMIT_MS = 30_000;
/** Names the build whose release has the programs. Since August 2026 the latest release has nothing else. */
const BUILD_POINTER = "nightly-tag.txt";

/** A file of llama.cpp's newest release. The pattern must match no name that leads out of a folder. */
export async function findReleaseAsset(
	{ name: pattern, what }: { name: RegExp; what: string },
	signal: AbortSignal,
	url = LATEST_RELEASE,
) {
	const token = process.env.GITHUB_TOKEN || process.env.GH_TOKEN;
	// One limit of 30 seconds for up to three requests together, not for each.
	const limit = AbortSignal.any([signal, AbortSignal.timeout(RELEASE_LIMIT_MS)]);
	const ask = async (address: string, headers?: Record<string, string>) => {
		const reply = await proxyFetch(address, { headers, signal: limit });
		if (!reply.ok) throw new Error(`HTTP ${reply.status} fetching ${address}`);
		return reply;
	};
	const headers = {
		Accept: "application/vnd.github+json",
		"User-Agent": "Corvalen/1.0",
		...(token && { Authorization: `Bearer ${token}` }),
	};
	const read = async (address: string) => {
		const release = releaseSchema.safeParse(await (await ask(address, headers)).json());
		if (!release.success) throw new Error("Could not fetch llama.cpp release info");
		return release.data;
	};
	const latest = await read(url);
	const pointer = latest.assets.find(({ name }) => name === BUILD_POINTER);
	// Asked without the headers above, so the token isn't sent to the download address.
	const build = pointer && (await (await ask(pointer.browser_download_url)).text()).trim();
	// An empty pointer file is refused here too, since only undefined means that there was none.
	if (build !== undefined && !/^b\d+$/.test(build)) throw new Error("Could not fetch llama.cpp release info");
	// For b1234 the address ending in releases/latest becomes one ending in releases/tags/b1234.
	const found = pickAsset(build ? await read(url.replace(/latest$/, `tags/${build}`)) : latest, pattern);
	if (!found) throw new Error(`${what} not found in latest release`);
	return found;
}
