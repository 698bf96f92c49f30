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
	const chosen = {
		textAgentMode: "providers",
		textAgentProvider: "openai",
		textAgentModel: "gpt-5-mini",
	} as const;
	useSettingsStore.setState({ ...initial, ...chosen }, true);
	processText.mockReset().mockResolvedValue("Tidy.");
});

const server = "http://nas.local";
test.each<[string, Partial<SettingsValues>, string, object]>([
	["an ordinary sentence", {}, "buy chairs", { kind: "cleanup", config: { provider: "openai" } }],
	["the agent's name", {}, "Hey Nova! Buy chairs", { kind: "agent", model: "gpt-5-mini" }],
	["without an agent", { useDictationAgent: false }, "Hey Nova", { kind: "cleanup" }],
	["no model", { textAgentModel: "" }, "Hey Nova", { kind: "skip" }],
	["cleanup off", { useCleanupModel: false }, "Hey Nova", { kind: "skip" }],
	[
		"a server that knows its model",
		{ textAgentModel: "", textAgentMode: "self-hosted", textAgentRemoteUrl: server },
		"Hey Nova",
		{ kind: "agent", model: "", config: { provider: "lan", lanUrl: server } },
	],
	[
		"clean-up's own choice, as earlier versions had it",
		{ cleanupProvider: "groq", cleanupModel: "m" },
		"buy",
		{ model: "gpt-5-mini", config: { provider: "openai" } },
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
