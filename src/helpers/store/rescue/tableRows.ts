import type { DamagedFile } from "./damagedFile.ts";

export type Value = string | bigint | number | Buffer | null;
export interface Row {
	id: bigint;
	/** Shorter than the table is wide when columns came later, or when the end of the row is lost. */
	values: Value[];
}

const INNER = 5;
const LEAF = 13;
const kindOf = (page: Buffer, number: number) => page[startOf(number)];
/** The first page begins with the file's own header. */
const startOf = (number: number) => (number === 1 ? 100 : 0);

/** Big-endian, seven bits a byte; the ninth byte counts whole. */
function readNumber(bytes: Buffer, at: number): { value: bigint; end: number } {
	let value = 0n;
	for (let index = 0; index < 8; index++) {
		const byte = bytes.readUInt8(at + index);
		value = (value << 7n) | BigInt(byte & 0x7f);
		if (byte < 0x80) return { value, end: at + index + 1 };
	}
	return { value: BigInt.asIntN(64, (value << 8n) | BigInt(bytes.readUInt8(at + 8))), end: at + 9 };
}

const cellsOf = (page: Buffer, number: number): number[] => {
	const start = startOf(number);
	const first = start + (page[start] === INNER ? 12 : 8);
	const count = Math.min(page.readUInt16BE(start + 3), (page.length - first) >> 1);
	return Array.from({ length: count }, (_, index) => page.readUInt16BE(first + 2 * index));
};

/** Null for what can't be read. */
function attempt<T>(read: () => T): T | null {
	try {
		return read();
	} catch (error) {
		if (error instanceof RangeError) return null; // it leads out of its page
		throw error;
	}
}

/** The tables of a damaged file. Each page is used once: what hangs together is read first, the rest is found alone. */
export class TableRows {
	private readonly used = new Set<number>();

	constructor(private readonly file: DamagedFile) {}

	/** All rows below a page. */
	*below(number: number): Generator<Row> {
		// A damaged entry names anything as its page.
		if (!Number.isInteger(number) || number < 1 || number > this.file.pageCount) return;
		if (this.used.has(number)) return;
		const page = this.file.page(number);
		const kind = kindOf(page, number);
		if (kind !== INNER && kind !== LEAF) return;
		this.used.add(number);
		if (kind === INNER) for (const child of this._childrenOf(page, number)) yield* this.below(child);
		else
			for (const cell of cellsOf(page, number)) {
				const row = attempt(() => this._readRow(page, cell));
				if (row) yield row;
			}
	}

	/** Rows that nothing leads to any more, each group of one table. */
	*lost(): Generator<Generator<Row>> {
		this._skipFreePages();
		const kinds = new Map<number, number>();
		const children = new Set<number>();
		for (let number = 1; number <= this.file.pageCount; number++) {
			if (this.used.has(number)) continue;
			const page = this.file.page(number);
			const kind = kindOf(page, number);
			if (kind !== INNER && kind !== LEAF) continue;
			kinds.set(number, kind);
			if (kind === INNER) for (const child of this._childrenOf(page, number)) children.add(child);
		}
		const tops = [...kinds.keys()].filter((number) => !children.has(number));
		// A leaf on its own can be an older copy of one that still hangs somewhere.
		for (const kind of [INNER, LEAF])
			for (const top of tops) if (kinds.get(top) === kind) yield this.below(top);
	}

	private _childrenOf(page: Buffer, number: number): number[] {
		const cells = cellsOf(page, number).map((cell) => attempt(() => page.readUInt32BE(cell)) ?? 0);
		return [...cells, page.readUInt32BE(startOf(number) + 8)];
	}

	/** They hold what was deleted. */
	private _skipFreePages(): void {
		const { pageCount } = this.file;
		let trunk = this.file.page(1).readUInt32BE(32);
		while (trunk > 0 && trunk <= pageCount && !this.used.has(trunk)) {
			this.used.add(trunk);
			const page = this.file.page(trunk);
			const count = Math.min(page.readUInt32BE(4), (page.length >> 2) - 2);
			for (let index = 0; index < count; index++) this.used.add(page.readUInt32BE(8 + 4 * index));
			trunk = page.readUInt32BE(0);
		}
	}

	private _readRow(page: Buffer, cell: number): Row {
		const size = readNumber(page, cell);
		const id = readNumber(page, size.end);
		return { id: id.value, values: readValues(this._readAll(page, id.end, Number(size.value))) };
	}

	/** A long row goes on in other pages, each of which names the next. */
	private _readAll(page: Buffer, start: number, size: number): Buffer {
		const { usable, pageCount } = this.file;
		const [most, least] = [usable - 35, Math.floor(((usable - 12) * 32) / 255) - 23];
		if (size <= most) return page.subarray(start, start + size);
		const wanted = least + ((size - least) % (usable - 4));
		const here = wanted <= most ? wanted : least;
		const parts = [page.subarray(start, start + here)];
		let next = page.readUInt32BE(start + here);
		for (let left = size - here; left > 0 && next > 0 && next <= pageCount; left -= usable - 4) {
			const more = this.file.page(next);
			parts.push(more.subarray(4, 4 + Math.min(left, usable - 4)));
			next = more.readUInt32BE(0);
		}
		return Buffer.concat(parts);
	}
}

const INTEGER_SIZES = [0, 1, 2, 3, 4, 6, 8];

function readValues(bytes: Buffer): Value[] {
	const header = readNumber(bytes, 0);
	const values: Value[] = [];
	let at = Number(header.value);
	for (let next = header.end; next < Number(header.value) && at <= bytes.length; ) {
		const { value, end } = readNumber(bytes, next);
		const kind = Number(value);
		const size = kind >= 12 ? (kind - 12) >> 1 : kind === 7 ? 8 : (INTEGER_SIZES[kind] ?? 0);
		const isCut = at + size > bytes.length;
		if (isCut && kind < 12) break;
		values.push(readValue(kind, bytes.subarray(at, at + size)));
		at += size;
		next = end;
	}
	return values;
}

function readValue(kind: number, bytes: Buffer): Value {
	if (kind >= 12) return kind % 2 === 0 ? Buffer.from(bytes) : bytes.toString();
	if (kind === 7) return bytes.readDoubleBE(0);
	if (kind === 8 || kind === 9) return BigInt(kind - 8);
	if (kind === 0 || bytes.length === 0) return null;
	return BigInt.asIntN(8 * bytes.length, BigInt(`0x${bytes.toString("hex")}`));
}
