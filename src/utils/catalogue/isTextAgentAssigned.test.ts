/*
 * Rows vary one working set-up and ask whether somebody could read the user's text. Two conditions
 * must hold: the chosen reader can read, and a provider that uses a key has one that isn't blank.
 */
import { expect, test } from "vitest";
import { isTextAgentAssigned, type TextAgentAssignment } from "./isTextAgentAssigned.ts";

const anthropic: TextAgentAssignment = {
	isSignedIn: true,
	textAgentMode: "providers",
	textAgentProvider: "anthropic",
	textAgentModel: "m",
	textAgentCloudMode: "byok",
	textAgentCloudBaseUrl: "",
	textAgentRemoteUrl: "",
	openaiApiKey: "key",
	anthropicApiKey: "key",
	geminiApiKey: "",
	groqApiKey: " ",
	mistralApiKey: "",
	openrouterApiKey: "",
};
/**
 * Has neither model nor address, so a row must supply what makes it ready.
 */
const custom = { textAgentProvider: "custom", textAgentMode: "self-hosted", textAgentModel: "" } as const;
// Bedrock passes because no key is asked of it. An own server passes without a model once
// textAgentRemoteUrl is set; an address in textAgentCloudBaseUrl doesn't stand in for it.
test.each<[string, Partial<TextAgentAssignment>, boolean]>([
	["a provider with its key", {}, true],
	["a provider without a model", { textAgentModel: " " }, false],
	["a key of blanks", { textAgentProvider: "groq" }, false],
	[
		"a key is needed, whatever the account offered",
		{ textAgentProvider: "groq", textAgentCloudMode: "orvasi" },
		false,
	],
	["a provider without keys", { textAgentMode: "enterprise", textAgentProvider: "bedrock" }, true],
	["a model on this computer", { textAgentMode: "local", textAgentProvider: "local" }, true],
	["none on this computer", { ...custom, textAgentMode: "local" }, false],
	["an own server that knows its model", { ...custom, textAgentRemoteUrl: "http://a" }, true],
	[
		"an own server without its address",
		{ ...custom, textAgentCloudBaseUrl: "https://api.openai.com/v1" },
		false,
	],
])("%s", (_case, change, isAssigned) => {
	expect(isTextAgentAssigned({ ...anthropic, ...change })).toBe(isAssigned);
});
