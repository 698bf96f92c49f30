import { i18nMain } from "#helpers/app/i18nMain.ts";
import { sendEvent } from "#helpers/windows/sendEvent.ts";
import type { Managers } from "./managers.ts";

const READING_MS = 60_000;

/**
 * Started with the computer, there is only the icon: whoever was recorded when it crashed has to hear of it there. The
 * control panel has the way on, once it is opened.
 */
export function tellInterrupted({
	runningRecordings,
	windowManager,
	databaseManager,
}: Pick<Managers, "runningRecordings" | "windowManager" | "databaseManager">): void {
	const { interrupted } = runningRecordings;
	if (!interrupted || windowManager.controlPanelWindow) return;
	const note = interrupted.noteId === null ? null : databaseManager.getNote(interrupted.noteId);
	const title = [i18nMain.t("notes.capture.interrupted.title"), note?.title].filter(Boolean).join(" · ");
	sendEvent(windowManager.mainWindow?.page, "recording-trouble", { title, duration: READING_MS });
}
