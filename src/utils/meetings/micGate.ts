import { samplesOf } from "#utils/speech/pcmSamples.ts";

const FULL_SCALE = 32_767;
/** Quieter than any voice. */
const SILENCE = { rms: 0.0015, peak: 0.05 };
/** As quiet as loudspeakers sound in the microphone beside them. */
const BLEED = { rms: 0.018, peak: 0.07 };

interface Level {
	rms: number;
	peak: number;
}

export function levelOf(pcm: Uint8Array): Level {
	const samples = samplesOf(pcm);
	let squares = 0;
	let peak = 0;
	for (let index = 0; index < samples.length; index++) {
		const value = samples[index]!;
		squares += value * value;
		peak = Math.max(peak, Math.abs(value));
	}
	return { rms: Math.sqrt(squares / Math.max(1, samples.length)) / FULL_SCALE, peak: peak / FULL_SCALE };
}

const isBelow = (level: Level, limit: Level) => level.rms < limit.rms && level.peak < limit.peak;

/** Whether a piece of the microphone's sound is better replaced by silence. A user who sits far away is as quiet as an echo. */
export const isMicGated = (level: Level, isEcho: boolean): boolean =>
	isBelow(level, SILENCE) || (isEcho && isBelow(level, BLEED));
