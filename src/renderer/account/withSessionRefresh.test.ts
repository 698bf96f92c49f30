// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from "vitest";
import * as cloudApi from "./cloudApi.ts";
import { isWithinGracePeriod } from "./signInTime.ts";
import { withSessionRefresh } from "./withSessionRefresh.ts";

const refreshSession = vi.fn<() => Promise<unknown>>();
// Vitest moves this call above the imports. That works because refreshSession is read only when
// getHostedAuthClient is called, long after the constant has been set.
vi.mock("./authProvider.ts", () => ({ getHostedAuthClient: async () => ({ refreshSession }) }));
vi.mock("#renderer/app/bridge.ts", () => ({
	bridge: { authSetToken: async () => {}, log: async () => {}, getLogLevel: async () => "" },
}));

/**
 * A new error for each use, since withSessionRefresh writes its code and message key onto the
 * error it was given.
 */
const expired = () => Object.assign(new Error("No"), { code: "AUTH_EXPIRED" });
const SIGN_IN_AGAIN = {
	code: "AUTH_EXPIRED",
	messageKey: expect.stringContaining("sessionExpired") as string,
};
// A renewal records a sign-in time, which must not reach the next test. The reset also clears the
// call count that the tests compare.
beforeEach(() => {
	localStorage.clear();
	refreshSession.mockReset().mockResolvedValue({ data: { session: { access_token: "new" } } });
});

test("an expired token is renewed once, and the request made again", async () => {
	const request = vi.fn<() => Promise<string>>().mockRejectedValueOnce(expired()).mockResolvedValue("answer");
	expect(await withSessionRefresh(request)).toBe("answer");
	expect(isWithinGracePeriod()).toBe(true);
});

// Each row holds the failures in the order the requests meet them, what is thrown in the end, and
// the number of renewals. The plain "Session expired" error has no code, so it is recognised by
// its message alone.
test.each([
	["another failure is none of its business", [new Error("offline")], { message: "offline" }, 0],
	["expired twice", [expired(), expired()], SIGN_IN_AGAIN, 1],
	[
		"another failure the second time",
		[new Error("Session expired"), new Error("offline")],
		{ message: "offline" },
		1,
	],
])("%s", async (_case, failures, expected, refreshes) => {
	// Each request takes the next failure from the row's list, so the second one gets the second
	// failure.
	const request = () => Promise.reject(failures.shift());
	await expect(withSessionRefresh(request)).rejects.toMatchObject(expected);
	expect(refreshSession).toHaveBeenCalledTimes(refreshes);
});

// The request fails only once here: with no access token there is no second try, and the first
// error comes back marked as expired.
test("without a new token people have to sign in again", async () => {
	refreshSession.mockResolvedValue({ data: { session: null }, error: new Error("gone") });
	await expect(withSessionRefresh(() => Promise.reject(expired()))).rejects.toMatchObject(SIGN_IN_AGAIN);
});

// The limit lies between 59 and 61 seconds after the sign-in. A time still ahead counts as within
// it, and text that is no number doesn't.
test.each([
	["", false],
	["soon", false],
	[String(Date.now() - 61_000), false],
	[String(Date.now() - 59_000), true],
	[String(Date.now() + 60_000), true],
])("signed in by the time of the last sign-in %j: %s", (stored, expected) => {
	localStorage.setItem("orvasi:lastSignInTime", stored);
	expect(isWithinGracePeriod()).toBe(expected);
});

// The rows come from the module's own exports, so a function added to cloudApi is tested without a
// change here.
test.each(Object.entries(cloudApi))(
	"the account's cloud isn't asked for anything yet: %s",
	async (_name, ask) => {
		await expect(ask("/api/notes")).rejects.toThrow("Local-only mode active: Cloud requests are disabled");
	},
);
