import { expect, test } from "vitest";
import { elapsedSeconds, joinedSeconds } from "./elapsed.ts";

const nine = Date.UTC(2026, 0, 5, 9);
const at = (seconds: number, transcriptionId?: number) => ({
	timestamp: nine + seconds * 1000,
	transcriptionId,
});

test("each line counts from the beginning of its sound, or of what was said without one", () => {
	const call = { id: 1, timestamp: "2026-01-05 09:01:00", audio_duration_ms: 60_999 }; // it began at nine
	const withoutSound = { id: 2, timestamp: "2026-01-05 09:05:00", audio_duration_ms: null };
	const lines = [
		at(7, 1),
		at(61, 1),
		at(100),
		{ timestamp: undefined },
		at(130, 2),
		at(8000),
		at(8030),
		at(9000),
	];
	expect(elapsedSeconds(lines, [call, withoutSound], nine + 8_990_000)).toEqual([
		7,
		61,
		0,
		null,
		30,
		0,
		30,
		10,
	]);
	expect(joinedSeconds([at(7, 1), at(20), at(61, 1), at(8000), at(8030)], [call])).toEqual([
		7, 60.999, 61, 61, 91,
	]);
});
