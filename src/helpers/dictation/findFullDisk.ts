import { statfsSync, statSync } from "node:fs";
import { dirname } from "node:path";

/** Less than this is no room for a sentence and its row. */
const ROOM_BYTES = 1024 * 1024;

/** The disk that a folder lies on, as people know it ("/home"), when it is full; else null. */
export function findFullDisk(folder: string): string | null {
	const { bavail, bsize } = statfsSync(folder);
	if (bavail * bsize >= ROOM_BYTES) return null;
	const { dev } = statSync(folder);
	let disk = folder;
	while (dirname(disk) !== disk && statSync(dirname(disk)).dev === dev) disk = dirname(disk);
	return disk;
}
