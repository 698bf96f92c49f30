import { useEffect } from "react";
import { useStore } from "zustand";
import { bridge } from "#renderer/app/bridge.ts";
import { createUpdateStore } from "#renderer/updates/updateStore.ts";

const { store, join, ...actions } = createUpdateStore(bridge);

/** The state of updates, one for the whole window, and what can be done about them. */
export function useUpdater() {
	const state = useStore(store);
	useEffect(join, []);
	return { ...state, ...actions };
}

/** This version may no longer be used: the control panel offers nothing but the update. */
export const useIsUpdateRequired = (): boolean =>
	useStore(store, ({ forceUpdate, status }) => forceUpdate && !status.isDevelopment);
