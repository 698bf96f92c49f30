/*
 * Sets up the single brew queue of this window and opens it to React. The queue asks for its
 * model, the title setting and note changes through callbacks, so settings are read when it needs
 * them and not when the module loads. Its functions are passed on as plain exports, while the
 * hooks select from its store: runs come from `noteStates`, the other two values from fields
 * beside it.
 */
import { useMemo } from "react";
import { useStore } from "zustand";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { writtenNotes } from "#renderer/editor/writtenTexts.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import {
	type ActiveBrew,
	activeBrewForNote,
	type BrewRunState,
	formatRunKey,
	listActiveBrews,
	noteBrewActivity,
} from "#utils/brews/run/brewRuns.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { createBrewQueue } from "./brewQueue.ts";
import { findSummaryModel } from "./summaryModel.ts";

// One for each window.
const queue = createBrewQueue({
	main: bridge,
	findModel: () => findSummaryModel(getSettings()),
	wantsTitle: () => getSettings().autoGenerateNoteTitle,
	changeNote: (...change) => writtenNotes.change(...change),
});
export const useActionProcessingStore = queue.store;
export const { listAsked, runBackgroundAction, cancelAction, applyAutoBrewStatus, drainActionErrorEvents } =
	queue;

/** Whether this window makes it or the main process. */
export function stopBrew({ key, noteId, transcriptionId }: ActiveBrew): undefined {
	// The queue tells a note's own run from that of one recording by the second argument; the main
	// process is told the note alone.
	if (queue.isOwn(key)) queue.cancelAction(noteId, transcriptionId);
	else inBackground(logger, "Stopping a summary", bridge.cancelAutoBrew(noteId));
}

/**
 * One shared object, so that the selector gives the same reference as long as nothing runs. A
 * literal made inside the selector would count as a change each time.
 */
const idle: BrewRunState = { status: "idle", actionName: null };
export const useBrewRun = (noteId: number, transcriptionId?: number): BrewRunState =>
	useStore(queue.store, ({ noteStates }) => noteStates.get(formatRunKey(noteId, transcriptionId)) ?? idle);
/** What runs, then what waits. */
export function useActiveBrews(): ActiveBrew[] {
	// The list is built outside the selector because useStore compares by identity, and a freshly
	// built array would differ each time. The memo goes by the map's identity too, so a change
	// shows only when the map is replaced, not when it is altered in place.
	const states = useStore(queue.store, ({ noteStates }) => noteStates);
	return useMemo(() => listActiveBrews(states), [states]);
}
export function useActiveBrewForNote(noteId: number): ActiveBrew | null {
	const states = useStore(queue.store, ({ noteStates }) => noteStates);
	return useMemo(() => activeBrewForNote(states, noteId), [states, noteId]);
}
export const useNoteBrewActivity = (noteId: number): ActiveBrew["status"] | null =>
	useStore(queue.store, ({ noteStates }) => noteBrewActivity(noteStates, noteId));
export const useAskedBrewId = (): number | null => useStore(queue.store, ({ askedBrewId }) => askedBrewId);
/**
 * 0 until the note has a token. useNoteBrews reads the summaries again whenever this number
 * changes.
 */
export const useBrewRefreshToken = (noteId: number): number =>
	useStore(queue.store, ({ brewRefreshTokens }) => brewRefreshTokens.get(noteId) ?? 0);
