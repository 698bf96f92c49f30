// @vitest-environment happy-dom
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import "#renderer/app/i18n.ts";
import type { LiveCallSession } from "#types/liveCall.ts";
import { useLiveCallStatusLine } from "./useLiveCallStatusLine.ts";

const NOW = 1_800_000_000_000;
/**
 * The numbers are chosen for the cases below: 90 seconds read as 1:30, 42.7 seconds to the next
 * pass lose their fraction and read as 0:42, and a backfill of half a second is too short to be
 * mentioned.
 */
const call = {
	active: true,
	sessionId: "now",
	mode: "interval",
	engine: { route: "cloud-realtime", provider: "deepgram", model: null },
	status: "recording",
	startedAt: NOW - 50_000,
	lastPassAt: NOW - 10_000,
	nextPassAt: NOW + 42_700,
	transcribedThroughSeconds: 90,
	backfillSeconds: 0.5,
} as LiveCallSession;

// An overdue pass shows 0:00, not a negative time. The first transcript is placed on the
// recording's clock: 50 seconds gone plus 40 to come make 1:30.
test.each<[string, Partial<LiveCallSession>]>([
	["Transcribed to 1:30 · next in 0:42", {}],
	["Transcribed to 1:30 · next in 0:00", { nextPassAt: NOW - 5000 }],
	["Updating… · Filling in earlier parts · 0:30 left", { status: "transcribing", backfillSeconds: 30 }],
	["First transcript at 1:30", { lastPassAt: null, nextPassAt: NOW + 40_000 }],
	["", { lastPassAt: null, nextPassAt: null }],
	["Real-time · Deepgram", { mode: "stream" }],
	["Call ended. Finishing the transcript…", { status: "finishing" }],
	["Call ended. The full transcript is in the note.", { status: "ended", active: false }],
])("%s", (expected, change) => {
	const Line = () => useLiveCallStatusLine({ ...call, ...change }, NOW);
	expect(renderToStaticMarkup(<Line />)).toBe(expected);
});
