/*
 * Checks which address an event with its own link and stored conference JSON leads to, and that
 * null comes back when neither holds a web address.
 */
import { expect, test } from "vitest";
import { resolveMeetingLink } from "./meetingLink.ts";

const conference = (...entryPoints: unknown[]) => JSON.stringify({ entryPoints });
const video = (uri: unknown) => ({ entryPointType: "video", uri });
/**
 * Its https address would pass as openable, so the second case shows that the entry type rules it
 * out.
 */
const phone = { entryPointType: "phone", uri: "https://phone.example" };

test.each([
	[
		"the event's own link",
		" https://a.example/1 ",
		conference(video("https://b.example")),
		"https://a.example/1",
	],
	[
		"a file in its place",
		"file:///etc/passwd",
		conference(phone, video("http://b.example ")),
		"http://b.example",
	],
	["an address that isn't one", "later", conference(video("javascript:alert(1)"), null, video(7)), null],
	["damaged data", null, "{", null],
	["no data", null, null, null],
])("%s", (_case, hangout_link, conference_data, expected) => {
	expect(resolveMeetingLink({ hangout_link, conference_data })).toBe(expected);
});
