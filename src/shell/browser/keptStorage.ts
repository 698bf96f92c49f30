import { close, existsSync, fdatasync, open, readFileSync, watch } from "node:fs";
import { rename, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { PAGE_ORIGIN } from "./pageFiles.ts";

/** Whoever types changes it every second. */
const SECURE_MS = 3000;
const COPY_MS = 5000;
/** An entry of the storage itself. Who empties that leaves it there, or the copy comes back. */
export const WHOLE_STORAGE = "isWholeStorage";

const copyOf = (profile: string) => join(profile, "storage.json");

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
		copying ??= setTimeout(() => write().catch(() => rm(`${copy}.part`, { force: true })), COPY_MS).unref();
	};
	try {
		watch(folder, { persistent: false }, (_event, name) => {
			if (!name?.endsWith(".log")) return;
			securing ??= setTimeout(secure, SECURE_MS, name).unref();
			writeSoon();
		}).on("error", () => {}); // the folder has gone
		writeSoon();
	} catch {
		setTimeout(keepStorage, SECURE_MS, profile, ask).unref(); // no page has stored anything yet
	}
}

/** Runs in a window before anything reads the storage: a new one gets what the last one held. */
export function restoreStorage(profile: string): string {
	const copy = copyOf(profile);
	const text = existsSync(copy) ? readFileSync(copy, "utf8") : "{}";
	return `if (location.origin === "${PAGE_ORIGIN}" && !localStorage.${WHOLE_STORAGE}) try {
		localStorage.${WHOLE_STORAGE} = "true";
		for (const [key, value] of Object.entries(JSON.parse(${JSON.stringify(text)})))
			if (localStorage.getItem(key) === null) localStorage.setItem(key, value);
	} catch {} // a damaged copy is none`;
}
