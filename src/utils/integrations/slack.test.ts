/*
 * Checks the Slack helpers on literal replies and rows, with no network involved. An error reply
 * goes through classifySlackError, which weighs body, status and headers together. Conversation
 * rows go first through conversationUserIds, which tells whose names are needed, and then with a
 * map of names through shapeTargets. Remembered destinations travel as one JSON string, which
 * rememberTarget takes and gives back changed.
 */
import { expect, test } from "vitest";
import { readRecentTargets, rememberTarget } from "./recentTargets.ts";
import { classifySlackError } from "./slackApiErrors.ts";
import { resolveAuthMode, type SlackAuthMode } from "./slackAuthMode.ts";
import {
	conversationUserIds,
	groupDmLabel,
	memberDisplayName,
	nameMembers,
	shapeTargets,
} from "./slackTargets.ts";

// A row lists just the fields it is about. Status 429 wins over channel_not_found, because it is
// tested before the codes that clear a target; without a header the wait is 60_000.
test.each<[body: object | null, status: number, SlackAuthMode | null, expected: object]>([
	[{ ok: true }, 500, null, { ok: true }],
	[{ ok: false, error: "token_revoked" }, 200, "user", { action: "disconnect", i18nKey: "invalidAuth" }],
	[{ ok: false, error: "is_archived" }, 200, "user", { action: "clear-target", i18nKey: "channelNotFound" }],
	[{ ok: false, error: "not_in_channel" }, 200, "user", { action: "none", i18nKey: "notInChannelUser" }],
	[{ ok: false, error: "not_in_channel" }, 200, null, { action: "none", i18nKey: "notInChannel" }],
	[{ ok: false, error: "missing_scope" }, 200, "bot", { action: "none", i18nKey: "missingScope" }],
	[{ ok: false, error: "channel_not_found" }, 429, null, { code: "ratelimited", retryAfterMs: 60_000 }],
	[
		{ ok: false, error: "fatal_error" },
		503,
		null,
		{ code: "fatal_error", action: "retry", i18nKey: "serverError" },
	],
	[null, 502, null, { code: "http_502", action: "retry" }],
	[null, 200, null, { code: "http_200", action: "none", i18nKey: "generic" }],
])("%j with status %i", (body, status, authMode, expected) => {
	const verdict = classifySlackError({ body, status, headers: new Headers(), authMode });
	const key =
		"i18nKey" in expected ? { i18nKey: `integrations.slack.errors.${String(expected.i18nKey)}` } : {};
	expect(verdict).toMatchObject({ ...expected, ...key });
});

// Digits at the start count as seconds, so "2" becomes 2000. "0" is a non-empty string and stays
// 0, while "-5" and "soon" start with no digit and get the default.
test.each([
	["2", 2000],
	["0", 0],
	["-5", 60_000],
	["soon", 60_000],
])("Retry-After: %s", (seconds, retryAfterMs) => {
	const headers = new Headers({ "Retry-After": seconds });
	expect(classifySlackError({ body: null, status: 429, headers, authMode: null })).toMatchObject({
		retryAfterMs,
	});
});

test("a stored mode counts more than the token's first letters", () => {
	expect(resolveAuthMode({ token: "xoxp-1", authMode: "bot" })).toBe("bot");
	expect(resolveAuthMode({ botToken: "xoxb-1" })).toBe("bot");
	expect(resolveAuthMode({ token: "other" })).toBeNull();
});

test("conversations are named as people know them: channels, groups, then people", () => {
	// D1 lacks is_im, but a user without a name makes it a direct message. D3's person is deleted,
	// so it is neither looked up nor counted. G2 drops out for want of a name.
	const rows = [
		{ id: "D1", user: "U1" },
		{ id: "D2", is_im: true, user: "U2" },
		{ id: "D3", is_im: true, user: "U3", is_user_deleted: true },
		{ id: "G1", name: "mpdm-ana--bo-1", is_mpim: true },
		{ id: "G2", name: "", is_mpim: true },
		{ id: "C2", name: "zebra", is_private: true },
		{ id: "C1", name: "apple" },
		{ id: "C1", name: "apple" },
		{ name: "no id" },
	];
	expect(conversationUserIds(rows)).toEqual(["U1", "U2"]);
	// U2 is missing from the map, so D2 is the one counted as unnamed.
	expect(shapeTargets(rows, new Map([["U1", " Ana Lee "]]))).toEqual({
		targets: [
			{ id: "C1", name: "#apple", kind: "channel", isPrivate: false },
			{ id: "C2", name: "#zebra", kind: "channel", isPrivate: true },
			{ id: "G1", name: "@ana, @bo", kind: "group-dm", isPrivate: true },
			{ id: "D1", name: "@Ana Lee", kind: "dm", isPrivate: true },
		],
		unnamedDms: 1,
	});
	expect(groupDmLabel("team-chat")).toBe("team-chat");
	expect(memberDisplayName({ name: "ana", profile: { display_name: " " } })).toBe("ana");
	expect(memberDisplayName({ name: "ana", deleted: true })).toBeNull();
});

test("whoever is called as somebody else has their handle behind the name", () => {
	const called = (display_name: string, name: string) => ({ name, profile: { display_name } });
	// Names are compared in lower case, so "Ana" and "ana" clash and both get their handle.
	const members = { U1: called("Ana", "ana.lee"), U2: called("ana", "amarsh"), U3: called("Bo", "bo") };
	const names = nameMembers(new Map(Object.entries(members)));
	expect([...names.values()]).toEqual(["Ana (ana.lee)", "ana (amarsh)", "Bo"]);
});

test("the last five destinations are remembered, the newest first", () => {
	const send = (stored: string | null, id: string) => rememberTarget(stored, { id, name: "" });
	// Leaves F, E, D, C, B: the sixth entry pushed A off the end.
	const six = ["A", "B", "C", "D", "E", "F"].reduce<string | null>(send, null);
	// C leaves its old place before it goes to the front, so nothing stands twice and B keeps its
	// place.
	expect(readRecentTargets(send(six, "C")).map(({ id }) => id)).toEqual(["C", "F", "E", "D", "B"]);
	expect(readRecentTargets(six)[0]).toEqual({ id: "F", name: "F" });
	for (const damaged of ["[{", "{}", "[null, {}]"]) expect(readRecentTargets(damaged)).toEqual([]);
});
