/*
 * Each row changes a few settings of one complete assignment and asks whether speech could still
 * be recognised. The settings first resolve to a hearer, whose model, key or address is then
 * checked.
 */
import { expect, test } from "vitest";
import { isSttAssigned, type SttAssignment } from "./isSttAssigned.ts";

/**
 * Complete as it stands: openai has a model and a key. The groq key is a single blank and
 * parakeetModel is empty, so switching to either must fail.
 */
const cloud: SttAssignment = {
	isSignedIn: true,
	anthropicApiKey: "",
	geminiApiKey: "",
	useLocalWhisper: false,
	transcriptionMode: "providers",
	localTranscriptionProvider: "whisper",
	whisperModel: "base",
	parakeetModel: "",
	cloudTranscriptionProvider: "openai",
	cloudTranscriptionMode: "byok",
	cloudTranscriptionModel: "m",
	cloudTranscriptionBaseUrl: "",
	openaiApiKey: "key",
	groqApiKey: " ",
	mistralApiKey: "",
	openrouterApiKey: "",
};
const without = { cloudTranscriptionModel: "", cloudTranscriptionBaseUrl: "" };
// A custom server is judged by its address alone, so it passes without a model. Other providers
// need a model, and a key where they use one; being signed in replaces neither.
test.each<[string, Partial<SttAssignment>, boolean]>([
	["an engine on this machine", { useLocalWhisper: true }, true],
	["the same by the mode alone", { transcriptionMode: "local" }, true],
	[
		"the other engine without its model",
		{ useLocalWhisper: true, localTranscriptionProvider: "nvidia" },
		false,
	],
	["a provider with its key", {}, true],
	["a provider without a model", without, false],
	["a key of blanks", { cloudTranscriptionProvider: "groq" }, false],
	[
		"a key is needed, whatever the account offered",
		{ openaiApiKey: "", cloudTranscriptionMode: "orvasi" },
		false,
	],
	["an unnamed provider takes the first key", { cloudTranscriptionProvider: "", openaiApiKey: "" }, false],
	[
		"an own address",
		{ ...without, cloudTranscriptionProvider: "custom", cloudTranscriptionBaseUrl: "http://a" },
		true,
	],
	["an own server without its address", { cloudTranscriptionProvider: "custom" }, false],
	[
		"a cloud that can't be chosen",
		{ ...without, cloudTranscriptionProvider: "orvasi", cloudTranscriptionMode: "orvasi" },
		false,
	],
])("%s", (_case, change, isAssigned) => {
	expect(isSttAssigned({ ...cloud, ...change })).toBe(isAssigned);
});
