import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import { useRunningRecordings } from "#renderer/windows/runningRecordings.ts";
import type { RunningRecording } from "#types/meetings.ts";

/** This window's own, until its words are recognised. */
const ownCapture = createStore(() => ({ isInFlight: false }));
const isDictated = (recordings: readonly RunningRecording[]) =>
	recordings.some((recording) => !recording.isConversation);

export const setDictationCaptureInFlight = (isInFlight: boolean): void => ownCapture.setState({ isInFlight });
export const useDictationCaptureInFlight = (): boolean => {
	const isRecording = useRunningRecordings(isDictated);
	return useStore(ownCapture, (own) => own.isInFlight) || isRecording;
};
