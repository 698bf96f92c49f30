import { decodePng } from "#shell/pictures/decodePng.ts";
import { scaleIcon } from "#shell/pictures/scaleIcon.ts";

/** For title bars, lists of windows and task bars, which take the nearest. */
const SIDES = [16, 32, 48, 128];

/** Each size with its width, its height and one number a pixel, as `_NET_WM_ICON` wants it. */
export function windowIcon(png: Uint8Array): Buffer {
	const picture = decodePng(png);
	const sizes = SIDES.map((side) => {
		const head = Buffer.alloc(8);
		head.writeUInt32LE(side, 0);
		head.writeUInt32LE(side, 4);
		return [head, scaleIcon(picture, side).swap32()];
	});
	return Buffer.concat(sizes.flat());
}
