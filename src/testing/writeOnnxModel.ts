import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";

const DIMENSIONS = 384;
const [FLOAT, INT64] = [1, 7];

const varint = (value: number): Buffer =>
	value < 128 ? Buffer.of(value) : Buffer.concat([Buffer.of((value & 127) | 128), varint(value >>> 7)]);
type Field = number | string | Buffer;
const message = (...fields: [number: number, value: Field][]): Buffer =>
	Buffer.concat(
		fields.map(([number, value]) => {
			if (typeof value === "number") return Buffer.concat([varint(number << 3), varint(value)]);
			const bytes = Buffer.from(value as string);
			return Buffer.concat([varint((number << 3) | 2), varint(bytes.length), bytes]);
		}),
	);

/** A size that a model leaves open has a name. */
const value = (name: string, type: number, sizes: (number | string)[]): Buffer => {
	const shape = message(
		...sizes.map((size): [number, Buffer] => [1, message([typeof size === "number" ? 1 : 2, size])]),
	);
	return message([1, name], [2, message([1, message([1, type], [2, shape])])]);
};
/** A model of a single step. */
function writeModel(
	path: string,
	step: { type: string; inputs: string[]; table?: Buffer; given: Buffer[]; output: [string, Buffer] },
): void {
	const [name, output] = step.output;
	const inputs = step.inputs.map((input): [number, string] => [1, input]);
	const graph = message(
		[1, message(...inputs, [2, name], [4, step.type])],
		[2, "graph"],
		...(step.table ? ([[5, step.table]] as [number, Buffer][]) : []),
		...step.given.map((given): [number, Buffer] => [11, given]),
		[12, output],
	);
	writeFileSync(path, message([1, 8], [7, graph], [8, message([1, ""], [2, 13])]));
}

/** A text model that knows a few words: those of one line mean the same. */
export function writeTextModel(folder: string, meanings: string[][]): void {
	const tokens = ["[CLS]", "[SEP]", "[UNK]", ...meanings.flat()];
	const table = new Float32Array(tokens.length * DIMENSIONS);
	for (const [at, token] of tokens.entries()) {
		const meaning = meanings.findIndex((words) => words.includes(token));
		if (meaning >= 0) table[at * DIMENSIONS + meaning] = 1;
	}
	const words = ["input_ids", "attention_mask", "token_type_ids"];
	mkdirSync(folder, { recursive: true });
	writeModel(join(folder, "model.onnx"), {
		type: "Gather",
		inputs: ["table", "input_ids"],
		table: message(
			[1, tokens.length],
			[1, DIMENSIONS],
			[2, FLOAT],
			[8, "table"],
			[9, Buffer.from(table.buffer)],
		),
		given: words.map((name) => value(name, INT64, [1, "n"])),
		output: ["last_hidden_state", value("last_hidden_state", FLOAT, [1, "n", DIMENSIONS])],
	});
	const vocab = Object.fromEntries(tokens.map((token, id) => [token, id]));
	writeFileSync(join(folder, "tokenizer.json"), JSON.stringify({ model: { vocab } }));
}

/** A voice model that answers how loud it was on the whole. */
export const writeVoiceModel = (path: string): void =>
	writeModel(path, {
		type: "ReduceMean",
		inputs: ["speech"],
		given: [value("speech", FLOAT, [1, "frames", 80])],
		output: ["voice", value("voice", FLOAT, [1, 1, 1])],
	});
