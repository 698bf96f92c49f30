import { execFileSync } from "node:child_process";
import { expect, test } from "vitest";
import { decodePng } from "./decodePng.ts";

test.each([
	["colours with alpha", "sRGB", 6],
	["colours", "sRGB", 2],
	["grey with alpha", "gray", 4],
])("%s are read as another program reads them", (_kind, space, type) => {
	// So colourful that its rows use every one of the format's predictions.
	const draw = [
		"-size",
		"37x23",
		"-seed",
		"5",
		"plasma:red-blue",
		"-alpha",
		"opaque",
		"-colorspace",
		space,
		"-quality",
		"95",
	];
	const png = execFileSync("convert", [...draw, "-depth", "8", "-define", `png:color-type=${type}`, "png:-"]);
	const pixels = execFileSync("convert", ["png:-", "-depth", "8", "BGRA:-"], { input: png });
	const picture = decodePng(png);
	expect([picture.width, picture.height]).toEqual([37, 23]);
	expect(picture.pixels.equals(pixels)).toBe(true);
});

test("a picture that is cut off is refused", () => {
	const png = execFileSync("convert", ["-size", "9x9", "xc:red", "PNG32:-"]);
	expect(() => decodePng(png.subarray(0, 60))).toThrow(/incomplete|unexpected end/);
});
