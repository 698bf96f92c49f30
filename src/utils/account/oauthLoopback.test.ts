/*
 * Checks when a sign-in comes back over the loopback address, and what callback address is rebuilt
 * from the path the browser asks for.
 */
import { expect, test } from "vitest";
import { parseLoopbackCallback, shouldUseLoopbackRedirect } from "./oauthLoopback.ts";

test.each([
	["installed", { packaged: true, defaultApp: true, execPath: "/usr/bin/node" }, false],
	["a source folder on the command line", { defaultApp: true }, true],
	["run by Node", { execPath: "/usr/local/bin/node" }, true],
	["run by Node on Windows", { execPath: "C:\\Program Files\\nodejs\\Node.EXE" }, true],
	["a program of its own", { execPath: "/opt/corvalen/corvalen" }, false],
	["nothing known", undefined, false],
])("return over the loopback: %s", (_case, running, expected) => {
	expect(shouldUseLoopbackRedirect(running)).toBe(expected);
});

// The callback's query is built anew with `code` first, so `a%20b` is decoded and written again as
// `a+b`, the empty `error` is dropped and `next` isn't carried over.
test.each([
	["/?state=s&error=&code=a%20b", "x://auth/callback?code=a+b&state=s"],
	["/auth/callback?code=a&next=y", "x://auth/callback?code=a"],
	["/auth/callback?error=access_denied", undefined],
	["/favicon.ico", undefined],
	["//", undefined],
	["", undefined],
])("the browser asks for %s", (target, expected) => {
	expect(parseLoopbackCallback(target, "x")?.callbackUrl).toBe(expected);
});
