/** So many are measured at once. */
export const WINDOW_SAMPLES = 2048;

/**
 * Runs on the browser's audio thread, which takes a module of its own. "pcm-streaming-processor" hands over 16-bit
 * frames of 800 samples, and on "stop" the rest and the word "flushed"; "speech-gate-processor" tells how loud every
 * `WINDOW_SAMPLES` were, until "stop". Neither touches a frame once it is posted: its bytes change hands without a copy.
 */
export const CAPTURE_WORKLETS = `
class PCMStreamingProcessor extends AudioWorkletProcessor {
	constructor() {
		super();
		this.frame = new Int16Array(800);
		this.filled = 0;
		this.isStopped = false;
		this.port.onmessage = ({ data }) => {
			if (data !== "stop") return;
			if (this.filled > 0) this.post(this.frame.slice(0, this.filled));
			this.filled = 0;
			this.port.postMessage("flushed");
			this.isStopped = true;
		};
	}
	post(frame) {
		this.port.postMessage(frame.buffer, [frame.buffer]);
	}
	process([input]) {
		if (this.isStopped) return false;
		for (const sample of input?.[0] ?? []) {
			const held = Math.max(-1, Math.min(1, sample));
			this.frame[this.filled++] = held < 0 ? held * 32768 : held * 32767;
			if (this.filled < this.frame.length) continue;
			this.post(this.frame);
			this.frame = new Int16Array(800);
			this.filled = 0;
		}
		return true;
	}
}
class SpeechGateProcessor extends AudioWorkletProcessor {
	constructor() {
		super();
		this.squares = 0;
		this.peak = 0;
		this.count = 0;
		this.isStopped = false;
		this.port.onmessage = () => {
			this.isStopped = true;
		};
	}
	process([input]) {
		if (this.isStopped) return false;
		for (const sample of input?.[0] ?? []) {
			this.squares += sample * sample;
			this.peak = Math.max(this.peak, Math.abs(sample));
			if (++this.count < ${WINDOW_SAMPLES}) continue;
			this.port.postMessage({ rms: Math.sqrt(this.squares / this.count), peak: this.peak });
			this.squares = this.peak = this.count = 0;
		}
		return true;
	}
}
registerProcessor("pcm-streaming-processor", PCMStreamingProcessor);
registerProcessor("speech-gate-processor", SpeechGateProcessor);
`;

let address: string | undefined;
/** Every audio context of this window loads the same module. */
export function getWorkletBlobUrl(): string {
	address ??= URL.createObjectURL(new Blob([CAPTURE_WORKLETS], { type: "text/javascript" }));
	return address;
}
