import { close, fdatasync, open, watch } from "node:fs";
import { readFile, rename, rm, writeFile } from "node:fs/promises";
import { basename, join } from "node:path";
import { PAGE_ORIGIN, type ServePage } from "./pageFiles.ts";

/** Whoever types changes it every second. */
const SECURE_MS = 3000;
const COPY_MS = 5000;
/** An entry of the storage itself. Who empties that leaves it there, or the copy comes back. */
export const WHOLE_STORAGE = "isWholeStorage";

export const copyOf = (profile: string) => join(profile, "storage.json");

/**
 * All settings lie in the storage of our pages. The browser leaves it to the system when they reach the disk, which takes half a
 * minute or more, and an empty battery is a crash, too. And on a disk that stays full it deletes them: so there is a copy.
 */
export function keepStorage(profile: string, ask: (script: string) => Promise<unknown>): void {
	const folder = join(profile, "Default", "Local Storage", "leveldb");
	const copy = copyOf(profile);
	let securing: NodeJS.Timeout | undefined;
	let copying: NodeJS.Timeout | undefined;
	const secure = (name: string) => {
		securing = undefined;
		open(join(folder, name), "r+", (error, file) => {
			if (!error) fdatasync(file, () => close(file, () => {}));
		});
	};
	const write = async () => {
		copying = undefined;
		const text = await ask(`localStorage.${WHOLE_STORAGE} && JSON.stringify(localStorage)`);
		if (typeof text !== "string") return;
		await writeFile(`${copy}.part`, text, { mode: 0o600 });
		await rename(`${copy}.part`, copy);
	};
	const writeSoon = () => {
		// Without room the last copy stays.
		const copyNow = () => void write().catch(() => rm(`${copy}.part`, { force: true }));
		copying ??= setTimeout(copyNow, COPY_MS).unref();
	};
	const watchAgain = () => void setTimeout(keepStorage, SECURE_MS, profile, ask).unref();
	try {
		const watcher = watch(folder, { persistent: false }, (_event, name) => {
			if (name === basename(folder)) {
				watcher.close(); // the browser has deleted it, and makes a new one
				watchAgain();
			}
			if (!name?.endsWith(".log")) return;
			securing ??= setTimeout(secure, SECURE_MS, name).unref();
			writeSoon();
		}).on("error", watchAgain); // so other systems tell that it has gone
		writeSoon();
	} catch {
		watchAgain(); // no page has stored anything yet
	}
}

const COPY_ADDRESS = `${PAGE_ORIGIN}/storage.json`;
/**
 * Runs in each page before anything reads the storage: a new one gets what the last one held. That one may be lost while
 * the application runs, so the page asks for the copy only then, and waits.
 */
export const RESTORE_STORAGE = `if (location.origin === "${PAGE_ORIGIN}" && !localStorage.${WHOLE_STORAGE}) try {
	const copy = new XMLHttpRequest();
	copy.open("GET", "${COPY_ADDRESS}", false);
	copy.send();
	localStorage.${WHOLE_STORAGE} = "true";
	for (const [key, value] of Object.entries(JSON.parse(copy.responseText)))
		if (localStorage.getItem(key) === null) localStorage.setItem(key, value);
} catch {} // a damaged copy is none`;

/** Answers pages that ask for the copy; `serve` has everything else. */
export const serveStorageCopy =
	(profile: () => string, serve: ServePage): ServePage =>
	async (request) => {
		if (request.url !== COPY_ADDRESS) return serve(request);
		const body = await readFile(copyOf(profile())).catch(() => Buffer.from("{}")); // there is none yet
		return {
			status: 200,
			headers: { "Content-Type": "application/json", "Cache-Control": "no-store" },
			body,
		};
	};
