/*
 * Follows the microphone of a meeting recording and writes a smoothed level from 0 to 1 into the
 * recording store.
 */
import { useEffect } from "react";
import { meetingRecorder } from "#renderer/meetings/meetingRecorder.ts";
import { useMeetingRecordingStore } from "#renderer/meetings/meetingRecordingStore.ts";

const FIRST_SAMPLES = 256;

/** Measures the recording's microphone on every frame; draws nothing. */
export function MicLevelMeter() {
	const isRecording = useMeetingRecordingStore((state) => state.isRecording);
	useEffect(() => {
		meetingRecorder.prepareMeetingCapture();
		return meetingRecorder.followOthers();
	}, []);
	useEffect(() => (isRecording ? measure() : undefined), [isRecording]);
	return null;
}

function measure(): () => void {
	const setLevel = (currentMicLevel: number) => useMeetingRecordingStore.setState({ currentMicLevel });
	let samples = new Float32Array(FIRST_SAMPLES);
	let level = 0;
	const step = () => {
		// Asked for before the analyser is looked at, so the loop goes on through frames that have
		// none.
		frame = requestAnimationFrame(step);
		const analyser = meetingRecorder.getMeetingMicAnalyser();
		if (!analyser) return;
		if (samples.length !== analyser.fftSize) samples = new Float32Array(analyser.fftSize);
		analyser.getFloatTimeDomainData(samples);
		const power = samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length;
		// Half the old level and half the new root mean square: from silence, steady samples of
		// 0.5 give 0.25, then 0.375, closing in on 0.5.
		level = 0.5 * level + 0.5 * Math.sqrt(power);
		setLevel(Math.min(1, level));
	};
	let frame = requestAnimationFrame(step);
	// Sets the level back, or the last one would stay after the recording.
	return () => {
		cancelAnimationFrame(frame);
		setLevel(0);
	};
}
