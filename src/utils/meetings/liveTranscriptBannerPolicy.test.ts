/*
 * Checks when the banner on transcription speed appears and which variant it is, and the fallbacks
 * of the labels. The helper builds a running call in which a pass is done and exactly a minute has
 * gone by, so that each row changes just what it is about. The table holds finished results: the
 * calls run while it is built.
 */
import { expect, test } from "vitest";
import type { LiveCallSession } from "#types/liveCall.ts";
import { decideLiveTranscriptBanner } from "./liveTranscriptBannerPolicy.ts";
import { getLiveIntervalLabelKey, getProviderDisplayName } from "./liveTranscriptLabels.ts";

type Route = LiveCallSession["engine"]["route"];
/**
 * The answers are spread last and can replace the clock or the user's choices. 61 000 − 1000 is 60
 * 000 ms, no longer under the limit for streaming; 60 999 falls one short.
 */
const banner = (route: Route, call: Partial<LiveCallSession> = {}, answers = {}) =>
	decideLiveTranscriptBanner({
		meta: {
			active: true,
			sessionId: "now",
			startedAt: 1000,
			lastPassAt: 5,
			engine: { route, provider: "", model: null },
			...call,
		} as LiveCallSession,
		notNowSessionId: null,
		neverSuggest: false,
		now: 61_000,
		...answers,
	});

const behind = { behind: true };
// Several rows fix the order of the checks: a realtime route and "not now" silence even a call
// that is behind, while "never" silences suggestions but not that warning.
test.each<[string, string | null, ReturnType<typeof banner>]>([
	["a call on this computer", "cloud", banner("local")],
	["before its first lines", null, banner("local", { lastPassAt: null })],
	["words of this computer, live for a minute", "cloud", banner("local-streaming", { lastPassAt: null })],
	["a moment earlier", null, banner("local-streaming", {}, { now: 60_999 })],
	["a service that hears in batches", "realtime", banner("cloud-batch")],
	["a service that hears live", null, banner("cloud-realtime", behind)],
	["a computer that is too slow", "behind", banner("local", behind, { neverSuggest: true })],
	["not now", null, banner("local", behind, { notNowSessionId: "now" })],
	["not at an earlier call", "cloud", banner("local", {}, { notNowSessionId: "before" })],
	["never", null, banner("local", {}, { neverSuggest: true })],
	["a call that has ended", null, banner("local", { active: false })],
])("%s: %s", (_case, expected, variant) => expect(variant).toBe(expected));

// 45 has no label of its own and gets that of 90 seconds.
test("steps and services have names, also those that aren't known", () => {
	expect([30, 45].map(getLiveIntervalLabelKey)).toEqual([
		"chat.live.interval.s30",
		"chat.live.interval.m1_5",
	]);
	expect(["orvasi", "parakeet", "deepgram", "unknown", undefined].map(getProviderDisplayName)).toEqual([
		"Corvalen Cloud",
		"Parakeet",
		"Deepgram",
		"unknown",
		"",
	]);
});
