import { expect, test } from "vitest";
import { isCutBy, readErrorText } from "./providerWire.ts";

test.each([
	[{ error: { message: "Bad key", code: 401 } }, "Bad key"],
	[{ error: "Busy" }, "Busy"],
	[{ message: "Gone" }, "Gone"],
	[{ error: { code: "overloaded" } }, "overloaded"],
	[null, ""],
])("the reason in %j", (reply, reason) => {
	expect(readErrorText(reply)).toBe(reason);
});

test.each([
	["completed", "We need", false, false],
	["STOP", "We need", false, false],
	["stop_sequence", "We need", false, false],
	[undefined, "We need", false, false],
	["length", "We need", true, true],
	["MAX_TOKENS", "", true, true],
	["error", "We need", true, true],
	["error", " ", false, false],
	["a reason of tomorrow", "We need", true, false],
])("ended by %s, %j lacks its end: %s, at a server of one's own: %s", (reason, text, isCut, isCutAtHome) => {
	expect([isCutBy(reason, text), isCutBy(reason, text, true)]).toEqual([isCut, isCutAtHome]);
});
