// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import { AudioManager } from "#renderer/dictation/capture/audioManager.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import { getSettings, useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { DictationFailure } from "./dictationResult.ts";

// Vitest hoists this call above the imports, so the modules under test load with the flag already
// on. The module's other exports stay real.
vi.mock("#config/productFeatures.ts", async (load) => ({
	...(await load<object>()),
	CORVALEN_CLOUD_ROUTE_ENABLED: true,
}));

/**
 * The store is shared by all tests here, so its first state is kept to be put back after each one.
 */
const initial = useSettingsStore.getState();
afterEach(() => {
	// `true` replaces the whole state. A merge would leave behind keys that a test had added.
	useSettingsStore.setState(initial, true);
});

/**
 * Six ASCII letters make six bytes, the size that the tests below expect to arrive.
 */
const recording = new Blob(["speech"], { type: "audio/webm" });
/**
 * Sets the store and returns a manager that reads it live. The defaults choose a remote provider
 * without cleanup, and a test's own settings come last, so they can undo either.
 */
function listen(settings: Partial<SettingsValues>, replies: Partial<AppBridge> = {}) {
	const away = { useLocalWhisper: false, transcriptionMode: "providers" } as const;
	useSettingsStore.setState({ ...away, useCleanupModel: false, ...settings });
	return new AudioManager(standInBridge(replies), getSettings);
}
/**
 * Expects the work to fail and flattens the failure, so that a test can match its message beside
 * its code or message key. If the work succeeds, its result reaches the `instanceof` check and the
 * test fails there.
 */
const failure = async (work: Promise<unknown>) => {
	const error = (await work.catch((error: unknown) => error)) as DictationFailure;
	expect(error).toBeInstanceOf(DictationFailure);
	return { message: error.message, ...error.details };
};
const groq: Partial<SettingsValues> = { cloudTranscriptionProvider: "groq" };
/**
 * Makes a bridge method that rejects, with the code on the error as errorCode is expected to find
 * it. Without a code the property is undefined.
 */
const refuse = (message: string, code?: string) => async () => {
	throw Object.assign(new Error(message), { code });
};

test("a service is told whom the settings name and what helps it, and its losses are told", async () => {
	const transcribeDictation = vi.fn<AppBridge["transcribeDictation"]>(async () => ({
		text: "one [audio not transcribed] three",
		model: "whisper-large-v3-turbo",
		incomplete: true,
	}));
	// Groq is the provider asked, yet the result's source is "openai": the route keeps just
	// Mistral and OpenRouter as names of their own.
	const audio = listen({ ...groq, customDictionary: ["Acme Corp", "Zed"] }, { transcribeDictation });
	expect(await audio.processWithOpenAIAPI(recording)).toMatchObject({
		text: "one [audio not transcribed] three",
		source: "openai",
		model: "whisper-large-v3-turbo",
		lossReason: "Parts of the recording could not be recognised.",
	});
	// The first call's arguments show what was handed over: the six bytes, the chosen provider and
	// the two dictionary entries joined by a comma and a space.
	const [sent, { hearer, initialPrompt }] = transcribeDictation.mock.calls[0]!;
	expect([sent.length, hearer.provider, initialPrompt]).toEqual([6, "groq", "Acme Corp, Zed"]);
});

// An ordinary refusal keeps the service's words. A missing key is reworded with the provider's
// label, and since this is Groq, the text names the Control Panel alone.
test.each([
	["API Error: 401 no", "INVALID_KEY", "API Error: 401 no"],
	[
		"groq API key not configured",
		"API_KEY_MISSING",
		"Groq API key not found. Please set your API key in the Control Panel.",
	],
])("a service's refusal %j keeps its code", async (said, code, message) => {
	const audio = listen(groq, { transcribeDictation: refuse(said, code) });
	expect(await failure(audio.processWithOpenAIAPI(recording))).toMatchObject({ message, code });
});

/**
 * "no" is what the service's refusal says and "No model." is the local engine's reply; the route
 * joins both into one message.
 */
const BOTH_FAILED = "OpenAI API failed: no. Local fallback also failed: No model.";
test.each([
	[
		{ success: true, text: "Heard here." },
		{ text: "Heard here.", source: "local-fallback" },
	],
	[
		{ success: true, text: "Half.", incomplete: true as const },
		{ lossReason: "Parts of the recording could not be recognised." },
	],
	[{ success: false, message: "No model." }, { message: BOTH_FAILED }],
])("where it may, the engine on this computer steps in and answers %j", async (reply, expected) => {
	const transcribeLocalWhisper = async () => reply;
	const replies = { transcribeDictation: refuse("no"), transcribeLocalWhisper };
	const audio = listen({ ...groq, allowLocalFallback: true }, replies);
	// A rejection is turned into a value, so one expectation serves the rows that yield a result
	// and the row that yields an error.
	const outcome = await audio.processWithOpenAIAPI(recording).catch((error: unknown) => error);
	expect(outcome).toMatchObject(expected);
});

/**
 * These settings choose the account's cloud in place of a provider with the user's own key.
 */
const account: Partial<SettingsValues> = { cloudTranscriptionMode: "orvasi", isSignedIn: true };
const heard = { success: true, text: "hello there", clientTranscriptionId: "c", sttModel: "m" } as const;
// The last column is the text that must come out: the tidied words if the cloud answers, otherwise
// the recognised ones. Neither error code may make the dictation fail.
test.each<[string, Awaited<ReturnType<AppBridge["cloudReason"]>>, string]>([
	["tidies up", { success: true, text: "Hello there." }, "Hello there."],
	["has no answer", { success: false, error: "x", code: "EMPTY_RESPONSE" }, "hello there"],
	["has forgotten the account", { success: false, error: "x", code: "AUTH_EXPIRED" }, "hello there"],
])("words are safe when the cloud that heard them %s", async (_case, tidied, text) => {
	const cloudTranscribe = vi.fn<AppBridge["cloudTranscribe"]>(async () => heard);
	const cloudReason = vi.fn<AppBridge["cloudReason"]>(async () => tidied);
	const cleanup = { useCleanupModel: true, textAgentMode: "providers", textAgentProvider: "orvasi" } as const;
	const audio = listen(
		{ ...account, ...cleanup, preferredLanguage: "en-GB" },
		{ cloudTranscribe, cloudReason },
	);
	// The raw text is the same in every row, whether or not the cleanup has changed the words.
	expect(await audio.processWithCorvalenCloud(recording)).toMatchObject({
		text,
		rawText: "hello there",
		source: "orvasi",
		clientTranscriptionId: "c",
	});
	// The recogniser gets the base language, "en", while the cleanup below gets the full "en-GB",
	// which also tells the spelling.
	expect(cloudTranscribe.mock.calls[0]?.[1]).toEqual({ language: "en", sendLogs: "false" });
	// The model name and the audio size come from the recognition step, so this checks that they
	// are carried over to the cleanup request.
	expect(cloudReason.mock.calls[0]?.[1]).toMatchObject({
		language: "en-GB",
		sttModel: "m",
		audioSizeBytes: 6,
	});
});

test("an ended session says where to sign in again", async () => {
	const cloudTranscribe = async () =>
		({ success: false, error: "Session expired", code: "AUTH_EXPIRED" }) as const;
	const audio = listen(account, { cloudTranscribe });
	// The failure carries a key for a translated text, not just the service's own "Session
	// expired".
	expect(await failure(audio.processWithCorvalenCloud(recording))).toMatchObject({
		code: "AUTH_EXPIRED",
		messageKey: "hooks.audioRecording.errorDescriptions.sessionExpired",
	});
});
