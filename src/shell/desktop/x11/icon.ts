import { decodePng } from "./decodePng.ts";

/** Task bars draw icons far smaller; and a larger one would not fit into one request. */
const LARGEST = 128;

/** Width, height and one number a pixel, as `_NET_WM_ICON` wants it; large icons are thinned out. */
export function iconNumbers(png: Uint8Array): number[] {
	const { width, height, pixels } = decodePng(png);
	const step = Math.ceil(Math.max(width, height) / LARGEST);
	const [columns, rows] = [Math.floor(width / step), Math.floor(height / step)];
	const numbers = [columns, rows];
	for (let y = 0; y < rows; y++)
		for (let x = 0; x < columns; x++) numbers.push(pixels.readUInt32LE((y * width + x) * step * 4));
	return numbers;
}
