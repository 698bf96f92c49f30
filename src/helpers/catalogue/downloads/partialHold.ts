import { rmSync } from "node:fs";
import { readFile, stat, utimes, writeFile } from "node:fs/promises";
import { errorCode } from "#utils/lib/errorMessage.ts";
import { DownloadError } from "./downloadError.ts";

const ENDING = ".lock";
const SIGN_OF_LIFE_MS = 10_000;
/** A number may belong to another program by now. */
const SILENT_MS = 6 * SIGN_OF_LIFE_MS;

export const isHoldFile = (name: string): boolean => name.endsWith(`.tmp${ENDING}`);

/** Release channels share their models' folder, and two writers would spoil one part. Answers how to give it back. */
export async function holdPartial(partPath: string): Promise<() => void> {
	const path = partPath + ENDING;
	if (await isHeldElsewhere(path)) {
		const code = "ERR_DOWNLOADED_ELSEWHERE";
		throw new DownloadError("Another application is downloading this file", { code });
	}
	const ignore = () => {}; // a folder that can't be written to is told by the download itself
	await writeFile(path, String(process.pid)).catch(ignore);
	const signs = setInterval(() => {
		const now = new Date();
		utimes(path, now, now).catch(ignore);
	}, SIGN_OF_LIFE_MS).unref();
	return () => {
		clearInterval(signs);
		rmSync(path, { force: true });
	};
}

async function isHeldElsewhere(path: string): Promise<boolean> {
	try {
		const holder = Number(await readFile(path, "utf8"));
		const { mtimeMs } = await stat(path);
		if (!holder || holder === process.pid || Date.now() - mtimeMs > SILENT_MS) return false;
		process.kill(holder, 0); // only asks
		return true;
	} catch (error) {
		return errorCode(error) === "EPERM"; // it runs, for somebody else
	}
}
