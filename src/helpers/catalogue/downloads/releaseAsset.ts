import { z } from "zod";
import { normalizeSha256 } from "./verifyFile.ts";

/** As GitHub's API describes a release. */
export const releaseSchema = z.object({
	tag_name: z.string().catch(""),
	assets: z.array(
		z.object({
			name: z.string(),
			size: z.number().catch(0),
			browser_download_url: z.string(),
			digest: z.string().nullish(),
		}),
	),
});

/** The first file with such a name, or null. It will be run, so one that nothing vouches for is refused. */
export function pickAsset(
	{ assets }: z.infer<typeof releaseSchema>,
	pattern: Pick<RegExp, "test">,
): { url: string; name: string; size: number; sha256: string } | null {
	const found = assets.find(({ name }) => pattern.test(name));
	if (!found) return null;
	const { name, size, browser_download_url: url, digest } = found;
	const sha256 = normalizeSha256(digest);
	if (!sha256) throw new Error(`${name} has no checksum, so nobody can tell whether it is genuine`);
	return { url, name, size, sha256 };
}
