// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from "vitest";
import { type AppBridge, contract } from "#bridge/appBridge.ts";
import { openTestWindow } from "#testing/openTestWindow.ts";
import { KEPT_SETTINGS } from "#utils/settings/keptSettings.ts";
import { type SettingsState, STORED_KEYS, type StoredKey, setterName } from "./settingsState.ts";
import { SETTINGS } from "./settingsTable.ts";

// A window reads its settings from localStorage when its store is created, so leftovers of one
// test would change the next.
beforeEach(() => localStorage.clear());

test("a new installation has its usual settings", async () => {
	const { getSettings } = await openTestWindow();
	expect(getSettings()).toMatchObject({
		theme: "light",
		uiLanguage: "en",
		dictationTargetNoteId: null,
		cancelKey: "Shift+Escape",
		audioRetentionDays: 7,
		liveTranscriptIntervalSeconds: 90,
		batchTranscriptionChunkSeconds: 30,
		autoGroupIdleTimeoutMs: 1_800_000,
		whisperVadThreshold: 0.5,
	});
});

test("every setting survives its setter, the storage and a new window", async () => {
	const { getSettings } = await openTestWindow();
	// Flags are turned round and lists get an entry; other values mostly stay at their initial one
	// and must come back with the same type.
	const other = (key: StoredKey): unknown => {
		const { initial } = SETTINGS[key];
		if (key === "cleanupModel") return "own"; // an empty one would be taken from the shared model
		if (typeof initial === "boolean") return !initial;
		// The address matters: `gcalConnected` and `gcalEmail` are worked out from this list in
		// the next window.
		if (key === "gcalAccounts") return [{ email: "a@example.org" }];
		// A preset needs a string `id`, or reading the list drops it.
		if (Array.isArray(initial)) return key === "modelPresets" ? [{ id: "own" }] : ["Corvalen"];
		if (key === "dictationTargetNoteId") return 12;
		return initial;
	};
	const keys = STORED_KEYS.filter((key) => key !== "isSignedIn"); // it changes others
	// All setters run before anything is compared, so one that disturbs another setting is
	// noticed.
	for (const key of keys) (getSettings()[setterName(key)] as (value: unknown) => void)(other(key));
	const expected = Object.fromEntries(keys.map((key) => [key, other(key)]));
	expect(getSettings()).toMatchObject(expected);
	// The second window starts from the same storage, so its values have gone through `write` and
	// `read`.
	const next = await openTestWindow();
	expect(next.getSettings()).toMatchObject({ ...expected, gcalConnected: true, gcalEmail: "a@example.org" });
});

// These texts are read at the start of a window, where the rules differ from those of a setter. A
// chunk length of "45.6" is rounded to 46, "" counts as 0 and is raised to 30, and "abc" gives 90.
// A flag that starts as true is off only for "false", so "0" reads as true.
test.each<[StoredKey, string, unknown]>([
	["theme", "blue", "auto"],
	["uiLanguage", "ZH_tw", "zh-TW"],
	["overlaySize", "huge", "medium"],
	["useLocalWhisper", "0", true],
	["allowLocalFallback", "1", false],
	["batchTranscriptionChunkSeconds", "45.6", 46],
	["batchTranscriptionChunkSeconds", "", 30],
	["batchTranscriptionChunkSeconds", "abc", 90],
	["brewContextPriorBrewCount", "9", 5],
	["brewContextPriorBrewCount", "2.7", 2],
	["brewContextPriorBrewCount", "x", 2],
	["dictationTargetNoteId", "-3", null],
	["cancelKey", "ESCAPE", "Shift+Escape"],
	["autoGroupIdleTimeoutMs", "abc", 1_800_000],
	["recordKey", "", ""],
	["selectedMicDeviceId", "12", "12"],
	["modelPresets", '[{"id":"a"},{},null]', [{ id: "a" }]],
	["modelPresets", "{}", []],
	["customDictionary", "not JSON", []],
])("%s stored as '%s' reads %j", async (key, stored, expected) => {
	// Must come before the window opens, because the store reads the storage once while it is
	// created.
	localStorage.setItem(key, stored);
	const { getSettings } = await openTestWindow();
	expect(getSettings()[key]).toEqual(expected);
});

/**
 * What the voice activity settings send at their initial values, without the threshold. Changing
 * one of them sends the whole group.
 */
const VOICE_ACTIVITY = {
	dictationSileroEnabled: true,
	noteRecordingSileroEnabled: true,
	meetingSileroEnabled: true,
	minSpeechDurationMs: 250,
	minSilenceDurationMs: 200,
	maxSpeechDurationS: 30,
	speechPadMs: 100,
	samplesOverlap: 0.5,
};
type Told = Partial<Record<keyof AppBridge, unknown[]>>;
// Each case gives a change, the state after it and the exact bridge calls. A refused or unchanged
// size makes no call, and 0 days is both kept and told as 1. Nonsense for the brew count gives the
// lower end 0 here, whereas reading it from the storage gives 2.
test.each<[string, (state: SettingsState) => void, Partial<SettingsState>, Told]>([
	["a size that doesn't exist", (s) => s.setOverlaySize("huge" as never), { overlaySize: "medium" }, {}],
	["the same size", (s) => s.setOverlaySize("medium"), { overlaySize: "medium" }, {}],
	[
		"another size",
		(s) => s.setOverlaySize("large"),
		{ overlaySize: "large" },
		{ notifyOverlaySizeChanged: ["large"] },
	],
	["too many brews", (s) => s.setBrewContextPriorBrewCount(9), { brewContextPriorBrewCount: 5 }, {}],
	["nonsense", (s) => s.setBrewContextPriorBrewCount("x" as never), { brewContextPriorBrewCount: 0 }, {}],
	["0 days", (s) => s.setAudioRetentionDays(0), { audioRetentionDays: 1 }, { syncAudioRetention: [1] }],
	[
		"a threshold beyond its limit",
		(s) => s.setWhisperVadThreshold(2),
		{ whisperVadThreshold: 0.95 },
		{ setWhisperVadConfig: [{ ...VOICE_ACTIVITY, threshold: 0.95 }] },
	],
	[
		"one half of the microphone choice",
		(s) => s.setPreferBuiltInMic(false),
		{ preferBuiltInMic: false },
		{ notifyMicDeviceChanged: [{ preferBuiltInMic: false, selectedMicDeviceId: "abc" }] },
	],
	[
		"what the main process knows without a window",
		(s) => s.setNoteFilesEnabled(true),
		{ noteFilesEnabled: true },
		{ syncKeptSettings: [{ ...KEPT_SETTINGS, noteFilesEnabled: true }] },
	],
	["a language", (s) => s.setUiLanguage("fr_FR"), { uiLanguage: "fr" }, { setUiLanguage: ["fr"] }],
])("%s", async (_case, change, expected, told) => {
	// Shows that the half of the microphone choice that didn't change is sent along.
	localStorage.setItem("selectedMicDeviceId", "abc");
	const calls: Told = {};
	// Every member of the bridge gets a recorder, so a call that no case expects fails the
	// comparison.
	const names = Object.values(contract).flatMap((table) => Object.keys(table)) as (keyof AppBridge)[];
	const members = names.map((name) => [name, record(calls, name)]);
	const { getSettings } = await openTestWindow(Object.fromEntries(members));
	// Forgets what the window told at its start. The keys are deleted one by one because the
	// recorders hold this very object.
	for (const name of Object.keys(calls)) delete calls[name as keyof Told];
	change(getSettings());
	// The setter doesn't wait for the main process, so the calls may arrive after it has returned.
	await vi.waitFor(() => expect(calls).toEqual(told));
	expect(getSettings()).toMatchObject(expected);
});
const record =
	(calls: Told, name: keyof AppBridge) =>
	async (...args: unknown[]) => {
		// Keeps the arguments of the last call only; an earlier one of the same member is
		// replaced.
		calls[name] = args;
		return { success: true };
	};
