import type { Picture } from "./decodePng.ts";

/**
 * A square icon as trays and task bars want it: alpha first, then the plain colours. Each pixel is the mean of those
 * it covers.
 */
export function scaleIcon({ width, height, pixels }: Picture, side: number): Buffer {
	const icon = Buffer.alloc(side * side * 4);
	for (let y = 0; y < side; y++) {
		const top = Math.floor((y * height) / side);
		const bottom = Math.max(top + 1, Math.floor(((y + 1) * height) / side));
		for (let x = 0; x < side; x++) {
			const left = Math.floor((x * width) / side);
			const right = Math.max(left + 1, Math.floor(((x + 1) * width) / side));
			let [blue, green, red, alpha] = [0, 0, 0, 0];
			for (let row = top; row < bottom; row++) {
				for (let at = (row * width + left) * 4; at < (row * width + right) * 4; at += 4) {
					blue += pixels[at] ?? 0;
					green += pixels[at + 1] ?? 0;
					red += pixels[at + 2] ?? 0;
					alpha += pixels[at + 3] ?? 0;
				}
			}
			if (alpha === 0) continue;
			const colours = [red, green, blue].map((sum) => Math.min(255, Math.round((sum * 255) / alpha)));
			icon.set([Math.round(alpha / ((right - left) * (bottom - top))), ...colours], (y * side + x) * 4);
		}
	}
	return icon;
}
