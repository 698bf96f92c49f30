/*
 * Finds a recording by id and answers with its type, its size and a function that reads a range of
 * it. A player sees a head held in memory, followed by the file from the byte `from` on, so
 * positions are converted between the two. Heads come from indexWebm and are remembered by path
 * and time of change.
 */
import { open, stat } from "node:fs/promises";
import type { PageMedia } from "#types/shell.ts";
import type { AudioStorageManager } from "./audioStorageManager.ts";
import { indexWebm, type WebmIndex } from "./webmIndex.ts";

/** Players ask again for every part of what they play. */
const REMEMBERED = 16;
const PART_BYTES = 1024 * 1024;

/** The sound of recordings, by id, for players: they read what they play and no more. */
export function openRecordings(audio: Pick<AudioStorageManager, "getAudioPath" | "getAudioMime">) {
	const indexes = new Map<string, Promise<WebmIndex>>();
	const indexOf = (path: string, changedAt: number): Promise<WebmIndex> => {
		const key = `${changedAt} ${path}`;
		const index = indexes.get(key) ?? readIndex(path);
		// A Map keeps the order of insertion: putting the key in again makes it the newest, and
		// the loop below drops from the other end.
		indexes.delete(key);
		indexes.set(key, index);
		for (const oldest of indexes.keys()) if (indexes.size > REMEMBERED) indexes.delete(oldest);
		return index;
	};
	return async (id: string): Promise<PageMedia | null> => {
		const path = audio.getAudioPath(Number(id));
		const stats = path && (await stat(path).catch(() => null)); // deleted a moment ago
		if (!path || !stats) return null;
		const { head, from } = await indexOf(path, stats.mtimeMs);
		return {
			type: audio.getAudioMime(Number(id)) ?? "audio/webm",
			size: head.length + stats.size - from,
			read: async (start, end) => {
				const known = head.subarray(start, end);
				const rest = Buffer.alloc(end - start - known.length);
				if (rest.length === 0) return known;
				const file = await open(path);
				try {
					// With a head of 300 bytes and `from` at 200, reading 250 to 400 takes 50
					// bytes from the head and 100 from the file at 200 + 250 + 50 - 300 = 200.
					await file.read(rest, 0, rest.length, from + start + known.length - head.length);
				} finally {
					await file.close();
				}
				return Buffer.concat([known, rest]);
			},
		};
	};
}

const asItIs: WebmIndex = { head: Buffer.of(), from: 0 };
async function readIndex(path: string): Promise<WebmIndex> {
	if (!path.endsWith(".webm")) return asItIs;
	const file = await open(path);
	try {
		// Each read overwrites this buffer, so a part is valid until the next one is asked for.
		const part = Buffer.alloc(PART_BYTES);
		const read = async (start: number) =>
			part.subarray(0, (await file.read(part, 0, PART_BYTES, start)).bytesRead);
		return (await indexWebm(read)) ?? asItIs;
	} finally {
		await file.close();
	}
}
