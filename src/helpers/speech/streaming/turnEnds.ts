import { isSilentPcm16Buffer } from "#utils/dictation/localSpeechGate.ts";

const PAUSE_MS = 600;
/** Without a pause for so long, there is noise. */
const LONGEST_MS = 30_000;

interface EndedTurn {
	/** By the clock. */
	startedAt: number;
	/** With the pause behind it. */
	ms: number;
}
/** Says when a turn is over, for a service that doesn't listen for pauses itself. */
export function createTurnEnds(sampleRate: number): (pcm: Uint8Array) => EndedTurn | null {
	let begun: (EndedTurn & { quietMs: number }) | null = null;
	return (pcm) => {
		const ms = (pcm.length * 1000) / (2 * sampleRate);
		const isQuiet = isSilentPcm16Buffer(pcm, sampleRate);
		if (!isQuiet) begun ??= { startedAt: Date.now(), ms: 0, quietMs: 0 };
		if (!begun) return null;
		begun.ms += ms;
		begun.quietMs = isQuiet ? begun.quietMs + ms : 0;
		if (begun.quietMs < PAUSE_MS && begun.ms < LONGEST_MS) return null;
		const ended = begun;
		begun = null;
		return ended;
	};
}
