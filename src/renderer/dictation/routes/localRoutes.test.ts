// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import { ensureAgentNameInDictionary, getAgentName, setAgentName } from "#renderer/dictation/agentName.ts";
import { AudioManager } from "#renderer/dictation/capture/audioManager.ts";
import { getSettings, useSettingsStore } from "#renderer/settings/settingsStore.ts";
import type { LocalTranscriptionOptions, LocalTranscriptionResult } from "#types/engines.ts";
import { DictationFailure } from "./dictationResult.ts";

/**
 * What it holds doesn't matter: the mocked engine answers with the given reply.
 */
const recording = new Blob(["speech"]);
type Engine = (audio: Uint8Array, options?: LocalTranscriptionOptions) => Promise<LocalTranscriptionResult>;
/**
 * A reply succeeds unless it says otherwise. Both engines are one mock, so their calls stand in
 * one list, in the order they were made.
 */
const listen = (reply: Partial<LocalTranscriptionResult>) => {
	const engine = vi.fn<Engine>(async () => ({ success: true, ...reply }));
	const bridge = standInBridge({ transcribeLocalWhisper: engine, transcribeLocalParakeet: engine });
	return { engine, audio: new AudioManager(bridge, getSettings) };
};

// With "auto" neither a language nor a prompt is passed, though the dictionary has words. "en-GB"
// becomes "en", and the prompt has "Kubernetes" without its blanks and without "Corvalen".
test.each([
	["auto", ["Corvalen", "Talvenmark"], {}],
	["en-GB", ["Corvalen", " Kubernetes "], { language: "en", initialPrompt: "Kubernetes" }],
])("whisper is told what helps it: %s, %j", async (preferredLanguage, customDictionary, hints) => {
	useSettingsStore.setState({ preferredLanguage, customDictionary });
	const { audio, engine } = listen({ text: "Hello there." });
	await audio.processWithLocalWhisper(recording, "base");
	await audio.processWithLocalParakeet(recording, "p");
	const told = engine.mock.calls.map(([, options]) => options);
	// Parakeet gets its model and no hints, whatever the language.
	expect(told).toEqual([{ model: "base", ...hints }, { model: "p" }]);
});

// A marker alone counts as silence, an empty text as a failure. Where a reply has both, `message`
// is told and not `error`. `toThrow` only looks for the text within the message.
test.each<[string, Partial<LocalTranscriptionResult>, string]>([
	["silence", { success: false, message: "No audio detected" }, "No audio detected"],
	["only a marker", { text: "[BLANK_AUDIO]" }, "No speech detected"],
	["an empty answer", { text: "" }, "Local Whisper failed: Local Whisper transcription failed"],
	[
		"a known failure",
		{ success: false, error: "x", message: "No model." },
		"Local Whisper failed: No model.",
	],
])("%s", async (_case, reply, message) => {
	const { audio } = listen(reply);
	await expect(audio.processWithLocalWhisper(recording, "base")).rejects.toThrow(message);
});

test("what was recognised survives an agent without an answer", async () => {
	const { audio } = listen({ text: "Hello there." });
	// Replaced on this one instance: recognition succeeds, and the step after it fails.
	audio.processTranscription = () => Promise.reject(new Error("out of memory"));
	// Turns the rejection into a value, so that its class and its details can both be checked.
	const failure = await audio.processWithLocalWhisper(recording, "base").catch((error: unknown) => error);
	expect(failure).toBeInstanceOf(DictationFailure);
	expect(failure).toMatchObject({
		message: "out of memory",
		details: { stage: "agent", rawText: "Hello there." },
	});
});

test("the agent's name follows its changes in the dictionary", () => {
	const words = () => getSettings().customDictionary;
	useSettingsStore.setState({ customDictionary: ["Talvenmark", "Kubernetes"] });
	ensureAgentNameInDictionary();
	// "Talvenmark" gives way to the current name, and the user's own word stays.
	expect(words()).toEqual(["Corvalen", "Kubernetes"]);
	setAgentName(" Nova ");
	setAgentName("Kubernetes");
	// "Nova" is gone again, and "Kubernetes", which was in the list before it became the name,
	// isn't there twice.
	expect([getAgentName(), words()]).toEqual(["Kubernetes", ["Corvalen", "Kubernetes"]]);
	// A blank name brings back "Corvalen", and the name given up leaves the dictionary, even
	// though it had been a word of its own.
	setAgentName(" ");
	expect([getAgentName(), words()]).toEqual(["Corvalen", ["Corvalen"]]);
});
