/** Decides without any engine whether audio carries a signal. Amplitudes count from 0 to 1. */
const SILENCE_RMS_THRESHOLD = 0.002;
const SPEECH_WINDOW_RMS_THRESHOLD = 0.003;
const SPEECH_WINDOW_PEAK_THRESHOLD = 0.02;
/** Loud enough to be speech although no single window was peaked enough. */
const STRONG_SPEECH_RMS_THRESHOLD = 0.006;
/** About the window that dictation is measured by, so that silence means the same everywhere. */
const SILENCE_WINDOW_SECONDS = 0.04;

/** What was heard of a capture so far. */
export interface LocalSpeechGateState {
	peakRms: number;
	peakAmplitude: number;
	windowCount: number;
	speechWindowCount: number;
	consecutiveSpeechWindows: number;
	maxConsecutiveSpeechWindows: number;
}
type Figures = Omit<LocalSpeechGateState, "consecutiveSpeechWindows">;
export type LocalSpeechGateDecision =
	| { skip: false; reason: "unavailable" }
	| ({ skip: boolean; reason: "silence" | "insufficient_speech" | "speech_detected" } & Figures);

export const createLocalSpeechGateState = (): LocalSpeechGateState => ({
	peakRms: 0,
	peakAmplitude: 0,
	windowCount: 0,
	speechWindowCount: 0,
	consecutiveSpeechWindows: 0,
	maxConsecutiveSpeechWindows: 0,
});

/** Changes the given state: windows come some twenty times a second. */
export function recordLocalSpeechWindow(
	state: LocalSpeechGateState | null,
	rms: number,
	peak: number,
): LocalSpeechGateState | null {
	if (!state) return null;
	state.windowCount++;
	state.peakRms = Math.max(state.peakRms, rms);
	state.peakAmplitude = Math.max(state.peakAmplitude, peak);
	if (rms < SPEECH_WINDOW_RMS_THRESHOLD || peak < SPEECH_WINDOW_PEAK_THRESHOLD) {
		state.consecutiveSpeechWindows = 0;
		return state;
	}
	state.speechWindowCount++;
	state.consecutiveSpeechWindows++;
	state.maxConsecutiveSpeechWindows = Math.max(
		state.maxConsecutiveSpeechWindows,
		state.consecutiveSpeechWindows,
	);
	return state;
}

/** A gate that could not measure never judges. */
export function getLocalSpeechGateDecision(state: LocalSpeechGateState | null): LocalSpeechGateDecision {
	if (!state || state.windowCount === 0) return { skip: false, reason: "unavailable" };
	const { consecutiveSpeechWindows: _run, ...figures } = state;
	if (state.peakRms < SILENCE_RMS_THRESHOLD) return { skip: true, reason: "silence", ...figures };
	const hasSpeech = state.speechWindowCount > 0 || state.peakRms >= STRONG_SPEECH_RMS_THRESHOLD;
	return { skip: !hasSpeech, reason: hasSpeech ? "speech_detected" : "insufficient_speech", ...figures };
}

/** Only hard silence: a quiet speaker or a distant microphone would lose whole sentences otherwise. */
export const shouldDiscardRecording = (decision: LocalSpeechGateDecision | null): boolean =>
	decision?.skip === true && decision.reason === "silence";

const SAMPLE_BYTES = 2;
const FULL_SCALE = 32_768;
const pcm16Rms = (view: DataView, from: number, to: number): number => {
	let squares = 0;
	for (let index = from; index < to; index++) {
		squares += (view.getInt16(index * SAMPLE_BYTES, true) / FULL_SCALE) ** 2;
	}
	return to > from ? Math.sqrt(squares / (to - from)) : 0;
};
const viewOf = (pcm: Uint8Array) => new DataView(pcm.buffer, pcm.byteOffset, pcm.byteLength);
const countSamples = (pcm: Uint8Array) => Math.floor(pcm.byteLength / SAMPLE_BYTES);

/** Of mono 16-bit samples, like the two below. */
export const computePcm16Rms = (pcm: Uint8Array | null | undefined): number =>
	pcm ? pcm16Rms(viewOf(pcm), 0, countSamples(pcm)) : 0;

/** The loudest window counts: some seconds of quiet speech in a long piece are sound. */
export function peakWindowPcm16Rms(
	pcm: Uint8Array | null | undefined,
	sampleRate = 24_000,
	windowSeconds = SILENCE_WINDOW_SECONDS,
): number {
	if (!pcm) return 0;
	const count = countSamples(pcm);
	const length = Math.max(1, Math.round(sampleRate * windowSeconds));
	const view = viewOf(pcm);
	let loudest = 0;
	for (let start = 0; start < count; start += length) {
		loudest = Math.max(loudest, pcm16Rms(view, start, Math.min(start + length, count)));
	}
	return loudest;
}

export const isSilentPcm16Buffer = (pcm: Uint8Array | null | undefined, sampleRate?: number): boolean =>
	peakWindowPcm16Rms(pcm, sampleRate) < SILENCE_RMS_THRESHOLD;
