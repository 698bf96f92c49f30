/** Whether this window is recording a dictation. */
let isInFlight = false;

export const setDictationCaptureInFlight = (next: boolean): void => {
	isInFlight = next;
};
export const isDictationCaptureInFlight = (): boolean => isInFlight;
