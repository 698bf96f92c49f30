import { samplesOf } from "#utils/speech/pcmSamples.ts";
import { MicStretches } from "./spokenOver.ts";

const SAMPLES_PER_MS = 24;
const MAX_SYSTEM_HISTORY_MS = 6000;
/** A slow engine on this computer gives a line so long after it was said: until then it is known who spoke when. */
const MAX_MIC_HISTORY_MS = 90_000;
/** Quieter sound of the microphone needs no look, quieter sound of the computer explains nothing. */
const MIN_RMS = 0.006;
const MIN_SYSTEM_RMS = 0.004;
/** No room is quite silent. */
const MIN_VOICE_RMS = 0.003;
/** So late an echo may come, and how finely its delay is looked for. */
const MAX_LAG_SAMPLES = 500 * SAMPLES_PER_MS;
const LAG_STEP_SAMPLES = 120;
const PARTIAL_WINDOW_MS = 600;
const FINAL_PADDING_MS = 500;
const CHUNK_MUTE_WINDOW_MS = 260;
/** How long a room still sounds. */
const SYSTEM_VAD_TAIL_MS = 300;

interface Gates {
	correlation: number;
	residual: number;
	explained: number;
}
const MUTED: Gates = { correlation: 0.75, residual: 0.32, explained: 0.65 };
const PARTIAL_BLEED: Gates = { correlation: 0.6, residual: 0.45, explained: 0.5 };
const FINAL_BLEED: Gates = { correlation: 0.55, residual: 0.48, explained: 0.45 };
/** While the computer's sound is known to speak. */
const VAD_GATED_BLEED: Gates = { correlation: 0.4, residual: 0.6, explained: 0.35 };
const HIGH_CORRELATION_BLEED = 0.7;

/** What a piece of the microphone's sound is: its user, the loudspeakers, or both at once. */
export type MicState = "clean_local" | "awaiting_reference" | "suspected_render_bleed" | "double_talk";
export interface MicChunkAnalysis {
	timestampMs: number;
	durationMs: number;
	rms: number;
	/** With what the computer played, at the delay that fits best. */
	correlation: number;
	/** The shares of the sound's energy that this leaves, and that it explains. */
	residualRatio: number;
	explainedRatio: number;
	systemRms: number;
	micToSystemRatio: number | null;
	state: MicState;
	/** Nothing in it is worth hearing. */
	shouldMute: boolean;
}
export interface MicSegmentSuppression {
	/** Only the loudspeakers were heard. */
	suppress: boolean;
	reason:
		| "render_bleed"
		| "double_talk"
		| "mixed_signal"
		| "weak_match"
		| "insufficient_signal"
		| "missing_start";
	hasBleedEvidence?: boolean;
	likelyRenderBleed?: boolean;
	systemSpeaking?: boolean;
}
interface SystemSound {
	timestampMs: number;
	samples: Int16Array;
}

/** 1 is full scale. */
const rmsOf = (energy: number, count: number) => (count > 0 ? Math.sqrt(energy / count) / 32_768 : 0);
function energyOf(samples: Int16Array): number {
	let energy = 0;
	for (let index = 0; index < samples.length; index++) energy += samples[index]! ** 2;
	return energy;
}
const meanOf = (entries: readonly MicChunkAnalysis[], read: (entry: MicChunkAnalysis) => number) =>
	entries.reduce((sum, entry) => sum + read(entry), 0) / entries.length;

const passes = (
	{ correlation, residualRatio, explainedRatio }: Omit<Measured, "systemRms">,
	gates: Gates,
): boolean =>
	correlation >= gates.correlation && residualRatio <= gates.residual && explainedRatio >= gates.explained;
const isBleed = (entry: MicChunkAnalysis, gates: Gates): boolean =>
	entry.rms >= MIN_RMS && entry.systemRms >= MIN_SYSTEM_RMS && passes(entry, gates);

type Measured = Pick<MicChunkAnalysis, "correlation" | "residualRatio" | "explainedRatio" | "systemRms">;
const meansOf = (entries: readonly MicChunkAnalysis[]): Measured => ({
	correlation: meanOf(entries, (entry) => entry.correlation),
	residualRatio: meanOf(entries, (entry) => entry.residualRatio),
	explainedRatio: meanOf(entries, (entry) => entry.explainedRatio),
	systemRms: meanOf(entries, (entry) => entry.systemRms),
});
const isEvidence = (means: Measured): boolean =>
	means.correlation >= HIGH_CORRELATION_BLEED || passes(means, PARTIAL_BLEED);

/** The first matching line wins. */
function resolveState(chunk: Measured & Pick<MicChunkAnalysis, "rms" | "micToSystemRatio">): MicState {
	const { rms, systemRms, correlation, explainedRatio, residualRatio, micToSystemRatio: ratio } = chunk;
	if (rms < MIN_RMS || systemRms < MIN_SYSTEM_RMS) return "clean_local";
	if (passes(chunk, PARTIAL_BLEED) && (ratio ?? 0) <= 1.3) return "suspected_render_bleed";
	const hasRest = residualRatio >= 0.2 || (ratio ?? 0) >= 1.16;
	return correlation >= 0.45 && explainedRatio >= 0.3 && hasRest ? "double_talk" : "clean_local";
}

/**
 * With loudspeakers the microphone hears the others, too. This tells from the sound alone whose words they are. Both
 * sides are 16-bit PCM, mono, 24000 samples a second; times are milliseconds of one clock.
 */
export class MeetingEchoLeakDetector {
	private readonly systemHistory: SystemSound[] = [];
	/** Its pieces in which somebody speaks. */
	private readonly systemSpeech: Pick<MicChunkAnalysis, "timestampMs" | "durationMs">[] = [];
	private readonly micHistory: MicChunkAnalysis[] = [];
	/** Of the whole conversation. */
	readonly micStretches = new MicStretches();

	constructor(private readonly now: () => number = Date.now) {}

	/** Whether there is anything that could be heard twice. */
	get hasReference(): boolean {
		return this.systemHistory.length > 0;
	}

	recordSystemChunk(pcm: Uint8Array, timestampMs = this.now()): void {
		const samples = samplesOf(pcm).slice();
		if (samples.length === 0) return;
		this.systemHistory.push({ timestampMs, samples });
		if (rmsOf(energyOf(samples), samples.length) >= MIN_SYSTEM_RMS)
			this.systemSpeech.push({ timestampMs, durationMs: samples.length / SAMPLES_PER_MS });
		this._trimHistory(timestampMs);
	}

	analyzeMicChunk(pcm: Uint8Array, timestampMs = this.now()): MicChunkAnalysis | null {
		const samples = samplesOf(pcm);
		if (samples.length === 0) return null;
		const energy = energyOf(samples);
		const analysis: MicChunkAnalysis = {
			timestampMs,
			durationMs: samples.length / SAMPLES_PER_MS,
			rms: rmsOf(energy, samples.length),
			correlation: 0,
			residualRatio: 1,
			explainedRatio: 0,
			systemRms: 0,
			micToSystemRatio: null,
			state: "clean_local",
			shouldMute: false,
		};
		if (analysis.rms >= MIN_RMS) {
			const played = this._getSystemWindow(samples.length + MAX_LAG_SAMPLES);
			if (played) {
				Object.assign(analysis, findEcho(samples, energy, played));
				if (analysis.systemRms > 0) analysis.micToSystemRatio = analysis.rms / analysis.systemRms;
				analysis.state = resolveState(analysis);
			} else analysis.state = "awaiting_reference";
		}
		if (analysis.rms >= MIN_VOICE_RMS) {
			const to = timestampMs + analysis.durationMs;
			this.micStretches.add({ from: timestampMs, to }, this.isSystemSpeaking(timestampMs, to));
		}
		this.micHistory.push(analysis);
		this._trimHistory(timestampMs);
		analysis.shouldMute = this.shouldMuteMicChunk(analysis);
		return analysis;
	}

	/** Not while its user speaks, too: half a word is worse than an echo. */
	private shouldMuteMicChunk(analysis: MicChunkAnalysis): boolean {
		if (analysis.state !== "suspected_render_bleed") return false;
		const since = analysis.timestampMs - CHUNK_MUTE_WINDOW_MS;
		const isDoubleTalk = this.micHistory.some(
			({ timestampMs, state }) => timestampMs >= since && state === "double_talk",
		);
		return !isDoubleTalk && passes(analysis, MUTED) && (analysis.micToSystemRatio ?? 0) <= 1.25;
	}

	isSystemSpeaking(fromMs: number, toMs = this.now()): boolean {
		return this.systemSpeech.some(
			({ timestampMs, durationMs }) =>
				timestampMs + durationMs >= fromMs - SYSTEM_VAD_TAIL_MS && timestampMs <= toMs + SYSTEM_VAD_TAIL_MS,
		);
	}

	/** Of what the microphone hears at this moment. */
	isMicProbablyRenderBleed(nowMs = this.now()): boolean {
		const recent = this.micHistory.filter(
			({ timestampMs, rms, state }) =>
				nowMs - timestampMs <= PARTIAL_WINDOW_MS && rms >= MIN_RMS && state !== "awaiting_reference",
		);
		const matches = recent.filter((entry) => isBleed(entry, PARTIAL_BLEED));
		const isMost = recent.length >= 3 && matches.length >= Math.ceil(0.8 * recent.length);
		return isMost && isEvidence(meansOf(matches));
	}

	/** Whether words that the microphone gave are the others'. */
	shouldSuppressMicSegment(startedAtMs: number | undefined, endedAtMs = this.now()): MicSegmentSuppression {
		if (!startedAtMs) return { suppress: false, reason: "missing_start" };
		const systemSpeaking = this.isSystemSpeaking(startedAtMs, endedAtMs);
		const considered = this.micHistory.filter(
			({ timestampMs, durationMs, state }) =>
				timestampMs + durationMs >= startedAtMs - FINAL_PADDING_MS &&
				timestampMs <= endedAtMs + FINAL_PADDING_MS &&
				state !== "awaiting_reference",
		);
		if (considered.length < 2) return { suppress: false, reason: "insufficient_signal" };
		const isDoubleTalk = considered.some(({ state }) => state === "double_talk");
		const matches = considered.filter((entry) => isBleed(entry, FINAL_BLEED));
		const means = matches.length > 0 ? meansOf(matches) : null;
		const hasBleedEvidence = means !== null && isEvidence(means);
		const share = matches.length / considered.length;
		const likelyRenderBleed = hasBleedEvidence && share >= (systemSpeaking ? 0.3 : 0.4);
		const found = { hasBleedEvidence, likelyRenderBleed, systemSpeaking };
		if (isDoubleTalk && !likelyRenderBleed) return { suppress: false, reason: "double_talk", ...found };
		if (!means || share < (systemSpeaking ? 0.3 : 0.6))
			return { suppress: false, reason: "mixed_signal", ...found };
		const ratio = meanOf(matches, ({ micToSystemRatio }) => micToSystemRatio ?? 0);
		const isEcho = passes(means, systemSpeaking ? VAD_GATED_BLEED : FINAL_BLEED) && ratio <= 1.35;
		if (isEcho && !isDoubleTalk) return { suppress: true, reason: "render_bleed", ...found };
		return { suppress: false, reason: isDoubleTalk ? "mixed_signal" : "weak_match", ...found };
	}

	private _trimHistory(nowMs: number): void {
		dropBefore(this.systemHistory, nowMs - MAX_SYSTEM_HISTORY_MS);
		dropBefore(this.systemSpeech, nowMs - MAX_MIC_HISTORY_MS);
		dropBefore(this.micHistory, nowMs - MAX_MIC_HISTORY_MS);
	}

	/** What was played last, as if it had never paused; null: too little. */
	private _getSystemWindow(length: number): Int16Array | null {
		const played = new Int16Array(length);
		let missing = length;
		for (let index = this.systemHistory.length - 1; index >= 0 && missing > 0; index--) {
			const { samples } = this.systemHistory[index]!;
			const used = samples.subarray(Math.max(0, samples.length - missing));
			missing -= used.length;
			played.set(used, missing);
		}
		return missing > 0 ? null : played;
	}
}

function dropBefore(history: { timestampMs: number }[], limitMs: number): void {
	const kept = history.findIndex(({ timestampMs }) => timestampMs >= limitMs);
	history.splice(0, kept < 0 ? history.length : kept);
}

/** The delay at which both fit best. What the best scaled copy leaves of the energy follows from the correlation. */
function findEcho(heard: Int16Array, energy: number, played: Int16Array): Measured {
	const count = heard.length;
	let correlation = 0;
	let systemRms = 0;
	for (let lag = 0; lag <= MAX_LAG_SAMPLES; lag += LAG_STEP_SAMPLES) {
		const start = played.length - count - lag;
		let product = 0;
		let playedEnergy = 0;
		for (let index = 0; index < count; index++) {
			const sample = played[start + index]!;
			product += heard[index]! * sample;
			playedEnergy += sample * sample;
		}
		const found = playedEnergy > 0 ? product / Math.sqrt(energy * playedEnergy) : 0;
		if (found <= correlation) continue;
		correlation = found;
		systemRms = rmsOf(playedEnergy, count);
	}
	const explainedRatio = Math.min(1, correlation ** 2);
	return { correlation, residualRatio: 1 - explainedRatio, explainedRatio, systemRms };
}
