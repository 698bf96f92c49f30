/*
 * Covers the three steps towards offering a recording: naming the app, reading a listener's line,
 * and deciding whether to ask now.
 */
import { expect, test } from "vitest";
import { parseMicListenerLine, resolveCallApp, resolveCallDetection } from "./callDetectionPolicy.ts";

// A bundle id fits whole or when a dot follows it, so a longer last word doesn't match. Windows
// programs are compared by file name alone, whatever the case.
test.each([
	["com.google.Chrome.helper", "chrome"],
	["com.microsoft.teams2", "teams"],
	["us.zoom.xosagent", undefined],
	["C:\\Program Files\\Zoom Video\\bin\\CptHost.exe", "zoom"],
	[" ZOOM.EXE ", "zoom"],
	["com.apple.Siri", undefined],
	["  ", undefined],
])("%s is %s", (identity, key) => expect(resolveCallApp(identity)?.key).toBe(key));

test.each([
	["MIC_START 12 C:\\A b\\Zoom.exe\r", { type: "start", pid: 12, identity: "C:\\A b\\Zoom.exe" }],
	["  MIC_STOP 12  ", { type: "stop", pid: 12 }],
	["MIC_START 12", null],
	["MIC_START 1x us.zoom.xos", null],
	["mic_start 12 us.zoom.xos", null],
	["MIC_STOP 12 now", null],
	["MIC_ACTIVE", null],
])("%j says %j", (line, event) => expect(parseMicListenerLine(line)).toEqual(event));

test.each([
	["signed out", { signedIn: false }, "signedOut"],
	["just declined", { lastDismissedAt: 1 }, "cooldown"],
	["declined five minutes ago", { lastDismissedAt: 0 }, "allowed"],
	["declined in the future", { lastDismissedAt: 300_001 }, "allowed"],
	["never declined", {}, "allowed"],
])("%s", (_case, change, expected) => {
	// Now equals the cooldown: declined at 1 leaves 299,999 elapsed, still too soon, while 0 gives
	// exactly 300,000, which is allowed.
	const input = { signedIn: true, lastDismissedAt: null, now: 300_000, ...change };
	expect(resolveCallDetection(input)).toBe(expected);
});
