import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

interface Captures {
	/** This window's own, until its words are recognised. */
	isInFlight: boolean;
	/** Of any window. */
	isRecording: boolean;
}
const store = createStore<Captures>(() => ({ isInFlight: false, isRecording: false }));
const isBusy = ({ isInFlight, isRecording }: Captures): boolean => isInFlight || isRecording;

export const setDictationCaptureInFlight = (isInFlight: boolean): void => store.setState({ isInFlight });
export const isDictationCaptureInFlight = (): boolean => isBusy(store.getState());
export const useDictationCaptureInFlight = (): boolean => useStore(store, isBusy);

export function followDictationRecording(): void {
	let hasHeard = false;
	bridge.onDictationRecordingChanged((isRecording) => {
		hasHeard = true;
		store.setState({ isRecording });
	});
	inBackground(logger, "Whether a dictation records", async () => {
		const isRecording = await bridge.isDictationRecording();
		if (!hasHeard) store.setState({ isRecording });
	});
}
