/*
 * Runs decideNotificationDelivery over variations of one base request, a finished brew with its
 * panel being watched. The rows follow its order of precedence: unknown kind, then preferences,
 * then the overlay policy, and last the state of the panel.
 */
import { expect, test } from "vitest";
import { decideNotificationDelivery } from "./decideNotificationDelivery.ts";

const watched = { exists: true, visible: true, minimized: false, focused: true };
const absent = { exists: false, visible: false, minimized: false, focused: false };
/**
 * Rows are spread over this shallowly, so a row's surface or prefs replaces the whole object; that
 * is why they spread watched again.
 */
const brew = { kind: "brewComplete", prefs: null, surface: watched };

// "toString" exists on any plain object's prototype, so the lookup must accept own keys only.
test.each([
	["the user is looking", {}, "toast"],
	["the panel is behind another window", { surface: { ...watched, focused: false } }, "native"],
	["the panel is minimised, yet focused", { surface: { ...watched, minimized: true } }, "native"],
	["no panel", { surface: absent }, "native"],
	["no panel known", { surface: null, nativeSupported: false }, "suppressed"],
	[
		"not watched, without notifications of the system",
		{ surface: { ...watched, visible: false }, nativeSupported: false },
		"toast",
	],
	["a recording, watched or not", { kind: "recordingStarted" }, "overlay"],
	[
		"a recording, silenced",
		{ kind: "recordingStarted", prefs: { notifyRecordingStarted: false } },
		"suppressed",
	],
	[
		"all silenced, this kind allowed",
		{ prefs: { notificationsEnabled: false, notifyBrewComplete: true } },
		"suppressed",
	],
	["another kind silenced", { prefs: { notifyUpdates: false } }, "toast"],
	["an unknown kind", { kind: "toString" }, "suppressed"],
])("%s", (_case, change, expected) => {
	expect(decideNotificationDelivery({ ...brew, ...change })).toBe(expected);
});
