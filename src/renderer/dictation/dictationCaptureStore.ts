import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";

/** Whether this window is recording a dictation. */
const store = createStore(() => ({ isInFlight: false }));

export const setDictationCaptureInFlight = (isInFlight: boolean): void => {
	if (isInFlight !== store.getState().isInFlight) store.setState({ isInFlight });
};
export const isDictationCaptureInFlight = (): boolean => store.getState().isInFlight;
export const useDictationCaptureInFlight = (): boolean => useStore(store, (state) => state.isInFlight);
