/*
 * Checks the markers that an answer carries to its sources: notes by id, and moments of a call by
 * time. Both kinds take the same path, in which loosely written markers are brought to one form or
 * dropped, their targets are collected without repeats, and the rest become numbered links. The
 * last test goes from a cited second back to the line of the transcript.
 */
import { expect, test } from "vitest";
import type { LiveCallMeta, LiveCallSegment } from "#types/liveCall.ts";
import {
	buildCallSources,
	clampCallTimeMarkers,
	collectCallTimes,
	findNearestSegment,
	linkCallTimeMarkers,
	parseCallTime,
	sanitizeCallSources,
} from "./callTime.ts";
import { collectNoteCitations, linkNoteCitations, validateNoteCitations } from "./citations.ts";

// Ids come in the order in which they are first met, so the second mention of 7 adds nothing. A
// dropped marker takes the blank before it along, hence "gamma isn't".
test("an answer cites only notes that the agent has read, however it writes them", () => {
	const answer = "Beta [[note:7]] is late [[Note #3]], gamma [[note:9]] isn't [[ note : # 7 ]].";
	expect(validateNoteCitations(answer, new Set([3, 7]))).toEqual({
		text: "Beta [[note:7]] is late [[note:3]], gamma isn't [[note:7]].",
		citations: [7, 3],
		stripped: [9],
	});
	expect(collectNoteCitations(answer)).toEqual([7, 3, 9]);
	// What stands behind the bar is a name, so the 2 of "Plan 2" isn't an id.
	const others = "Both [[note:7, note:3, 9]], one [[note:7|Plan 2]]. [[notes of 3]]";
	expect(validateNoteCitations(others, new Set([3, 7])).text).toBe(
		"Both [[note:7]][[note:3]], one [[note:7]]. [[notes of 3]]",
	);
	// The number is the place in the list, from one: 3 stands second in [7, 3] and becomes [2].
	expect(linkNoteCitations("late [[note:3]], gamma [[note:9]]", [7, 3])).toBe("late [2](note://3), gamma");
});

// The unclosed list is the hard case: a pattern that could split it in several ways would try them
// all before it gave up.
test("a mark with many notes is read at once, closed or not", () => {
	const ids = Array.from({ length: 500 }, (_, index) => index + 1);
	const list = `[[note:${ids.join(", ")}`;
	expect(collectNoteCitations(`${list}]]`)).toEqual(ids);
	expect(collectNoteCitations(`${list}]`)).toEqual([]);
});

// Minutes may pass 59 only when no hours stand before them: 75:30 is 75 * 60 + 30 = 4530, but
// 1:75:30 is none.
test.each([
	["0:05", 5],
	["1:2", null],
	["75:30", 4530],
	["1:75:30", null],
	["1:02:05", 3725],
	["1000:00", null],
	["-5", null],
	[" 62.9 ", 62.9],
	[12.5, 12.5],
	[undefined, null],
])("the call time %j", (value, seconds) => expect(parseCallTime(value)).toBe(seconds));

test("moments of a call are cited up to where it has been transcribed", () => {
	// With 120 seconds transcribed, 121 still passes and 122 doesn't. Fractions are cut, so 62.9
	// becomes 1:02.
	expect(clampCallTimeMarkers("a [[t:1:59]] b [[t:121]] c [[t:2:02]] d [[T: 62.9 ]] e [[t:soon]]", 120)).toBe(
		"a [[t:1:59]] b [[t:2:01]] c  d [[t:1:02]] e ",
	);
	expect(collectCallTimes("[[t:62.9]] [[t:62]] [[t:never]] [[t:5]]")).toEqual([62, 5]);
	// Numbers go on after the 2 that are given, so the first moment is [3].
	expect(linkCallTimeMarkers("word  [[t:1:02]], word [[t:9:00]]", [62], 2)).toBe(
		"word[3](calltime://62), word",
	);
});

test("a cited moment has the line that was said then", () => {
	const at = (seconds: number, source: "mic" | "system", text = "Hm") =>
		({ timestamp: 1000 + seconds * 1000, source, text }) as LiveCallSegment;
	const meta = { sessionId: "1", startedAt: 1000 } as LiveCallMeta;
	const segments = [at(10, "mic", "a".repeat(300)), at(40, "system", " Yes. ")];
	// Second 25 is 15 away from both lines, and the earlier wins; at 56 the nearest is 16 away,
	// which is too far.
	expect(findNearestSegment(segments, 1000, 25)).toBe(0);
	expect(findNearestSegment(segments, 1000, 56)).toBeNull();
	const sources = buildCallSources([12, 41, 90], meta, segments);
	expect(sources).toEqual([
		{ seconds: 12, speaker: "you", text: `${"a".repeat(240)}…` },
		{ seconds: 41, speaker: "them", text: "Yes." },
		{ seconds: 90, speaker: null, text: "" },
	]);
	// What has no usable time is dropped; an unknown speaker only loses the name.
	expect(sanitizeCallSources([...sources, { seconds: -1 }, "x", { seconds: "7.5", speaker: "her" }])).toEqual(
		[...sources, { seconds: 7, speaker: null, text: "" }],
	);
});
