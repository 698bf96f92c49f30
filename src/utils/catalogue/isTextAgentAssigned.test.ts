import { expect, test } from "vitest";
import { isTextAgentAssigned, type TextAgentAssignment } from "./isTextAgentAssigned.ts";

const anthropic: TextAgentAssignment = {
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
const custom = { textAgentProvider: "custom", textAgentMode: "self-hosted" };
test.each<[string, Partial<TextAgentAssignment>, boolean]>([
	["a provider with its key", {}, true],
	["a provider without a model", { textAgentModel: " " }, false],
	["a key of blanks", { textAgentProvider: "groq" }, false],
	["no key needed", { textAgentProvider: "groq", textAgentCloudMode: "" }, true],
	["a provider without keys", { textAgentMode: "enterprise", textAgentProvider: "bedrock" }, true],
	["a model on this computer", { textAgentMode: "local", textAgentProvider: "local" }, true],
	["none on this computer", { ...custom, textAgentMode: "local", textAgentModel: "" }, false],
	[
		"an own server that knows its model",
		{ ...custom, textAgentModel: "", textAgentRemoteUrl: "http://a" },
		true,
	],
	[
		"an own server without its address",
		{ ...custom, textAgentCloudBaseUrl: "https://api.openai.com/v1" },
		false,
	],
])("%s", (_case, change, isAssigned) => {
	expect(isTextAgentAssigned({ ...anthropic, ...change })).toBe(isAssigned);
});
