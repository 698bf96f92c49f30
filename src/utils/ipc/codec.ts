/**
 * Values between a window and the main process, as text that both ends can carry.
 * JSON alone would turn `undefined` into null and `Infinity` into nothing, and has no bytes.
 */
const MARK = "$";
/** Like the list that every message is, it can't be taken for base64. */
const END_OF_BYTES = ".";
/** 256 KB as base64: a bigger piece would hold up the browser's pipe for everybody else. */
const PIECE_BYTES = 192 * 1024;

export interface Base64 {
	encode(bytes: Uint8Array): string;
	decode(text: string): Uint8Array;
}

/**
 * One message as the texts to send, in order: byte arrays first, cut into pieces, then the message that refers to them.
 * Each text can leave before the next one is made. Functions arrive as undefined, class instances as plain records.
 */
export function* encodeMessage(message: unknown[], base64: Base64): Generator<string> {
	const arrays: Uint8Array[] = [];
	const text = JSON.stringify(pack(message, arrays));
	for (const bytes of arrays) {
		for (let at = 0; at < bytes.length; at += PIECE_BYTES) {
			yield base64.encode(bytes.subarray(at, at + PIECE_BYTES));
		}
		yield END_OF_BYTES;
	}
	yield text;
}

function pack(value: unknown, arrays: Uint8Array[]): unknown {
	switch (typeof value) {
		case "undefined":
		case "function":
		case "symbol":
			return { [MARK]: "undefined" };
		case "number":
			return Number.isFinite(value) ? value : { [MARK]: "number", of: String(value) };
		case "string":
		case "boolean":
		case "bigint":
			return value;
		case "object":
			break;
	}
	if (value === null) return null;
	if (value instanceof ArrayBuffer) {
		return { [MARK]: "bytes", of: arrays.push(new Uint8Array(value)) - 1 };
	}
	if (ArrayBuffer.isView(value)) {
		const bytes = new Uint8Array(value.buffer, value.byteOffset, value.byteLength);
		return { [MARK]: "bytes", of: arrays.push(bytes) - 1 };
	}
	if ("toJSON" in value && typeof value.toJSON === "function") return pack(value.toJSON(), arrays);
	const packed = packItems(value as Record<string, unknown>, arrays);
	return MARK in value && !Array.isArray(value) ? { [MARK]: "record", of: packed } : packed;
}

/** Most values are plain: only where something had to be packed is a copy made. */
function packItems(items: Record<string, unknown>, arrays: Uint8Array[]): object {
	let packed = items;
	for (const key of Array.isArray(items) ? items.keys() : Object.keys(items)) {
		const item = items[key];
		const packedItem = pack(item, arrays);
		if (packedItem === item) continue;
		if (packed === items) packed = (Array.isArray(items) ? [...items] : { ...items }) as typeof items;
		packed[key] = packedItem;
	}
	return packed;
}

/** Joins the texts of one direction, which must come in the order in which they were sent. */
export class MessageReader {
	private pieces: Uint8Array[] = [];
	private arrays: Uint8Array[] = [];

	constructor(private readonly base64: Base64) {}

	/** Null until the last text of a message has come. */
	read(packet: string): { message: unknown[] } | null {
		if (packet === END_OF_BYTES) {
			this.arrays.push(join(this.pieces));
			this.pieces = [];
			return null;
		}
		if (!packet.startsWith("[")) {
			this.pieces.push(this.base64.decode(packet));
			return null;
		}
		const arrays = this.arrays;
		this.arrays = [];
		const value = JSON.parse(packet) as unknown[];
		return { message: packet.includes(`"${MARK}":`) ? (unpackItems(value, arrays) as unknown[]) : value };
	}
}

function join(pieces: Uint8Array[]): Uint8Array {
	const [first] = pieces;
	if (first && pieces.length === 1) return first;
	const whole = new Uint8Array(pieces.reduce((sum, piece) => sum + piece.length, 0));
	let at = 0;
	for (const piece of pieces) {
		whole.set(piece, at);
		at += piece.length;
	}
	return whole;
}

/** Works in place: assigning to a fresh record would let a key named `__proto__` change what the record is. */
function unpack(value: unknown, arrays: Uint8Array[]): unknown {
	if (typeof value !== "object" || value === null) return value;
	const record = value as Record<string, unknown>;
	switch (Array.isArray(value) ? undefined : record[MARK]) {
		case "undefined":
			return undefined;
		case "number":
			return Number(record.of);
		case "bytes":
			return arrays[record.of as number];
		case "record":
			return unpackItems(record.of as object, arrays);
		default:
			return unpackItems(record, arrays);
	}
}

function unpackItems(items: object, arrays: Uint8Array[]): unknown {
	const record = items as Record<string, unknown>;
	for (const key of Object.keys(record)) record[key] = unpack(record[key], arrays);
	return record;
}
