import { expect, test } from "vitest";
import { addWords } from "./addWords.ts";
import { formatDurationShort } from "./formatDurationShort.ts";

const MINUTE = 60_000;
test.each([
	[0, "—"],
	[29_999, "0m"],
	[59.6 * MINUTE, "1h"],
	[120 * MINUTE, "2h"],
	[125 * MINUTE, "2h 5m"],
])("%i ms are %s", (ms, text) => {
	expect(formatDurationShort(ms)).toBe(text);
});

test.each([
	["several words", " Kubernetes, Ana , , Dr. Smith", ["gRPC", "Kubernetes", "Ana", "Dr. Smith"]],
	["a known word", "gRPC", ["gRPC"]],
	["a word in other letters, twice", "grpc,grpc", ["gRPC", "grpc"]],
])("%s typed into the dictionary", (_case, typed, expected) => {
	expect(addWords(["gRPC"], typed)).toEqual(expected);
});
