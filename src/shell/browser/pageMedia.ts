import type { PageMedia } from "#types/shell.ts";
import type { PageResponse } from "./pageFiles.ts";

/** The browser asks on by itself, and other messages needn't wait for a whole recording. */
const LARGEST_PART = 512 * 1024;

/** The part that is asked for, or its beginning. */
export async function answerMedia(media: PageMedia | null, range?: string): Promise<PageResponse> {
	if (!media) return { status: 404, headers: {}, body: Buffer.from("Not found") };
	const { type, size } = media;
	const [, from, to] = /^bytes=(\d+)-(\d*)$/.exec(range ?? "") ?? [];
	const start = Number(from ?? 0);
	if (start >= size)
		return { status: 416, headers: { "Content-Range": `bytes */${size}` }, body: Buffer.of() };
	const last = Math.min(size - 1, Number(to || size), start + LARGEST_PART - 1);
	const headers = {
		"Content-Type": type,
		"Content-Range": `bytes ${start}-${last}/${size}`,
		"Accept-Ranges": "bytes",
		"Cache-Control": "no-store", // deleted sound is gone from everywhere
	};
	return { status: 206, headers, body: Buffer.from(await media.read(start, last + 1)) };
}
