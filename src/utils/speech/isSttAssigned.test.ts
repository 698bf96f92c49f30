/*
 * Changes a few settings of a working cloud setup and checks whether a speech engine still counts
 * as assigned.
 */
import { expect, test } from "vitest";
import { isSttAssigned } from "./isSttAssigned.ts";

/**
 * Only the OpenAI key is filled, so a provider that needs another key fails. The Whisper model is
 * set too, which must not help Parakeet.
 */
const cloud = {
	useLocalWhisper: false,
	transcriptionMode: "providers" as const,
	localTranscriptionProvider: "whisper" as const,
	whisperModel: "base",
	parakeetModel: "",
	cloudTranscriptionProvider: "openai",
	cloudTranscriptionMode: "byok",
	cloudTranscriptionModel: "whisper-1",
	cloudTranscriptionBaseUrl: "",
	openaiApiKey: "sk",
	groqApiKey: "",
	mistralApiKey: "",
	openrouterApiKey: "",
};
/**
 * Neither this preset nor the next has a model: here the mode can make up for it, there the
 * address.
 */
const orvasi = { cloudTranscriptionProvider: "orvasi", cloudTranscriptionModel: "" };
const custom = { cloudTranscriptionProvider: "custom", cloudTranscriptionModel: "" };

// In a mode other than "byok" the empty groq key isn't looked at.
test.each([
	["own key", {}, true],
	["no model", { cloudTranscriptionModel: " " }, false],
	["another provider's key", { cloudTranscriptionProvider: "groq" }, false],
	[
		"the same without keys of one's own",
		{ cloudTranscriptionProvider: "groq", cloudTranscriptionMode: "orvasi" },
		true,
	],
	["no provider counts as OpenAI", { cloudTranscriptionProvider: "" }, true],
	["a local model", { useLocalWhisper: true }, true],
	["local by its mode", { transcriptionMode: "local" as const, whisperModel: "" }, false],
	[
		"Parakeet without its model",
		{ useLocalWhisper: true, localTranscriptionProvider: "nvidia" as const },
		false,
	],
	["the account's cloud", { ...orvasi, cloudTranscriptionMode: "orvasi" }, true],
	["the account's cloud with own keys", orvasi, false],
	["an endpoint", { ...custom, cloudTranscriptionBaseUrl: "http://localhost" }, true],
	["an endpoint without address", custom, false],
])("%s", (_case, change, expected) => {
	expect(isSttAssigned({ ...cloud, ...change })).toBe(expected);
});
