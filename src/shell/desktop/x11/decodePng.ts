import { inflateSync } from "node:zlib";

/** Rows of blue, green, red, alpha; the colours already multiplied by alpha, as X wants them. */
export interface Picture {
	width: number;
	height: number;
	pixels: Buffer;
}

/** Reads what browsers write: 8 bits a channel, with or without alpha, not interlaced. */
export function decodePng(png: Uint8Array): Picture {
	const file = Buffer.from(png.buffer, png.byteOffset, png.byteLength);
	const [width, height] = [file.readUInt32BE(16), file.readUInt32BE(20)];
	const [depth, colourType, interlace] = [file[24], file[25], file[28]];
	if (depth !== 8 || (colourType !== 6 && colourType !== 2) || interlace !== 0)
		throw new Error("Only true-colour PNG pictures can be shown");
	const packed: Buffer[] = [];
	for (let at = 8; at + 8 <= file.length; ) {
		const length = file.readUInt32BE(at);
		if (file.toString("latin1", at + 4, at + 8) === "IDAT")
			packed.push(file.subarray(at + 8, at + 8 + length));
		at += length + 12;
	}
	const channels = colourType === 6 ? 4 : 3;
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
	const pixels = Buffer.allocUnsafe(width * height * 4);
	let to = 0;
	for (let y = 0; y < height; y++) {
		let from = y * (width * channels + 1) + 1;
		for (let x = 0; x < width; x++, from += channels, to += 4) {
			const alpha = channels === 4 ? (rows[from + 3] ?? 0) : 255;
			pixels[to] = ((rows[from + 2] ?? 0) * alpha + 127) / 255;
			pixels[to + 1] = ((rows[from + 1] ?? 0) * alpha + 127) / 255;
			pixels[to + 2] = ((rows[from] ?? 0) * alpha + 127) / 255;
			pixels[to + 3] = alpha;
		}
	}
	return pixels;
}
