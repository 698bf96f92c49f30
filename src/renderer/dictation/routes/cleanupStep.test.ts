// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from "vitest";
import { setAgentName } from "#renderer/dictation/agentName.ts";
import { reasoningService } from "#renderer/reasoning/reasoningService.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import { getSettings, useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { cleanUpTranscription, resolveReasoningRoute } from "./cleanupStep.ts";

const initial = useSettingsStore.getState();
const processText = vi.spyOn(reasoningService, "processText");
beforeEach(() => {
	localStorage.clear();
	useSettingsStore.setState({ ...initial, cleanupModel: "gpt-5-mini" }, true);
	processText.mockReset().mockResolvedValue("Tidy.");
});

const unchosen = { cleanupModel: "" };
const server = "http://nas.local";
const own = { dictationAgentModel: "claude", dictationAgentProvider: "anthropic" };
const ofText = { ...unchosen, textAgentModel: "qwen", textAgentProvider: "local" };
test.each<[string, Partial<SettingsValues>, string, object]>([
	["an ordinary sentence", {}, "buy chairs", { kind: "cleanup", config: { provider: "openai" } }],
	["the agent's name", {}, "Hey Nova! Buy chairs", { kind: "agent", model: "gpt-5-mini" }],
	["without an agent", { useDictationAgent: false }, "Hey Nova", { kind: "cleanup" }],
	["no model", unchosen, "Hey Nova", { kind: "skip" }],
	["a model of the agent alone", { ...unchosen, ...own }, "buy chairs", { kind: "skip" }],
	[
		"the same, addressed",
		{ ...unchosen, ...own },
		"Hey Nova",
		{ model: "claude", config: { provider: "anthropic" } },
	],
	["only a model that all roles share", ofText, "buy", { model: "qwen", config: { provider: "local" } }],
	["cleanup off", { useCleanupModel: false }, "Hey Nova", { kind: "skip" }],
	[
		"a server of one's own without its key",
		{ cleanupMode: "self-hosted", cleanupRemoteUrl: server, textAgentCustomApiKey: "other" },
		"buy",
		{ config: { provider: "lan", lanUrl: server, customApiKey: "" } },
	],
	[
		"a server that knows its model, addressed",
		{ ...unchosen, cleanupMode: "self-hosted", cleanupRemoteUrl: server },
		"Hey Nova",
		{ kind: "agent", model: "", config: { provider: "lan", lanUrl: server } },
	],
	[
		"a custom server of all roles",
		{ ...ofText, textAgentProvider: "custom", textAgentCloudBaseUrl: server, cleanupCustomApiKey: "other" },
		"buy",
		{ config: { provider: "custom", baseUrl: server, customApiKey: "" } },
	],
	[
		"the account's cloud",
		{ isSignedIn: true, cleanupCloudMode: "orvasi" },
		"buy",
		{ config: { provider: "orvasi" } },
	],
])("%s", (_case, settings, text, route) => {
	useSettingsStore.setState(settings);
	expect(resolveReasoningRoute(text, getSettings(), "Nova")).toMatchObject(route);
});

const clean = (text: string) => cleanUpTranscription(text, "local", getSettings());

test("the agent gets its own prompt once it has a name", async () => {
	const promptOf = async () => {
		await clean("Nova, buy chairs");
		return processText.mock.lastCall?.[3]?.systemPrompt;
	};
	expect(await promptOf()).toBeUndefined();
	setAgentName("Nova");
	expect(await promptOf()).toContain("Nova");
});

test.each([
	["as the model has it", "uh tidy", "Tidy.", "Tidy."],
	["a loop", "uh tidy", "no ".repeat(6), "no no no"],
	["nothing", " uh tidy ", " \n", "uh tidy"],
	["too long a text", "x".repeat(12_801), "Tidy.", "x".repeat(12_801)],
	["the longest text", "x".repeat(12_800), "Tidy.", "Tidy."],
])("%s", async (_case, heard, answer, text) => {
	processText.mockResolvedValue(answer);
	await expect(clean(heard)).resolves.toBe(text);
});

test("words arrive as they were heard until the engine is built; an instruction isn't taken for words", async () => {
	setAgentName("Nova");
	const failure = Object.assign(new Error("no program"), { code: "LLAMASERVER_NOT_FOUND" });
	processText.mockRejectedValue(failure);
	await expect(clean("uh tidy")).resolves.toBe("uh tidy");
	await expect(clean("Nova, buy chairs")).rejects.toBe(failure);
});
