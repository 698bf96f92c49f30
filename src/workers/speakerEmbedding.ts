import type { InferenceSession } from "onnxruntime-web";
import { computeFbank, FILTERBANK_BANDS } from "#utils/chat/filterbank.ts";
import { loadRuntime, openModel } from "./openModel.ts";

/** The last eight seconds. */
const MAX_SAMPLES = 128_000;

/** Voices as numbers: near each other when one person speaks. */
export class SpeakerEmbedding {
	private session: InferenceSession | null = null;

	get isLoaded(): boolean {
		return this.session !== null;
	}

	async load(modelPath: string): Promise<void> {
		this.session ??= await openModel(modelPath);
	}

	/** null when there is too little to hear. */
	async extract(samples: ArrayBuffer): Promise<number[] | null> {
		const { session } = this;
		if (!session) throw new Error("speaker session not loaded");
		const { frames, features } = computeFbank(new Float32Array(samples).subarray(-MAX_SAMPLES));
		if (frames === 0) return null;
		const { Tensor } = await loadRuntime();
		const input = new Tensor("float32", features, [1, frames, FILTERBANK_BANDS]);
		const output = await session.run({ [session.inputNames[0] ?? ""]: input });
		const embedding = await output[session.outputNames[0] ?? ""]?.getData();
		return Array.from(embedding as Float32Array);
	}
}
