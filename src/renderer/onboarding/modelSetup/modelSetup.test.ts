// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from "vitest";
import { builtInCatalogue } from "#models/builtInCatalogue.ts";
import { assignSpeech, type SpeechChoice } from "#renderer/catalogue/assignSpeech.ts";
import { assignTextAgent, type TextAgentChoice } from "#renderer/catalogue/assignTextAgent.ts";
import { installPreset, takeUpPresetInstall, usePresetInstall } from "#renderer/catalogue/presetInstall.ts";
import { captureCurrentPreset } from "#renderer/catalogue/presetSettings.ts";
import { getSettings, useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { resolveModelTiers } from "#utils/catalogue/merge/modelTierMerge.ts";
import { tierToPreset } from "#utils/catalogue/presets/modelPresets.ts";
import { readDraft, writeDraft } from "./drafts.ts";

const initial = useSettingsStore.getState();
beforeEach(() => {
	localStorage.clear();
	useSettingsStore.setState(initial, true);
});

const address = "http://nas:1/v1";
test.each<[string, SpeechChoice, TextAgentChoice]>([
	[
		"this computer",
		{ route: "onDevice", localProvider: "nvidia", localModel: "parakeet-tdt-0.6b-v3" },
		{ route: "onDevice", provider: "local", model: "qwen3-8b" },
	],
	[
		"providers",
		{ route: "ownProvider", cloudProvider: "groq", cloudModel: "whisper-large-v3" },
		{ route: "ownProvider", provider: "bedrock", model: "nova" },
	],
	[
		"servers of one's own",
		{
			route: "ownProvider",
			cloudProvider: "custom",
			cloudModel: "w",
			cloudBaseUrl: address,
			customApiKey: "s",
		},
		{
			route: "ownProvider",
			provider: "custom",
			model: "m",
			cloudBaseUrl: address,
			remoteUrl: address,
			customApiKey: "t",
		},
	],
])("going through the set-up changes nothing by itself: %s", (_case, speech, language) => {
	assignSpeech(speech);
	assignTextAgent(language);
	const inForce = () => ({
		...captureCurrentPreset(),
		keys: [getSettings().customTranscriptionApiKey, getSettings().textAgentCustomApiKey],
	});
	const before = inForce();
	for (const role of ["stt", "llm"] as const) writeDraft(role, readDraft(role));
	expect(inForce()).toEqual(before);
});

test("a key that a locked keyring hides isn't replaced by none", () => {
	const choice = { provider: "custom", model: "m", cloudBaseUrl: address, remoteUrl: address };
	assignTextAgent({ route: "ownProvider", ...choice, customApiKey: "t" });
	const save = vi.fn<(key: string) => void>();
	useSettingsStore.setState({ textAgentCustomApiKey: "", setTextAgentCustomApiKey: save });
	writeDraft("llm", readDraft("llm"));
	expect(save).not.toHaveBeenCalled();
});

const [low] = resolveModelTiers(builtInCatalogue.modelTiers, builtInCatalogue).tiers;
const preset = tierToPreset(low!);
test.each<[string, (tellSpeech: () => void) => boolean, object, string]>([
	["it is in force", () => true, { status: "done", isInForce: true }, "medium"],
	[
		"engines chosen meanwhile stay",
		() => {
			assignSpeech({ route: "onDevice", localModel: "tiny" });
			return true;
		},
		{ status: "done", isInForce: false },
		"tiny",
	],
	["a failure changes nothing", () => false, { status: "failed", isInForce: false }, "base"],
	[
		"its speech model is in use already, whatever became of the other",
		(tellSpeech) => {
			tellSpeech();
			return false;
		},
		{ status: "failed", isInForce: false },
		"medium",
	],
	[
		"it is in force, speech first",
		(tellSpeech) => {
			tellSpeech();
			return true;
		},
		{ status: "done", isInForce: true },
		"medium",
	],
])("once a set-up's install has ended, %s", async (_case, install, status, whisperModel) => {
	const ended = installPreset(preset, async (_steps, tellSpeech = () => {}) => install(tellSpeech));
	expect(usePresetInstall.getState()).toMatchObject({ preset, status: "installing" });
	await ended;
	expect(usePresetInstall.getState()).toMatchObject(status);
	expect(getSettings().whisperModel).toBe(whisperModel);
});

test("engines that work together are only replaced by both new ones", async () => {
	assignTextAgent({ route: "onDevice", provider: "local", model: "qwen3-8b" });
	await installPreset(preset, async (_steps, tellSpeech) => {
		tellSpeech?.();
		return false;
	});
	expect(getSettings().whisperModel).toBe("base");
});

test("after a restart, no preset replaces engines that were chosen since", async () => {
	void installPreset(preset, () => new Promise(() => {})); // the application ends before
	assignSpeech({ route: "onDevice", localProvider: "whisper", localModel: "small" });
	takeUpPresetInstall();
	await vi.waitFor(() => expect(localStorage.getItem("presetBeingInstalled")).toBeNull());
	expect(getSettings().whisperModel).toBe("small");
});
