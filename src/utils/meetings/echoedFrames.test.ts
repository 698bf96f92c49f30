import { expect, test } from "vitest";
import { echoedFrames } from "./echoedFrames.ts";

/** Seconds of one loudness each. */
const side = (...levels: number[]) => {
	const rms = Float32Array.from(levels.flatMap((level) => Array<number>(50).fill(level)));
	return { rms, peak: rms.map((level) => level * 4) };
};

test.each([
	["the others alone", [0.1, 0], [0.05, 0], [0.1, 0], [true, true]],
	["the user alone", [0.1, 0], [0.099, 0], [0, 0], [false, false]],
	["the user over the others", [0.1, 0], [0.08, 0], [0.1, 0], [false, true]],
	["headphones", [0.01, 0], [0.01, 0], [0.1, 0], [false, false]],
	["the user while the program takes too much", [0.1, 0], [0.05, 0], [0, 0], [false, false]],
])("a microphone beside loudspeakers hears %s", (_case, mic, cleaned, system, expected) => {
	const echoed = echoedFrames({ mic: side(...mic), cleaned: side(...cleaned), system: side(...system) });
	expect([echoed[25], echoed[60]].map(Boolean)).toEqual(expected);
});

test("a noisy room without pauses doesn't cost the user's words", () => {
	const mic = [...Array<number>(10).fill(0.1), 0.1];
	const cleaned = [...Array<number>(10).fill(0.03), 0.1];
	const system = [...Array<number>(10).fill(0.1), 0];
	const echoed = echoedFrames({ mic: side(...mic), cleaned: side(...cleaned), system: side(...system) });
	expect([echoed[100], echoed.at(-1)]).toEqual([1, 0]);
});
