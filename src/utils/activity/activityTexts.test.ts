/*
 * Checks the small text and file rules around activity: durations, dictionary words, the split of
 * meetings, upload limits and titles.
 */
import { expect, test } from "vitest";
import { addWords } from "./addWords.ts";
import { formatDurationShort } from "./formatDurationShort.ts";
import { splitMeetings } from "./meetingTimes.ts";
import { firstWords, fitUpload, formatUploadSize, isAudioFileName, titleOfFile } from "./uploadRules.ts";

const MINUTE = 60_000;
// Rounding comes before the split into hours, so 59.6 minutes become 60 and read "1h"; 29,999 ms
// round to 0 minutes, yet only nothing at all gets the dash.
test.each([
	[0, "—"],
	[29_999, "0m"],
	[59.6 * MINUTE, "1h"],
	[120 * MINUTE, "2h"],
	[125 * MINUTE, "2h 5m"],
])("%i ms are %s", (ms, text) => {
	expect(formatDurationShort(ms)).toBe(text);
});

// Words are compared by exact letters: `grpc` isn't the known `gRPC`, and its repetition falls
// away.
test.each([
	["several words", " Kubernetes, Ana , , Dr. Smith", ["gRPC", "Kubernetes", "Ana", "Dr. Smith"]],
	["a known word", "gRPC", ["gRPC"]],
	["other commas", "東京、大阪，京都،", ["gRPC", "東京", "大阪", "京都"]],
	["a word in other letters, twice", "grpc,grpc", ["gRPC", "grpc"]],
])("%s typed into the dictionary", (_case, typed, expected) => {
	expect(addWords(["gRPC"], typed)).toEqual(expected);
});

test("what runs belongs to what comes, and the past begins with its latest meeting", () => {
	const event = (start: string, end: string) => ({
		start_time: `2026-05-04T${start}Z`,
		end_time: `2026-05-04T${end}Z`,
	});
	const events = [
		event("08:00", "09:00"),
		event("10:00", "11:00"),
		event("11:30", "12:30"),
		event("15:00", "16:00"),
	];
	// At 12:00 the meeting from 11:30 to 12:30 hasn't ended, so it counts as upcoming.
	const { upcoming, past } = splitMeetings(events, new Date("2026-05-04T12:00Z"));
	expect([upcoming, past]).toEqual([events.slice(2), [events[1], events[0]]]);
});

const MIB = 1024 * 1024;
// Both limits are inclusive: one byte more changes the answer.
test.each([
	["ownKey", 25 * MIB, "fits"],
	["ownKey", 25 * MIB + 1, "tooLargeForKey"],
	["ownServer", 600 * MIB, "fits"],
	["local", 600 * MIB, "fits"],
	["account", 25 * MIB, "fits"],
	["account", 500 * MIB, "parts"],
	["account", 500 * MIB + 1, "tooLarge"],
] as const)("by the route %s a file of %i bytes: %s", (route, bytes, expected) => {
	expect(fitUpload(bytes, route)).toBe(expected);
});

test("a file and its words have a name", () => {
	// A name without a dot is taken whole as its extension, so `mp3` passes.
	expect(["talk.MP3", "talk.mp4", "mp3"].map(isAudioFileName)).toEqual([true, false, true]);
	expect([1023, 1536, 18.44 * MIB].map((bytes) => formatUploadSize(bytes))).toEqual([
		"1023 B",
		"1.5 KB",
		"18.4 MB",
	]);
	// Removing the extension from `.wav` would leave nothing, so the name stays as it is.
	expect(["a.b.wav", ".wav"].map(titleOfFile)).toEqual(["a.b", ".wav"]);
	expect([firstWords(" 1 2\n3 4 5 6 "), firstWords("1 2 3 4 5 6 7")]).toEqual([
		"1 2 3 4 5 6",
		"1 2 3 4 5 6...",
	]);
	// Text without blanks is a single word, so the limit of 60 signs cuts it: 30 times two.
	expect(firstWords("会議".repeat(400))).toBe(`${"会議".repeat(30)}...`);
});
