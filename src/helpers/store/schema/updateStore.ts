import { join } from "node:path";
import BetterSqlite from "better-sqlite3";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { changeLanguage, findTextsIn, i18nMain } from "#helpers/app/i18nMain.ts";
import { WorkerThread } from "#helpers/app/processes/workerThread.ts";
import type { Shell } from "#types/shell.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { isIndexed } from "./migrate.ts";

/** So long a start may show nothing. */
const SILENT_MS = 2000;

/**
 * An older file is brought up to date in a thread of its own, before anybody else opens it: with years of notes that takes
 * a while, of which a window tells. Whoever starts the application again meanwhile sees it at once.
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
	thread: Pick<WorkerThread, "ask" | "stop"> = new WorkerThread(
		join(app.appPath, "dist", "main", "updateWorker.js"),
		"Updating the store",
	),
): Promise<void> {
	if (!needsUpdate(file)) return;
	let shown = new AbortController();
	const show = () => {
		shown.abort(); // it may lie behind others
		shown = new AbortController();
		findTextsIn(app);
		changeLanguage(process.env.UI_LANGUAGE);
		const message = i18nMain.t("startup.updating.title");
		const detail = i18nMain.t("startup.updating.message");
		const { signal } = shown;
		const window = dialogs.message({ message, detail, buttons: [], isUnasked: true, signal });
		inBackground(debugLogger, "Telling of the update", window);
	};
	const timer = setTimeout(show, SILENT_MS);
	const removeListener = app.on("second-instance", show);
	try {
		await thread.ask(file);
	} catch (error) {
		debugLogger.warn("The store could not be updated beforehand", error, "database"); // its opening says why
	} finally {
		clearTimeout(timer);
		removeListener();
		shown.abort();
		await thread.stop();
	}
}

/** What can't be read is for those who open the store. */
function needsUpdate(file: string): boolean {
	try {
		const db = new BetterSqlite(file, { readonly: true, fileMustExist: true });
		try {
			return !isIndexed(db);
		} finally {
			db.close();
		}
	} catch {
		return false;
	}
}
