import { once } from "node:events";
import { dirname, join } from "node:path";
import BetterSqlite from "better-sqlite3";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { changeLanguage, findTextsIn, i18nMain } from "#helpers/app/i18nMain.ts";
import { SidecarPidFile } from "#helpers/app/processes/sidecars.ts";
import { killProcess, startProcess } from "#shell/processes/startProcess.ts";
import type { Shell } from "#types/shell.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { isUpToDate } from "./migrate.ts";

/** So long a start may show nothing. */
const SILENT_MS = 2000;

/**
 * An older file is brought up to date by a process of its own, before anybody else opens it: with years of notes that takes
 * a while, of which a window tells. Whoever starts the application again meanwhile sees it at once. Answers whether somebody
 * was told that the application opens by itself.
 */
export async function updateStore(
	{
		app,
		dialogs,
	}: {
		app: Pick<Shell["app"], "appPath" | "resourcesPath" | "on">;
		dialogs: Pick<Shell["dialogs"], "message">;
	},
	file: string,
	update = (program: string) => runUpdate(program, file),
): Promise<boolean> {
	if (!needsUpdate(file)) return false;
	let shown: AbortController | undefined;
	const show = () => {
		clearTimeout(timer);
		const former = shown; // it may lie behind others
		shown = new AbortController();
		findTextsIn(app);
		changeLanguage(process.env.UI_LANGUAGE);
		const message = i18nMain.t("startup.updating.title");
		const detail = i18nMain.t("startup.updating.message");
		const { signal } = shown;
		const window = dialogs.message({ message, detail, buttons: [], isUnasked: true, signal });
		inBackground(debugLogger, "Telling of the update", window);
		former?.abort();
	};
	const timer = setTimeout(show, SILENT_MS);
	const removeListener = app.on("second-instance", show);
	try {
		await update(join(app.appPath, "dist", "main", "updateWorker.js"));
	} catch (error) {
		debugLogger.warn("The store could not be updated beforehand", error, "database"); // its opening says why
	} finally {
		clearTimeout(timer);
		removeListener();
		shown?.abort();
	}
	return shown !== undefined;
}

/**
 * It ends with us, in the middle of its work: a thread would go on there, and the next start find the store locked. But
 * Ctrl+C is for us alone, who would else do the rest of it, and hear of nothing meanwhile.
 */
async function runUpdate(program: string, file: string): Promise<void> {
	const pids = new SidecarPidFile(dirname(file)); // for a start after a crash of ours
	const options = { detached: true, stdio: "inherit", windowsHide: true } as const;
	const child = startProcess(process.execPath, [program, file], options);
	pids.write("store-update", child.pid);
	const end = () => killProcess(child, "SIGKILL");
	process.once("exit", end);
	try {
		const [code, signal] = await once(child, "exit");
		if (code !== 0) throw new Error(`It ended with ${signal ?? code}`);
	} finally {
		process.off("exit", end);
		pids.clear("store-update");
	}
}

/** What can't be read is for those who open the store. */
function needsUpdate(file: string): boolean {
	try {
		const db = new BetterSqlite(file, { readonly: true, fileMustExist: true });
		try {
			return !isUpToDate(db);
		} finally {
			db.close();
		}
	} catch {
		return false;
	}
}
