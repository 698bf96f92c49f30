/*
 * Pins the picture of one code by how many cells are visible, where the brightest lies and how
 * both ends fade to nothing.
 */
import { expect, test } from "vitest";
import { buildAudioSignature } from "./audioSignature.ts";

test("a code has always the same picture, dark at both ends", () => {
	const signature = buildAudioSignature("abc");
	const cells = signature.flatMap((band, row) => band.map((level, step) => ({ row, step, level })));
	// Negative sums have become NaN, which fails this comparison and drops out too.
	const drawn = cells.filter(({ level }) => level >= 0.05);
	expect(drawn).toHaveLength(526);
	const brightest = drawn.reduce((best, cell) => (cell.level > best.level ? cell : best));
	expect(brightest).toEqual({ row: 9, step: 40, level: expect.closeTo(0.731, 3) });
	expect(signature.flatMap((band) => [band[0], band[47]]).every((level) => !level)).toBe(true);
	expect(buildAudioSignature("")).not.toEqual(signature);
});
