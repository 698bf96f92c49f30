import { mkdtempSync, rmdirSync, statfsSync, statSync } from "node:fs";
import { constants } from "node:os";
import { dirname, join } from "node:path";
import { errorCode } from "#utils/lib/errorMessage.ts";

/** Less than this is no room for a sentence and its row. */
const ROOM_BYTES = 1024 * 1024;

/** The disk that a folder lies on, as people know it ("/home"), when it is full, or has too many files; else null. */
export function findFullDisk(folder: string, neededBytes = ROOM_BYTES): string | null {
	const { bavail, bsize } = statfsSync(folder);
	return bavail * bsize < neededBytes || refusalOf(folder) === "ENOSPC" ? nameDisk(folder) : null;
}

/** The same when nothing can be written there, as after a fault of the disk. It doesn't get well by itself. */
export const findReadOnlyDisk = (folder: string): string | null =>
	refusalOf(folder) === "EROFS" ? nameDisk(folder) : null;

/** After a fault, the system says that one may write, and refuses it. */
function refusalOf(folder: string): string | undefined {
	try {
		rmdirSync(mkdtempSync(join(folder, "trial-")));
		return undefined;
	} catch (error) {
		// Whose quota is used up has a full disk, though others have room there. Node has no name for it.
		const isQuota = (error as NodeJS.ErrnoException).errno === -constants.errno.EDQUOT;
		return isQuota ? "ENOSPC" : errorCode(error);
	}
}

function nameDisk(folder: string): string {
	const { dev } = statSync(folder);
	let disk = folder;
	while (dirname(disk) !== disk && statSync(dirname(disk)).dev === dev) disk = dirname(disk);
	return disk;
}
