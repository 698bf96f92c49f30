import { expect, test } from "vitest";
import { isSttAssigned, type SttAssignment } from "./isSttAssigned.ts";

const cloud: SttAssignment = {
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
	["no key needed", { cloudTranscriptionProvider: "groq", cloudTranscriptionMode: "orvasi" }, true],
	["an unnamed provider takes the first key", { cloudTranscriptionProvider: "", openaiApiKey: "" }, false],
	[
		"an own address",
		{ ...without, cloudTranscriptionProvider: "custom", cloudTranscriptionBaseUrl: "http://a" },
		true,
	],
	["an own server without its address", { cloudTranscriptionProvider: "custom" }, false],
	[
		"the maker's cloud",
		{ ...without, cloudTranscriptionProvider: "orvasi", cloudTranscriptionMode: "orvasi" },
		true,
	],
	["the maker's cloud with an own key", { ...without, cloudTranscriptionProvider: "orvasi" }, false],
])("%s", (_case, change, isAssigned) => {
	expect(isSttAssigned({ ...cloud, ...change })).toBe(isAssigned);
});
