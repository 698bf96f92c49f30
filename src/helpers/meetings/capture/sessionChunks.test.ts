/*
 * Cuts a made-up track of 12 seconds into parts of at most 10, and checks where the first cut
 * falls and that later starts are led back to it.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { bytesOf } from "#utils/speech/pcmSamples.ts";
import { byteAt, cutPart } from "./sessionChunks.ts";

test.each([
	["in a pause, not in the silence before a consonant", [8, 8.5], 8.2, 8.5],
	["in that silence where nobody pauses", [], 9.4, 9.5],
])("a track is cut %s", async (_case, [from = 0, to = 0], earliest, latest) => {
	const isSilent = (second: number) => (second >= from && second < to) || (second >= 9.4 && second < 9.5);
	const path = join(temporaryFolder(), "mic.pcm");
	const sound = Int16Array.from({ length: 24_000 * 12 }, (_, at) => (isSilent(at / 24_000) ? 0 : 3000));
	writeFileSync(path, bytesOf(sound));
	// The cut is looked for between 7 and 10 seconds. The silence at 9.4 lasts 0.1 seconds, too
	// short for a pause of 0.2, so it serves only when there is no longer one.
	const [first] = await cutPart({ source: "mic", path, start: 0, end: byteAt(12) }, 10);
	expect(first!.end).toBeGreaterThanOrEqual(byteAt(earliest));
	expect(first!.end).toBeLessThanOrEqual(byteAt(latest));

	// A start at 8.8 or 9.8 falls into sound and moves back to the pause within the second before.
	for (const start of [first!.end, byteAt(latest + 0.3)]) {
		const [begun] = await cutPart({ source: "mic", path, start, end: byteAt(12) }, 10);
		expect(begun!.start).toBe(first!.end);
	}
});
