// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { noSpeechError, type RecordingError } from "#utils/dictation/recordingErrors.ts";
import { errorNotice } from "./dictationNotices.tsx";

/**
 * Each row below overrides fields of this error, so a row names just what differs from a rejected
 * key during tidying up.
 */
const cleanup = {
	title: "dictation.cleanupFailed",
	role: "text",
	rawMessage: "Bad key",
	status: 401,
} as const;
/**
 * Stands in the title, after the context and a colon, since these errors bring no description of
 * their own.
 */
const rejected = "The provider rejected your API key. Check it, or pick another model.";
test.each<[string, Partial<RecordingError>, string, string, string | undefined]>([
	[
		"words that nobody tidied up",
		{ hasWords: true },
		`The words could not be tidied up: ${rejected}`,
		"They are there as you said them.",
		"Bad key",
	],
	[
		"an agent without an answer",
		{ title: "dictation.agentFailed", spokenText: "Nova, hi", transcriptionId: 1 },
		`The agent could not answer: ${rejected}`,
		"Nova, hi\nWhat was heard is kept with your recording.",
		"Bad key",
	],
	[
		"a reason that nobody knows",
		{ status: 400, rawMessage: "Odd" },
		"The words could not be tidied up",
		"",
		"Odd",
	],
	[
		"an engine with its own advice",
		{ title: "dictation.failed", role: "speech", description: "Install FFmpeg.", transcriptionId: 1 },
		"The words could not be recognised",
		"Install FFmpeg. Your recording is kept.",
		undefined,
	],
])("%s", (_case, change, title, description, detail) => {
	// `change` is spread last and wins. The FFmpeg row still carries 401 and "Bad key", but its
	// own description suppresses both the model advice and the detail.
	const notice = errorNotice({ ...cleanup, ...change }, standInBridge(), () => {});
	expect(notice).toMatchObject({ title, description, detail });
});

test("whoever keeps no recordings is asked to say it again, and offered no other try", () => {
	// Nothing sets this back, so a test added below would run without retention too.
	useSettingsStore.setState({ dataRetentionEnabled: false });
	const description = "Your recording isn’t kept. Please say it again.";
	// The null matters: `errorNotice` compares with `=== null`, and an id left out would not count
	// as a lost recording.
	const failed: RecordingError = { title: "dictation.failed", status: 503, transcriptionId: null };
	// The action is checked for being falsy, as an `||` chain yields whichever empty value comes
	// last.
	for (const error of [failed, noSpeechError(null)])
		expect(errorNotice(error, standInBridge(), () => {})).toMatchObject({
			description,
			action: expect.toSatisfy((one) => !one),
		});
});
