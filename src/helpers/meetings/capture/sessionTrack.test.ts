/*
 * Each case adds tenths of a second of sound to a track at chosen arrival times, closes it and
 * reads the file back as one digit per tenth: 1 for sound, 0 for silence filled in.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { SessionTrack } from "./sessionTrack.ts";

/** A tenth of a second. */
const sound = () => Buffer.alloc(4800, 1);
/** Where sound and silence begin, in tenths of a second. */
const turns = (pcm: Buffer) =>
	Array.from({ length: pcm.length / 4800 }, (_, tenth) => pcm[tenth * 4800 + 2400]).join("");

// A piece arrives when it ends. In the first case the one at 500 ms began at 400, so four silent
// tenths precede it; the one at 4000 began at 3900, 31 tenths after the sound that ended at 800.
test.each([
	[
		"a device that starts late and falls silent",
		[500, 600, 700, 800, 4000, 4100, 4200, 4300],
		"0000" + "1111" + "0".repeat(31) + "1111",
	],
	[
		"a computer that hangs in the middle of a word",
		[100, 200, 900, 1000, 1100, 1200, 1300, 1400],
		"11111111",
	],
	["a page that was busy", [100, 200, 900, 900, 900, 900, 900, 900, 900, 1000], "1111111111"],
	[
		"a page that hands over a minute piece by piece",
		[100, ...Array.from({ length: 605 }, (_, piece) => 60_000 + piece), 60_700, 60_800],
		"1".repeat(608),
	],
	[
		"a whole computer that stood still, whose helper then sends the silence of that time",
		[100, 200, 30_300, ...Array.from({ length: 304 }, () => 30_700), 30_800, 30_900],
		"1".repeat(309),
	],
])("each place in a track is a moment: %s", async (_case, arrivals, expected) => {
	const path = join(temporaryFolder(), "mic.pcm");
	const track = new SessionTrack(path);
	for (const elapsedMs of arrivals) track.add(sound(), elapsedMs);
	// Pieces may still be held back until their silence is settled; closing writes them, so the
	// file is complete only now.
	await track.close();
	expect(turns(readFileSync(path))).toBe(expected);
	expect(track.bytes).toBe(expected.length * 4800);
});

test("a full disk is told, and what it didn't take doesn't count", async () => {
	const track = new SessionTrack("/dev/full");
	// This device opens like a file but refuses each write for lack of space.
	expect(() => track.add(sound(), 100)).toThrow("ENOSPC");
	expect(track.bytes).toBe(0);
	await track.close().catch(() => {}); // no disk at all
});
