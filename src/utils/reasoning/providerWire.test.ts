import { expect, test } from "vitest";
import { readErrorText } from "./providerWire.ts";

test.each([
	[{ error: { message: "Bad key", code: 401 } }, "Bad key"],
	[{ error: "Busy" }, "Busy"],
	[{ message: "Gone" }, "Gone"],
	[{ error: { code: "overloaded" } }, "overloaded"],
	[null, ""],
])("the reason in %j", (reply, reason) => {
	expect(readErrorText(reply)).toBe(reason);
});
