/*
 * Drives SpeechInForce with a mocked recogniser and looks at the hearer and the words that each
 * attempt was given. Every test builds its own instance with start() and then either calls
 * recognise directly or goes through hear(). Settings can be swapped while an attempt is still
 * running, which is how leaving a service in the middle is played through.
 */
import { expect, test, vi } from "vitest";
import { KEPT_SETTINGS } from "#utils/settings/keptSettings.ts";
import type { SpeechChoice } from "#utils/speech/speechChoice.ts";
import { byService, onThisComputer } from "#utils/speech/whoHears.ts";
import type { Recognise } from "./recognise.ts";
import { SpeechInForce } from "./speechInForce.ts";

const away = { ...KEPT_SETTINGS, useLocalWhisper: false, transcriptionMode: "providers" as const };
const server = (address: string) => ({
	...away,
	cloudTranscriptionProvider: "custom",
	cloudTranscriptionBaseUrl: address,
});
const asked: SpeechChoice = { hearer: byService("custom", "m", "http://a.local/v1"), language: "de" };

/**
 * The parameter is reassigned later on, and getKeptSettings reads it through the closure, so each
 * lookup sees the settings of that moment.
 */
const start = (settings: typeof KEPT_SETTINGS) => {
	const recognise = vi.fn<Recognise>(async () => ({ success: true, text: "Words" }));
	const inForce = new SpeechInForce({
		recognise,
		databaseManager: { getKeptSettings: () => settings, getDictionary: () => ["Zed", "Ann Lee"] },
		offlineMs: 5,
	});
	// The settings have to be replaced before look(), which compares what it finds now with what
	// it found last and tells its followers only of a difference.
	const choose = (next: typeof KEPT_SETTINGS) => {
		settings = next;
		inForce.look();
	};
	const heardBy = () => recognise.mock.calls.map(([, { hearer }]) => hearer.address || hearer.route);
	return { inForce, recognise, choose, heardBy };
};
const hear = ({ inForce }: ReturnType<typeof start>, choice = asked) =>
	inForce.recognise(new Uint8Array(2), choice, { context: "noteRecording" });

test.each<[string, typeof KEPT_SETTINGS, SpeechChoice, object]>([
	["the server that is still chosen", server("http://a.local/v1/"), asked, asked],
	[
		"this computer, once speech has returned",
		KEPT_SETTINGS,
		asked,
		{ hearer: { route: "whisper" }, language: "de" },
	],
	["another provider, once it was chosen", away, asked, { hearer: { provider: "openai" } }],
	[
		"this computer, when it was meant for it",
		away,
		{ hearer: onThisComputer() },
		{ hearer: onThisComputer() },
	],
])("what waits is heard by %s", async (_case, settings, choice, expected) => {
	// The match is partial: a row names only the fields that matter to it, such as the provider.
	// In the first row the chosen address differs from the asked one by its trailing slash and
	// still counts as the same server.
	const speech = start(settings);
	await hear(speech, choice);
	expect(speech.recognise.mock.lastCall?.[1]).toMatchObject(expected);
});

test.each([
	[
		"a recording's piece no longer tells a word that has left the dictionary",
		{ isPiece: true },
		"Ann Lee, Zed",
	],
	["who asks just now says which words they want", {}, "Ann Lee, Talvenmark, Zed"],
] as const)("%s", async (_case, work, expected) => {
	// The dictionary holds "Zed" and "Ann Lee". For a piece the prompt is split at ", " and
	// "Talvenmark" is dropped, while the rest keeps the prompt's order and not the dictionary's.
	const speech = start(KEPT_SETTINGS);
	const choice = { hearer: onThisComputer(), initialPrompt: "Ann Lee, Talvenmark, Zed" };
	await speech.inForce.recognise(new Uint8Array(2), choice, { context: "meeting", ...work });
	expect(speech.recognise.mock.lastCall?.[1].initialPrompt).toBe(expected);
});

test("a service that is left in the middle hears no more, and the next one hears it all", async () => {
	const speech = start(server("http://a.local"));
	// This first attempt ends only through its signal, so the test would hang if leaving the
	// server didn't abort it. The second attempt gets the default mock, which answers at once.
	speech.recognise.mockImplementationOnce(
		(_audio, _choice, { signal }) =>
			new Promise((_, reject) => {
				signal?.addEventListener("abort", () => reject(new Error("aborted")));
			}),
	);
	const heard = hear(speech);
	speech.choose(server("http://a.local/v1")); // the same server
	speech.choose(KEPT_SETTINGS);
	expect(await heard).toMatchObject({ text: "Words" });
	expect(speech.heardBy()).toHaveLength(2);
	expect(speech.recognise.mock.lastCall?.[1].hearer.route).toBe("whisper");
});

// Two calls mean one retry. That takes both an onOffline and an error that may pass with time, so
// ENOTFOUND without onOffline and INVALID_KEY with it are both thrown after the first call.
test.each([
	["ENOTFOUND", true, 2],
	["ENOTFOUND", false, 1],
	["model_not_found", true, 2],
	["INVALID_KEY", true, 1],
])("after %s, what nobody waits for (%s) is asked %i times", async (code, isPatient, times) => {
	// This onOffline resolves without awaiting the pause it is handed, so the second attempt
	// follows immediately.
	const work = { context: "noteRecording", ...(isPatient && { onOffline: async () => {} }) } as const;
	const speech = start(server("http://a.local"));
	speech.recognise.mockRejectedValueOnce(Object.assign(new Error("no"), { code }));
	const heard = speech.inForce.recognise(new Uint8Array(2), asked, work);
	await heard.catch(() => {});
	expect(speech.recognise).toHaveBeenCalledTimes(times);
});
