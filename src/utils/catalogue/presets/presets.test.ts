import { expect, test } from "vitest";
import { readBy } from "#utils/reasoning/whoReads.ts";
import {
	captureLlmConfig,
	captureSttConfig,
	configsMatch,
	createPresetId,
	describeReadiness,
	type ModelPresetConfig,
	mergePresetLists,
	type PresetReadiness,
	usesMakersCloud,
} from "./modelPresets.ts";

const local = {
	stt: captureSttConfig({ useLocalWhisper: true, whisperModel: " turbo ", cloudTranscriptionModel: "m" }),
	llm: captureLlmConfig(readBy("local", "gemma")),
};
const hosted = {
	stt: { ...local.stt, route: "ownProvider" as const },
	llm: captureLlmConfig(readBy("groq", "big")),
};
const role = (provider: string, model = "big", server = "") => ({
	llm: captureLlmConfig(readBy(provider, model, server)),
});

test.each<[string, Partial<ModelPresetConfig>, Partial<ModelPresetConfig>, boolean]>([
	["the fields of the other route", local, { stt: { ...local.stt, cloudModel: "other" } }, true],
	["another model on this computer", local, { stt: { ...local.stt, localModel: "base" } }, false],
	["another route", local, { stt: hosted.stt }, false],
	["another provider", hosted, role("openai"), false],
	["another server", role("custom", "", "http://nas"), role("custom", "", "http://other"), false],
	["the address of somebody else", hosted, { llm: { ...hosted.llm, remoteUrl: "http://nas" } }, true],
	[
		"an address that nobody chose",
		hosted,
		{ stt: { ...hosted.stt, cloudBaseUrl: "https://api.openai.com/v1" } },
		true,
	],
	["thinking", hosted, { llm: { ...hosted.llm, disableThinking: true } }, true],
])("two pairings that differ by %s", (_case, config, change, isSame) => {
	const one = { ...local, ...config };
	expect(configsMatch(one, { ...one, ...change })).toBe(isSame);
});

const machine = {
	isModelKnown: (_kind: string, id: string) => id !== "retired",
	isModelInstalled: (_kind: string, id: string) => id !== "absent",
	hasApiKey: (provider: string) => provider !== "openai",
};
test.each<[string, Partial<ModelPresetConfig>, PresetReadiness]>([
	["all here", {}, "ready"],
	["no speech model", { stt: { ...local.stt, localModel: "" } }, "unavailable"],
	[
		"one to fetch beside one that nobody knows",
		{ stt: { ...local.stt, localModel: "absent" }, llm: { ...local.llm, model: "retired" } },
		"unavailable",
	],
	[
		"one to fetch beside a missing key",
		{ stt: { ...local.stt, localModel: "absent" }, ...role("openai") },
		"needsDownload",
	],
	["a missing key", role("openai"), "needsKey"],
	["a provider that takes none", role("bedrock"), "ready"],
	["a provider without a model", role("groq", ""), "unavailable"],
	["a server of one's own that knows its model", role("custom", "", "http://nas"), "ready"],
	["the maker's cloud", { llm: { ...hosted.llm, cloudMode: "orvasi" } }, "unavailable"],
])("readiness: %s", (_case, change, expected) => {
	const config = { ...local, ...change };
	expect(describeReadiness(config, machine)).toBe(expected);
	expect(usesMakersCloud(config)).toBe(_case === "the maker's cloud");
});

test("own presets replace a shipped one in its place, and what is damaged names no engine", () => {
	const shipped = ["low", "high"].map((id) => ({ id, name: id, builtin: true, ...local }));
	const merged = mergePresetLists(shipped, [{ id: "mine", ...hosted }, null, { id: "low" }, { name: "x" }]);
	expect(merged.map(({ id, builtin }) => [id, builtin])).toEqual([
		["low", false],
		["high", true],
		["mine", false],
	]);
	expect(merged.map((preset) => describeReadiness(preset, machine))).toEqual([
		"unavailable",
		"ready",
		"needsKey",
	]);
});

test.each([
	["My Work Setup!", "my-work-setup"],
	["  Fast & Light ", "fast-light"],
	["…", "preset"],
	["Medium", "medium-3"],
	[`${"a".repeat(39)} b`, `${"a".repeat(39)}-`],
])("the id of '%s'", (name, id) => {
	expect(createPresetId(name, [{ id: "medium" }, { id: "medium-2" }])).toBe(id);
});
