// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import { languageModelSkip } from "#renderer/catalogue/modelGate.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import type { DownloadJob } from "#types/downloads.ts";
import type { ModelWizardOptions } from "#types/modelWizard.ts";
import type { SpeechReadiness } from "#types/speechReadiness.ts";
import { findMissingModel } from "./startChecks.ts";

/**
 * Taken when the module loads, before a test has changed anything; each test starts from it.
 */
const initial = useSettingsStore.getState();
beforeEach(() => {
	localStorage.clear();
	localStorage.setItem("onboardingCompleted", "true");
	// `true` replaces the whole state instead of merging, so a key that an earlier test set can't
	// leak into the next one.
	useSettingsStore.setState(initial, true);
});

/**
 * "absent" matters: with "offline" the check would answer with a notice of its own and never get
 * to the set-up.
 */
const noFile = { state: "missing", what: "model", reason: "absent", detail: "/m" } as const;
/**
 * Enough for the language model to count as there, so a case that spreads it can only lack speech.
 */
const chosen = { textAgentModel: "gemma" };
/**
 * Whether "small" is on the disk. If it is, a missing chosen model still counts as ready speech.
 */
const listModels = (isOtherThere: boolean): Pick<AppBridge, "listWhisperModels"> => ({
	listWhisperModels: async () => ({
		success: true,
		models: [{ success: true, model: "small", downloaded: isOtherThere }],
		cache_dir: "/m",
	}),
});

// Settings laid over the fresh ones, what the bridge says of speech, and the role the set-up has
// to open with; null means it stays closed. An unassigned speech model gives "stt" although the
// bridge says "ready", because the bridge is then not asked.
test.each<
	[string, Partial<SettingsValues>, SpeechReadiness["state"] | "noFile", ModelWizardOptions["role"] | null]
>([
	["fresh settings", {}, "ready", "llm"],
	["fresh settings on an empty computer", {}, "noFile", "both"],
	["a speech model that was deleted", chosen, "noFile", "stt"],
	["no speech model chosen", { ...chosen, whisperModel: "" }, "ready", "stt"],
	["plain dictation", { useCleanupModel: false }, "ready", null],
	["an engine that is being built", {}, "building", null],
	["all there", chosen, "ready", null],
])("%s", async (_case, settings, speech, role) => {
	useSettingsStore.setState(settings);
	const asked: unknown[] = [];
	const bridge = standInBridge({
		...listModels(false),
		getSpeechReadiness: async () => (speech === "noFile" ? noFile : ({ state: speech } as SpeechReadiness)),
		// Pushes before its first await, so the request is already listed when the check returns,
		// although the check doesn't wait for it.
		showModelWizard: async (options) => {
			asked.push(options);
			return { success: true };
		},
	});
	const notice = await findMissingModel(bridge);
	expect(asked).toEqual(role ? [{ role, source: "gate" }] : []);
	// An engine that is being built gives a notice without a set-up: there is nothing to choose,
	// only to wait for.
	expect(notice !== null).toBe(role !== null || speech === "building");
	const engines = {
		both: "Speech-to-Text and Language Model",
		stt: "Speech-to-Text",
		llm: "a Language Model",
	};
	expect(role && notice?.description).toBe(role && `Set up ${engines[role]} before recording.`);
	// From here on a missing language model no longer counts. The "llm" case turns to null, while
	// "both" still has a notice because its speech model is missing.
	languageModelSkip.set(true);
	const isSpeechUsable = speech === "ready" && role !== "stt";
	expect((await findMissingModel(bridge)) === null).toBe(isSpeechUsable);
});

// The last column is the notice's title; undefined stands for no notice at all.
test.each<[string, SpeechReadiness, string | undefined]>([
	["without any speech model nobody speaks in vain", noFile, "Still downloading"],
	[
		"one that waits for a network isn't on its way",
		{ ...noFile, reason: "offline" },
		"The speech model is missing",
	],
	["with one the words come as they were heard", { state: "ready" }, undefined],
])("while the chosen models are coming, nobody is asked for them again: %s", async (_case, speech, title) => {
	const showModelWizard = vi.fn<AppBridge["showModelWizard"]>();
	const bridge = standInBridge({
		...listModels(false),
		getSpeechReadiness: async () => speech,
		// The settings are fresh, so the language model is missing in all three cases. A running
		// speech download is enough to keep the set-up closed; the offline case returns before the
		// downloads are even looked at.
		getDownloadJobs: async () => [{ kind: "speech", status: "downloading" } as DownloadJob],
		showModelWizard,
	});
	expect((await findMissingModel(bridge))?.title).toBe(title);
	expect(showModelWizard).not.toHaveBeenCalled();
});

test("until the chosen speech model is here, another one does its work", async () => {
	// "large" is chosen and missing, but "small" is downloaded, so speech is taken as ready and
	// nothing is left to ask for.
	useSettingsStore.setState({ ...chosen, whisperModel: "large" });
	const bridge = standInBridge({ ...listModels(true), getSpeechReadiness: async () => noFile });
	expect(await findMissingModel(bridge)).toBeNull();
});

test("a language model on its way brings no speech", async () => {
	const showModelWizard = vi.fn<AppBridge["showModelWizard"]>(async () => ({ success: true }));
	const bridge = standInBridge({
		...listModels(false),
		getSpeechReadiness: async () => noFile,
		// While speech is missing only "speech" jobs count, so this one doesn't hold the set-up
		// back.
		getDownloadJobs: async () => [{ kind: "language", status: "downloading" } as DownloadJob],
		showModelWizard,
	});
	expect((await findMissingModel(bridge))?.title).toBe("Models required");
	expect(showModelWizard).toHaveBeenCalledOnce();
});

test("while the first run asks for models, no second window does", async () => {
	localStorage.removeItem("onboardingCompleted");
	const showModelWizard = vi.fn<AppBridge["showModelWizard"]>(async () => ({ success: true }));
	const bridge = standInBridge({ showModelWizard });
	expect((await findMissingModel(bridge))?.title).toBe("Models required");
	expect(showModelWizard).not.toHaveBeenCalled();
	// The first run still isn't completed; the step alone decides that the set-up may open now.
	localStorage.setItem("onboardingCurrentStep", "3");
	await findMissingModel(bridge);
	expect(showModelWizard).toHaveBeenCalledOnce();
});
