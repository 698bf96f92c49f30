import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { InferenceSession } from "onnxruntime-web";
import { buildTextTokenizer, type TextTokenizer, tokenizeText } from "#utils/chat/wordPiece.ts";
import { loadRuntime, openModel } from "./openModel.ts";

const DIMENSIONS = 384;

/** Sentences as numbers: near each other when they mean nearly the same. */
export class TextEmbedding {
	private model: { session: InferenceSession; tokenizer: TextTokenizer } | null = null;

	get isLoaded(): boolean {
		return this.model !== null;
	}

	async load(folder: string): Promise<void> {
		if (this.model) return;
		const file = await readFile(join(folder, "tokenizer.json"), "utf8");
		const { vocab } = (JSON.parse(file) as { model: { vocab: Record<string, number> } }).model;
		const tokenizer = buildTextTokenizer(vocab);
		this.model = { tokenizer, session: await openModel(join(folder, "model.onnx")) };
	}

	async embed(text: string): Promise<number[]> {
		if (!this.model) throw new Error("text session not loaded");
		const { session, tokenizer } = this.model;
		const ids = tokenizeText(text, tokenizer);
		const { Tensor } = await loadRuntime();
		const tensor = (values: number[]) =>
			new Tensor("int64", BigInt64Array.from(values, BigInt), [1, ids.length]);
		const output = await session.run({
			input_ids: tensor(ids),
			attention_mask: tensor(ids.map(() => 1)),
			token_type_ids: tensor(ids.map(() => 0)),
		});
		const states = output.last_hidden_state ?? output.output_0;
		return meanPoolAndNormalize((await states?.getData()) as Float32Array, ids.length);
	}
}

function meanPoolAndNormalize(states: Float32Array, rows: number): number[] {
	const mean = Array.from({ length: DIMENSIONS }, () => 0);
	for (const [at, value] of states.entries()) mean[at % DIMENSIONS]! += value / rows;
	const length = Math.hypot(...mean);
	return length > 0 ? mean.map((value) => value / length) : mean;
}
