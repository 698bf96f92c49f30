// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from "vitest";
import { builtInCatalogue } from "#models/builtInCatalogue.ts";
import { assignSpeech } from "#renderer/catalogue/assignSpeech.ts";
import { assignTextAgent } from "#renderer/catalogue/assignTextAgent.ts";
import { chooseEngines } from "#renderer/catalogue/chooseEngines.ts";
import { installPreset, takeUpPresetInstall, usePresetInstall } from "#renderer/catalogue/presetInstall.ts";
import { applyPresetSettings, captureCurrentPreset } from "#renderer/catalogue/presetSettings.ts";
import { getTextReader } from "#renderer/settings/selectors.ts";
import { getSettings, useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { resolveModelTiers } from "#utils/catalogue/merge/modelTierMerge.ts";
import { tierToPreset } from "#utils/catalogue/presets/modelPresets.ts";
import { readBy } from "#utils/reasoning/whoReads.ts";
import { byService, onThisComputer, whoHears } from "#utils/speech/whoHears.ts";
import { readDraft, writeDraft } from "./drafts.ts";

const initial = useSettingsStore.getState();
// The true replaces the whole state instead of merging, which also brings back store functions
// that a test has swapped for mocks. Clearing the storage removes a note of a preset being
// installed.
beforeEach(() => {
	localStorage.clear();
	useSettingsStore.setState(initial, true);
});

const address = "http://nas:1/v1";
// Each row holds the arguments for assignSpeech and assignTextAgent. The row with own servers adds
// the keys "s" and "t".
test.each<[string, Parameters<typeof assignSpeech>, Parameters<typeof assignTextAgent>]>([
	["this computer", [onThisComputer("nvidia", "parakeet-tdt-0.6b-v3")], [readBy("local", "qwen3-8b")]],
	["providers", [byService("groq", "whisper-large-v3")], [readBy("bedrock", "nova")]],
	["servers of one's own", [byService("custom", "w", address), "s"], [readBy("custom", "m", address), "t"]],
])("going through the set-up changes nothing by itself: %s", (_case, speech, language) => {
	assignSpeech(...speech);
	assignTextAgent(...language);
	// The two server keys are compared as well, next to what a preset captures.
	const inForce = () => ({
		...captureCurrentPreset(),
		keys: [getSettings().customTranscriptionApiKey, getSettings().textAgentCustomApiKey],
	});
	const before = inForce();
	// Reads and writes without an edit in between, like a user who only presses "Next".
	for (const role of ["speech", "text"] as const) writeDraft(role, readDraft(role));
	expect(inForce()).toEqual(before);
});

test("servers that an earlier version knew beside a provider stay, by the set-up and by their preset", () => {
	// The mode says "self-hosted" while the provider still says "openai", and the text agent has a
	// second address besides. The remote addresses are the ones that count.
	useSettingsStore.setState({
		useLocalWhisper: false,
		transcriptionMode: "self-hosted",
		cloudTranscriptionProvider: "openai",
		remoteTranscriptionUrl: address,
		textAgentMode: "self-hosted",
		textAgentProvider: "openai",
		textAgentModel: "m",
		textAgentCloudBaseUrl: "http://left.local",
		textAgentRemoteUrl: address,
	});
	const inForce = () => [whoHears(getSettings()), getTextReader()];
	const before = inForce();
	// Makes sure that the settings above really mean these servers; otherwise the comparisons
	// below could hold for the wrong reason.
	expect(before).toMatchObject([{ address }, { address }]);
	const office = { id: "office", name: "Office", ...captureCurrentPreset() };
	for (const role of ["speech", "text"] as const) writeDraft(role, readDraft(role));
	expect(inForce()).toEqual(before);
	// Moves both engines away, so that the equality at the end can only come from the preset.
	assignSpeech(onThisComputer("whisper", "base"));
	assignTextAgent(readBy("local"));
	applyPresetSettings(office);
	expect(inForce()).toEqual(before);
});

test("whoever has left a server of their own finds its address, key and model in the set-up", () => {
	const nas = "http://nas.local:1/v1";
	assignSpeech(byService("custom", "large", nas), "s");
	// Leaves the server without a new key, so "s" has to be found again together with the address.
	assignSpeech(byService("groq", "whisper-large-v3"));
	const { provider, server, models } = readDraft("speech");
	expect([provider, server, models.custom]).toEqual(["groq", { address: nas, key: "s" }, "large"]);
});

test("a key that a locked keyring hides isn't replaced by none", () => {
	assignTextAgent(readBy("custom", "m", address), "t");
	const save = vi.fn<(key: string) => void>();
	// The server is still set but its key reads as empty, as with a locked keyring. The draft then
	// holds "" on both sides of writeDraft's comparison, and the setter must not run.
	useSettingsStore.setState({ textAgentCustomApiKey: "", setTextAgentCustomApiKey: save });
	writeDraft("text", readDraft("text"));
	expect(save).not.toHaveBeenCalled();
});

const [low] = resolveModelTiers(builtInCatalogue.modelTiers, builtInCatalogue).tiers;
const preset = tierToPreset(low!);
// A row gives what happens during the install, the state expected after it and the Whisper model
// then in use. The callback tellSpeech reports that the speech model is ready; the returned
// boolean says whether all went well. "medium" comes from the preset, "base" is the model from
// before.
test.each<[string, (tellSpeech: () => void) => boolean, object, string]>([
	["it is in force", () => true, { status: "done", isInForce: true }, "medium"],
	[
		"engines chosen meanwhile stay",
		() => {
			// The install ends well, but the choice made during it wins: the status is "done"
			// while the preset is not in force.
			assignSpeech(onThisComputer("whisper", "tiny"));
			return true;
		},
		{ status: "done", isInForce: false },
		"tiny",
	],
	[
		"a look at a provider took nothing from it",
		() => {
			// Picks a provider without naming a model, which does not count as choosing another
			// engine.
			chooseEngines({ speech: byService("groq", "") });
			return true;
		},
		{ status: "done", isInForce: true },
		"medium",
	],
	["a failure changes nothing", () => false, { status: "failed", isInForce: false }, "base"],
	[
		"its speech model is in use already, whatever became of the other",
		(tellSpeech) => {
			// Speech is ready and the rest fails: the status is "failed", yet the speech model is
			// taken into use.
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
	// The installer is passed in, so nothing is downloaded. The empty default covers a call
	// without the callback.
	const ended = installPreset(preset, async (_steps, tellSpeech = () => {}) => install(tellSpeech));
	// Checked before the await: the store has to say "installing" as soon as installPreset is
	// called.
	expect(usePresetInstall.getState()).toMatchObject({ preset, status: "installing" });
	await ended;
	expect(usePresetInstall.getState()).toMatchObject(status);
	expect(getSettings().whisperModel).toBe(whisperModel);
});

test("engines that work together are only replaced by both new ones", async () => {
	// The difference from the table above: a language model is assigned already. The same half
	// success now leaves "base" in place, since the new speech model may not come without its
	// partner.
	assignTextAgent(readBy("local", "qwen3-8b"));
	await installPreset(preset, async (_steps, tellSpeech) => {
		tellSpeech?.();
		return false;
	});
	expect(getSettings().whisperModel).toBe("base");
});

test("a preset whose key is missing replaces nobody, also once its models are here", async () => {
	// Turns the speech half into a provider for which this test stores no key.
	const half = { route: "ownProvider", cloudProvider: "openai", cloudModel: "whisper-1" } as const;
	await installPreset({ ...preset, stt: { ...preset.stt, ...half } }, async (_steps, tellSpeech) => {
		tellSpeech?.();
		return true;
	});
	// The install itself reports success, so it is the missing key that keeps the preset out of
	// force and the old speech engine in place.
	expect(usePresetInstall.getState().isInForce).toBe(false);
	expect(whoHears(getSettings())).toEqual(onThisComputer("whisper", "base"));
});

test("after a restart, no preset replaces engines that were chosen since", async () => {
	// A promise that never settles leaves the install unfinished. Awaiting it would hang the test.
	void installPreset(preset, () => new Promise(() => {})); // the application ends before
	assignSpeech(onThisComputer("whisper", "small"));
	takeUpPresetInstall();
	// The note in the storage goes away some time after the call, so the test waits for that
	// before it looks at the model.
	await vi.waitFor(() => expect(localStorage.getItem("presetBeingInstalled")).toBeNull());
	expect(getSettings().whisperModel).toBe("small");
});
