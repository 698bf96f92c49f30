/*
 * Checks which application the recording notice names, and that it still offers its line when none
 * or several are found.
 */
import { expect, test } from "vitest";
import { planConsentNotice } from "./planConsentNotice.ts";

// Names are trimmed before they are compared, so a name found twice is one, and a blank one is
// none.
test.each([
	["one application, found twice", ["Zoom", " Zoom "], { appName: "Zoom", reason: "named" }],
	["two applications", ["Zoom", "Slack"], { appName: null, reason: "ambiguous" }],
	["no name", [" ", null, undefined], { appName: null, reason: "no-app" }],
])("%s", (_case, names, expected) => {
	const detectedApps = names.map((appName) => ({ appName }));
	expect(planConsentNotice({ systemAudioActive: true, detectedApps })).toEqual({ offer: true, ...expected });
});

// A detected application changes nothing here, since the missing system audio is decided first.
test("nobody remote is recorded by the microphone alone", () => {
	const plan = planConsentNotice({ systemAudioActive: false, detectedApps: [{ appName: "Zoom" }] });
	expect(plan).toEqual({ offer: false, appName: null, reason: "mic-only" });
});
