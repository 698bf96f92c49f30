/*
 * Builds loudness tracks out of whole seconds and checks what judgeEcho decides for frames in the
 * middle of them. Verdicts are given for whole stretches, so one frame speaks for its stretch.
 */
import { expect, test } from "vitest";
import { judgeEcho, KEEP } from "./echoedFrames.ts";

/** Seconds of one loudness each. */
const side = (...levels: number[]) =>
	Float32Array.from(levels.flatMap((level) => Array<number>(50).fill(level)));
const { recorded, cleaned, nothing } = KEEP;

/** The others alone, a pause, then each case. */
test.each([
	["the user alone", [0.1], [0.09], [0], recorded],
	["the user alone, while the program takes too much", [0.1], [0.05], [0], recorded],
	["the user over the others, who can hardly be heard", [0.1], [0.098], [0.1], recorded],
	["the user over quieter others", [0.1, 0.1], [0.09, 0.06], [0.1, 0.1], cleaned],
	["the user over others who are as loud", [0.1, 0.1, 0.1], [0.08, 0.02, 0.02], [0.1, 0.1, 0.1], cleaned],
	["the others so quietly that only an engine hears them", [0.002], [0.0002], [0.1], nothing],
	["the others alone", [0.1], [0.03], [0.1], nothing],
])("beside loudspeakers the microphone hears %s", (_case, mic, left, system, expected) => {
	// The silent second parts the opening echo from the case, so that neither sways the other's
	// verdict.
	const verdicts = judgeEcho({
		mic: side(0.1, 0, ...mic),
		cleaned: side(0.01, 0, ...left),
		system: side(0.1, 0, ...system),
	});
	// At 50 frames a second these are the middle of the first second and of the case's first. In
	// the row with equally loud others 50 of 150 frames keep their energy, more than a quarter, so
	// the stretch is cleaned and not dropped.
	expect([verdicts[25], verdicts[125]]).toEqual([nothing, expected]);
});

test("with headphones nothing is an echo, whatever the program takes from the user's voice", () => {
	const levels = { mic: side(0, 0.1, 0.1), cleaned: side(0.01, 0.1, 0.08), system: side(0.1, 0.1, 0.1) };
	expect(judgeEcho(levels)).not.toContain(nothing);
});

// Without pauses a stretch is cut after 251 frames. The third begins at frame 502, within the
// user's own second (500 to 549), and is judged apart from the echo.
test("a noisy room without pauses doesn't cost the user's words", () => {
	const mic = [...Array<number>(10).fill(0.1), 0.1];
	const left = [...Array<number>(10).fill(0.03), 0.1];
	const system = [...Array<number>(10).fill(0.1), 0];
	const verdicts = judgeEcho({ mic: side(...mic), cleaned: side(...left), system: side(...system) });
	expect([verdicts[100], verdicts.at(-1)]).toEqual([nothing, recorded]);
});
