/*
 * Holds stored sign-ins against a clock of 100,000 ms: an end at 100 seconds is exactly now,
 * already over.
 */
import { expect, test } from "vitest";
import { isSessionLive } from "./authTokenLiveness.ts";

test.each([
	["ends later", '{"expires_at":101}', true],
	["has ended", '{"expires_at":100}', false],
	["says nothing of its end", "{}", false],
	["can't be read", "{", false],
	["isn't there", null, false],
])("a session that %s", (_case, session, isLive) => {
	expect(isSessionLive(session, 100_000)).toBe(isLive);
});
