/*
 * Plays a matrix of levels as a chord of 2.5 seconds, with one oscillator for each band. Each tone
 * runs through its own gain, which follows the levels of the band, then through a shared lowpass
 * filter and a master gain that fades the whole in and out. Everything is scheduled ahead on the
 * audio clock, so no timer runs meanwhile. The caller has to call stop even after the tones have
 * run out, since that is what closes the context.
 */
import { logger } from "#renderer/app/logger.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

export const SIGNATURE_SECONDS = 2.5;
const [LOWEST_HZ, HIGHEST_HZ, FILTER_HZ] = [150, 4000, 3500];
const [VOLUME, TONE_VOLUME] = [0.15, 0.08];
const [FADE_IN, FADE_OUT] = [0.08, 0.15];
/** Hundredths of a semitone: a chord of exact tones sounds dead. */
const DETUNE_CENTS = 2;

/** A tone for each band, as loud as the picture is bright. Null where nothing can sound. */
export function playSignature(signature: readonly number[][]): { stop(): void } | null {
	let context: AudioContext | undefined;
	try {
		context = new AudioContext();
		return play(context, signature);
	} catch (error) {
		logger.debug("The audio signature stays silent", errorMessage(error), "referral");
		void context?.close().catch(() => {}); // it may never have opened
		return null;
	}
}

function play(context: AudioContext, signature: readonly number[][]): { stop(): void } {
	context.resume().catch(() => {}); // then it is silent
	const start = context.currentTime;
	const end = start + SIGNATURE_SECONDS;
	const filter = new BiquadFilterNode(context, { type: "lowpass", frequency: FILTER_HZ, Q: 0.7 });
	const master = new GainNode(context, { gain: 0 });
	filter.connect(master).connect(context.destination);
	master.gain.setValueAtTime(0, start);
	master.gain.linearRampToValueAtTime(VOLUME, start + FADE_IN);
	// Pins the volume until the fade begins. Without it the ramp to 0 would start right after the
	// fade in and stretch over the whole sound.
	master.gain.setValueAtTime(VOLUME, end - FADE_OUT);
	master.gain.linearRampToValueAtTime(0, end);

	const tones = signature.map((levels, band) => {
		// Equal ratios between bands sound like equal steps: band 0 is at 150 Hz, the last at
		// 4000, and one halfway at about 775. It takes at least two bands, as it divides by their
		// number less one.
		const frequency = LOWEST_HZ * (HIGHEST_HZ / LOWEST_HZ) ** (band / (signature.length - 1));
		const tone = new OscillatorNode(context, { frequency, detune: DETUNE_CENTS * (2 * Math.random() - 1) });
		const loudness = new GainNode(context, { gain: 0 });
		tone.connect(loudness).connect(filter);
		const { gain } = loudness;
		gain.setValueAtTime(0, start);
		// The levels are spread evenly: of 11, number 5 falls at 1.25 seconds. A ramp to NaN or
		// infinity would throw, so such a level is passed over and the ramp runs on to the next.
		for (const [step, level] of levels.entries())
			if (Number.isFinite(level))
				gain.linearRampToValueAtTime(
					TONE_VOLUME * level,
					start + (SIGNATURE_SECONDS * step) / (levels.length - 1),
				);
		gain.linearRampToValueAtTime(0, end);
		tone.start(start);
		tone.stop(end);
		return tone;
	});
	return {
		stop: () => {
			for (const tone of tones) tone.stop();
			context.close().catch(() => {}); // it is closed already
		},
	};
}
