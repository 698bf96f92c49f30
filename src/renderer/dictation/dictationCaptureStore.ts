import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

/** This window's own, until its words are recognised. */
let isInFlight = false;
/** Of any window. */
let isRecording = false;

export const setDictationCaptureInFlight = (next: boolean): void => {
	isInFlight = next;
};
export const isDictationCaptureInFlight = (): boolean => isInFlight || isRecording;

export function followDictationRecording(): void {
	let hasHeard = false;
	bridge.onDictationRecordingChanged((next) => {
		hasHeard = true;
		isRecording = next;
	});
	inBackground(logger, "Whether a dictation records", async () => {
		const answer = await bridge.isDictationRecording();
		if (!hasHeard) isRecording = answer;
	});
}
