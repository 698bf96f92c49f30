/*
 * Decodes PNG icons and scales them for the tray. `readPng` lets `pngSize` check the header, joins
 * and inflates the image data, has `unfilter` restore the rows and widens each pixel to four
 * bytes. `toArgbIcon` takes that result and averages it down, or repeats pixels, to a square.
 * Nothing is kept between calls, and the input bytes are only read.
 */
import { inflateSync } from "node:zlib";

/** Rows of red, green, blue, alpha. */
export interface Pixels {
	width: number;
	height: number;
	rgba: Uint8Array;
}
const SIGNATURE = Buffer.from("89504e470d0a1a0a", "hex");
/**
 * Samples per pixel for each PNG colour type; a palette image (3) has one, the index.
 */
const CHANNELS: Record<number, number> = { 0: 1, 2: 3, 3: 1, 4: 2, 6: 4 };

/** Width and height of a PNG, or null for bytes that are none. */
export function pngSize(png: Uint8Array): { width: number; height: number } | null {
	// A view on the same memory. The offset matters, as the array may be a slice of a larger
	// buffer.
	const bytes = Buffer.from(png.buffer, png.byteOffset, png.byteLength);
	// The signature's 8 bytes and the 25 of the header chunk make 33, so the fixed offsets read
	// from the header exist.
	if (bytes.length < 33 || !bytes.subarray(0, 8).equals(SIGNATURE)) return null;
	const size = { width: bytes.readUInt32BE(16), height: bytes.readUInt32BE(20) };
	return size.width > 0 && size.height > 0 ? size : null;
}

/** Reads the PNGs that icons come in: eight bits a channel, not interlaced. */
export function readPng(png: Uint8Array): Pixels {
	const size = pngSize(png);
	const bytes = Buffer.from(png.buffer, png.byteOffset, png.byteLength);
	const channels = CHANNELS[bytes[25] ?? -1];
	// Bytes 24, 25 and 28 hold bit depth, colour type and interlacing.
	if (!size || bytes[24] !== 8 || bytes[28] !== 0 || !channels) {
		throw new Error("The icon must be a PNG with eight bits a channel, not interlaced");
	}
	const chunks = new Map<string, Buffer[]>();
	// Length, type and checksum take 12 bytes around the data: the header chunk at 8 holds 13, so
	// the next one starts at 33.
	for (let at = 8; at + 12 <= bytes.length; at += 12 + bytes.readUInt32BE(at)) {
		const type = bytes.toString("latin1", at + 4, at + 8);
		// Image data may be split over several chunks that form one compressed stream, so they are
		// kept in order and joined before inflating.
		chunks.set(type, [...(chunks.get(type) ?? []), bytes.subarray(at + 8, at + 8 + bytes.readUInt32BE(at))]);
	}
	const stride = size.width * channels;
	const rows = unfilter(inflateSync(Buffer.concat(chunks.get("IDAT") ?? [])), stride, size.height, channels);
	const palette = chunks.get("PLTE")?.[0];
	const paletteAlpha = chunks.get("tRNS")?.[0];
	const rgba = new Uint8Array(size.width * size.height * 4);
	for (let pixel = 0; pixel < size.width * size.height; pixel++) {
		const at = pixel * channels;
		const first = rows[at] ?? 0;
		if (palette) {
			// Index 2 takes bytes 6 to 8 of the palette. The transparency list may be shorter than
			// the palette; colours beyond it are opaque.
			rgba.set([...palette.subarray(first * 3, first * 3 + 3), paletteAlpha?.[first] ?? 255], pixel * 4);
		} else if (channels < 3) {
			rgba.set([first, first, first, channels === 2 ? (rows[at + 1] ?? 0) : 255], pixel * 4);
		} else {
			rgba.set(rows.subarray(at, at + channels), pixel * 4);
			if (channels === 3) rgba[pixel * 4 + 3] = 255;
		}
	}
	return { ...size, rgba };
}

function unfilter(data: Buffer, stride: number, height: number, channels: number): Uint8Array {
	const rows = new Uint8Array(stride * height);
	for (let y = 0; y < height; y++) {
		// Each row is preceded by a byte naming its filter, so rows lie `stride + 1` apart in
		// `data` but `stride` apart in `rows`.
		const filter = data[y * (stride + 1)];
		for (let x = 0; x < stride; x++) {
			const at = y * stride + x;
			// Neighbours are the same channel of the pixel before and the row above, read from
			// `rows` once restored. That is why the loops must run left to right and top to
			// bottom; outside the image they count as 0.
			const left = x >= channels ? (rows[at - channels] ?? 0) : 0;
			const up = y > 0 ? (rows[at - stride] ?? 0) : 0;
			const corner = x >= channels && y > 0 ? (rows[at - stride - channels] ?? 0) : 0;
			const expected = [0, left, up, (left + up) >> 1, nearest(left, up, corner)][filter ?? 0] ?? 0;
			// Storing into a byte array wraps at 256, as the filters need: 250 + 10 becomes 4.
			rows[at] = (data[y * (stride + 1) + 1 + x] ?? 0) + expected;
		}
	}
	return rows;
}

function nearest(left: number, up: number, corner: number): number {
	const guess = left + up - corner;
	const [byLeft, byUp, byCorner] = [left, up, corner].map((value) => Math.abs(guess - value)) as [
		number,
		number,
		number,
	];
	// Ties go to left, then up, then corner. With left 10, up 20 and corner 12 the guess is 18,
	// the distances are 8, 2 and 6, and up wins.
	if (byLeft <= byUp && byLeft <= byCorner) return left;
	return byUp <= byCorner ? up : corner;
}

/** A square icon as tray hosts want it: alpha first, then the colours; each pixel is the mean of those it covers. */
export function toArgbIcon({ width, height, rgba }: Pixels, side: number): Buffer {
	const icon = Buffer.alloc(side * side * 4);
	for (let y = 0; y < side; y++) {
		for (let x = 0; x < side; x++) {
			const [left, top] = [Math.floor((x * width) / side), Math.floor((y * height) / side)];
			// Each target pixel covers at least one source pixel, also when enlarging: from width
			// 2 to side 4, x = 0 would otherwise span 0 to 0 and divide by zero below.
			const right = Math.max(left + 1, Math.floor(((x + 1) * width) / side));
			const bottom = Math.max(top + 1, Math.floor(((y + 1) * height) / side));
			const sums = [0, 0, 0];
			let opacity = 0;
			for (let row = top; row < bottom; row++) {
				for (let column = left; column < right; column++) {
					const at = (row * width + column) * 4;
					const alpha = rgba[at + 3] ?? 0;
					opacity += alpha;
					// Transparent pixels must not darken the edge.
					for (let channel = 0; channel < 3; channel++) {
						sums[channel] = (sums[channel] ?? 0) + (rgba[at + channel] ?? 0) * alpha;
					}
				}
			}
			// An opaque red of 200 beside a fully transparent pixel gives alpha 128 and still red
			// 200, as colours are divided by the summed alpha and not by the pixel count.
			const mean = Math.round(opacity / ((right - left) * (bottom - top)));
			icon.set([mean, ...sums.map((sum) => (opacity ? Math.round(sum / opacity) : 0))], (y * side + x) * 4);
		}
	}
	return icon;
}
