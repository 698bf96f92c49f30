import { expect, test } from "vitest";
import type { TextChoice } from "#types/settings.ts";
import {
	canRead,
	isSameReader,
	readBy,
	settingsOf,
	type TextSettings,
	textChoiceOf,
	whoReads,
} from "./whoReads.ts";

const nas = "http://nas.local/v1";
test.each<[string, TextChoice, string, boolean]>([
	["a provider", { mode: "providers", provider: "groq", model: "m" }, "groq", true],
	["one without a model", { mode: "providers", provider: "groq", model: " " }, "groq", false],
	[
		"this computer, whatever was chosen before",
		{ mode: "local", provider: "openai", model: "m", remoteUrl: nas },
		"local",
		true,
	],
	[
		"a server of one's own, which knows its model",
		{ mode: "self-hosted", provider: "custom", cloudBaseUrl: nas },
		"lan",
		true,
	],
	["a server without its address", { mode: "self-hosted", provider: "groq" }, "lan", false],
	[
		"a cloud that can't be chosen",
		{ provider: "orvasi", cloudMode: "orvasi", isSignedIn: true },
		"openai",
		false,
	],
	["nobody", { mode: "enterprise" }, "bedrock", false],
])("%s", (_case, choice, provider, isAble) => {
	const reader = whoReads(choice);
	expect([reader.provider, canRead(reader)]).toEqual([provider, isAble]);
	expect(reader.address).toBe(provider === "lan" && isAble ? nas : "");
});

test.each<[TextChoice, string]>([
	[{ provider: "openai", model: "gpt-5-mini" }, "gpt-6-luna"],
	[{ provider: "groq", model: "llama-3.1-8b-instant" }, "openai/gpt-oss-20b"],
	[{ provider: "openai", model: "gpt-5.2" }, "gpt-5.2"],
	[{ mode: "self-hosted", model: "gpt-5-mini", remoteUrl: nas }, "gpt-5-mini"],
])("a model that its service has switched off gives way, and nobody else's: %j", (choice, model) => {
	expect(whoReads(choice).model).toBe(model);
});

test.each([
	readBy("local", "gemma"),
	readBy("groq", "big"),
	readBy("azure", "gpt"),
	readBy("custom", "", nas),
	readBy("lan", "m"),
])("whoever the settings are made to name is who reads: %j", (reader) => {
	const before: TextSettings = {
		textAgentMode: "self-hosted", // of an earlier version
		textAgentProvider: "openai",
		textAgentModel: "m",
		textAgentCloudMode: "orvasi",
		textAgentCloudBaseUrl: "http://left.local",
		textAgentRemoteUrl: "http://other.local",
		isSignedIn: true,
	};
	expect(whoReads(textChoiceOf({ ...before, ...settingsOf(reader) }))).toEqual(reader);
});

test.each([
	["another model of a service", readBy("groq", "big"), readBy("groq", "small"), true],
	["another service", readBy("groq", "m"), readBy("openai", "m"), false],
	["another server of one's own", readBy("lan", "m", nas), readBy("lan", "m", "http://other.local"), false],
	["another model on this computer, which holds one", readBy("local", "a"), readBy("local", "b"), false],
	["no model on this computer any more", readBy("local", "a"), readBy("local"), true],
])("%s", (_case, one, other, isSame) => {
	expect(isSameReader(one, other)).toBe(isSame);
});
