import { useEffect } from "react";
import { useStore } from "zustand";
import { bridge } from "#renderer/app/bridge.ts";
import { useRunningRecordings } from "#renderer/windows/runningRecordings.ts";
import { createUpdateStore, type UpdateState } from "./updateStore.ts";

const { store, join, ...actions } = createUpdateStore(bridge);

export const { clearError } = actions;

/** The state of updates, one for the whole window, and what can be done about them. */
export function useUpdater() {
	const state = useStore(store);
	useEffect(join, []);
	return { ...state, ...actions };
}

/** One value of it, for parts that must not be drawn anew with each step of a download. */
export const useUpdateState = <T>(select: (state: UpdateState) => T): T => useStore(store, select);

/**
 * This version may no longer be used: the control panel offers nothing but the update. Whoever is being recorded has to be
 * able to end that first.
 */
export function useIsUpdateRequired(): boolean {
	const isRequired = useUpdateState(({ forceUpdate, status }) => forceUpdate && !status.isDevelopment);
	const isRecorded = useRunningRecordings((running) => running.some(({ isConversation }) => isConversation));
	return isRequired && !isRecorded;
}
