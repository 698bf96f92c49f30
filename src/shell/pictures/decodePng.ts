import { inflateSync } from "node:zlib";

const SIGNATURE = Buffer.from("89504e470d0a1a0a", "hex");
/** By the format's number for the kind of colours: grey, red-green-blue, and both with alpha. */
const CHANNELS: Record<number, number> = { 0: 1, 2: 3, 4: 2, 6: 4 };

/** Rows of blue, green, red, alpha; the colours already multiplied by alpha, as X wants them. */
export interface Picture {
	width: number;
	height: number;
	pixels: Buffer;
}

/** Whether the bytes are the beginning of a PNG with something in it. */
export function isPng(png: Uint8Array): boolean {
	const file = Buffer.from(png.buffer, png.byteOffset, png.byteLength);
	if (file.length < 33 || !file.subarray(0, 8).equals(SIGNATURE)) return false;
	return file.readUInt32BE(16) > 0 && file.readUInt32BE(20) > 0;
}

/** Reads what browsers write and icons come in: 8 bits a channel, not interlaced. */
export function decodePng(png: Uint8Array): Picture {
	const file = Buffer.from(png.buffer, png.byteOffset, png.byteLength);
	const [width, height] = [file.readUInt32BE(16), file.readUInt32BE(20)];
	const channels = CHANNELS[file[25] ?? -1];
	if (!isPng(png) || file[24] !== 8 || file[28] !== 0 || !channels)
		throw new Error("Only PNG pictures with eight bits a channel, not interlaced, can be shown");
	const packed: Buffer[] = [];
	for (let at = 8; at + 8 <= file.length; ) {
		const length = file.readUInt32BE(at);
		if (file.toString("latin1", at + 4, at + 8) === "IDAT")
			packed.push(file.subarray(at + 8, at + 8 + length));
		at += length + 12;
	}
	const rows = inflateSync(Buffer.concat(packed));
	if (rows.length < height * (width * channels + 1)) throw new Error("The PNG picture is incomplete");
	unfilter(rows, width * channels, height, channels);
	return { width, height, pixels: premultiply(rows, width, height, channels) };
}

/** Each row starts with the number of the rule by which it was predicted from its left and upper neighbours. */
function unfilter(rows: Buffer, rowLength: number, height: number, channels: number): void {
	const above = (at: number) => (at > rowLength ? (rows[at - rowLength - 1] ?? 0) : 0);
	for (let y = 0; y < height; y++) {
		const start = y * (rowLength + 1) + 1;
		const rule = rows[start - 1];
		if (rule === 0) continue;
		for (let i = 0; i < rowLength; i++) {
			const at = start + i;
			const left = i >= channels ? (rows[at - channels] ?? 0) : 0;
			const value = rows[at] ?? 0;
			if (rule === 1) rows[at] = value + left;
			else if (rule === 2) rows[at] = value + above(at);
			else if (rule === 3) rows[at] = value + ((left + above(at)) >> 1);
			else rows[at] = value + nearest(left, above(at), i >= channels ? above(at - channels) : 0);
		}
	}
}

/** The neighbour that is closest to left + upper - corner. */
function nearest(left: number, upper: number, corner: number): number {
	const toLeft = Math.abs(upper - corner);
	const toUpper = Math.abs(left - corner);
	const toCorner = Math.abs(left + upper - 2 * corner);
	if (toLeft <= toUpper && toLeft <= toCorner) return left;
	return toUpper <= toCorner ? upper : corner;
}

function premultiply(rows: Buffer, width: number, height: number, channels: number): Buffer {
	const hasAlpha = channels % 2 === 0;
	const [green, blue] = channels > 2 ? [1, 2] : [0, 0];
	const pixels = Buffer.allocUnsafe(width * height * 4);
	let to = 0;
	for (let y = 0; y < height; y++) {
		let from = y * (width * channels + 1) + 1;
		for (let x = 0; x < width; x++, from += channels, to += 4) {
			const alpha = hasAlpha ? (rows[from + channels - 1] ?? 0) : 255;
			pixels[to] = ((rows[from + blue] ?? 0) * alpha + 127) / 255;
			pixels[to + 1] = ((rows[from + green] ?? 0) * alpha + 127) / 255;
			pixels[to + 2] = ((rows[from] ?? 0) * alpha + 127) / 255;
			pixels[to + 3] = alpha;
		}
	}
	return pixels;
}
