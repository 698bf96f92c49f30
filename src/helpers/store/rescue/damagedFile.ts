import { closeSync, existsSync, openSync, readFileSync, readSync, statSync } from "node:fs";

const MAGIC = "SQLite format 3\0";
const USUAL_PAGE_SIZE = 4096;
const WAL_HEADER = 32;
const FRAME_HEADER = 24;
const WAL_MAGIC = 0x377f0682;

/** The pages of an SQLite file as they lie on the disk, whatever is wrong with others. Nothing is ever written to it. */
export class DamagedFile {
	readonly pageSize: number;
	/** What a page holds without the bytes that are reserved at its end. */
	readonly usable: number;
	readonly pageCount: number;
	private readonly descriptor: number;
	/** Newer versions, which SQLite had not moved into the file yet. */
	private readonly newer: Map<number, Buffer>;

	constructor(path: string) {
		this.descriptor = openSync(path, "r");
		const header = Buffer.alloc(100);
		readSync(this.descriptor, header, 0, header.length, 0);
		const isIntact = header.toString("latin1", 0, MAGIC.length) === MAGIC;
		const size = isIntact ? header.readUInt16BE(16) || USUAL_PAGE_SIZE : USUAL_PAGE_SIZE;
		this.pageSize = size === 1 ? 65_536 : size;
		this.usable = this.pageSize - (isIntact ? (header[20] ?? 0) : 0);
		this.newer = existsSync(`${path}-wal`) ? readLog(readFileSync(`${path}-wal`), this.pageSize) : new Map();
		const own = Math.ceil(statSync(path).size / this.pageSize);
		this.pageCount = [...this.newer.keys()].reduce((most, number) => Math.max(most, number), own);
	}

	/** Counted from 1. What is missing at the end of the file reads as zeros. */
	page(number: number): Buffer {
		const newer = this.newer.get(number);
		if (newer) return newer;
		const page = Buffer.alloc(this.pageSize);
		readSync(this.descriptor, page, 0, page.length, (number - 1) * this.pageSize);
		return page;
	}

	close(): void {
		closeSync(this.descriptor);
	}
}

/** The pages of all transactions that were written completely. */
function readLog(log: Buffer, pageSize: number): Map<number, Buffer> {
	const [committed, open] = [new Map<number, Buffer>(), new Map<number, Buffer>()];
	if (log.length < WAL_HEADER || (log.readUInt32BE(0) & ~1) >>> 0 !== WAL_MAGIC) return committed;
	const readNumber = (log.readUInt32BE(0) & 1 ? log.readUInt32BE : log.readUInt32LE).bind(log);
	let [first, second] = [0, 0];
	const add = (from: number, to: number) => {
		for (let at = from; at < to; at += 8) {
			first = (first + readNumber(at) + second) >>> 0;
			second = (second + readNumber(at + 4) + first) >>> 0;
		}
	};
	const isSound = (at: number) => log.readUInt32BE(at) === first && log.readUInt32BE(at + 4) === second;
	add(0, 24);
	const frameSize = FRAME_HEADER + pageSize;
	if (!isSound(24)) return committed;
	for (let at = WAL_HEADER; at + frameSize <= log.length; at += frameSize) {
		add(at, at + 8);
		add(at + FRAME_HEADER, at + frameSize);
		const isSameRound = log.compare(log, 16, 24, at + 8, at + 16) === 0;
		if (!isSameRound || !isSound(at + 16)) break;
		open.set(log.readUInt32BE(at), log.subarray(at + FRAME_HEADER, at + frameSize));
		if (log.readUInt32BE(at + 4) === 0) continue; // the transaction goes on
		for (const [number, page] of open) committed.set(number, page);
		open.clear();
	}
	return committed;
}
