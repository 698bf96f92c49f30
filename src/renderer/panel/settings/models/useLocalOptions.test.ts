// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { assignTextAgent } from "#renderer/catalogue/assignTextAgent.ts";
import { findWantedPreset, installPreset } from "#renderer/catalogue/presetInstall.ts";
import { captureCurrentPreset, saveUserPreset } from "#renderer/catalogue/presetSettings.ts";
import { getTextReader } from "#renderer/settings/selectors.ts";
import { readBy } from "#utils/reasoning/whoReads.ts";
import { localPanelProps } from "./useLocalOptions.ts";

/**
 * A service in place of a local model, for the case in which the user turns to somebody else
 * during a download.
 */
const remote = readBy("openai", "gpt-5.2");

// Each row holds what happens between request and arrival, and the ids that must be chosen in the
// end. The last request that was accepted counts: after "gemma" and then "qwen" both arrive, but
// only "qwen" is chosen.
test.each([
	["nothing else was chosen", () => {}, ["gemma"]],
	["somebody else was chosen", () => assignTextAgent(remote), []],
	["another one was asked for", (ask: (id: string) => void) => ask("qwen"), ["qwen"]],
	["another one was refused", (ask: (id: string) => void) => ask("refused"), ["gemma"]],
])("a model that arrives is used if %s meanwhile", (_case, meanwhile, used) => {
	assignTextAgent(readBy("local"));
	// Holds what is to be called when a download is finished, so the test decides when models
	// arrive.
	const arrivals: (() => void)[] = [];
	// A refused download never calls begin, so it leaves no trace and the earlier request for
	// "gemma" still stands.
	const downloadModel = (id: string, begin: () => () => void) => id !== "refused" && arrivals.push(begin());
	const choose = vi.fn<(id: string) => void>();
	const { onDownload } = localPanelProps(
		"text",
		[{ options: [], download: { downloadModel } } as never],
		choose,
	);
	// The order matters: request, then the event in between, then the arrivals.
	onDownload("gemma");
	meanwhile(onDownload);
	for (const arrive of arrivals) arrive();
	expect(choose.mock.calls.flat()).toEqual(used);
});

// Here the deleted model was the only one of its engine, so a successor can only come from the
// other engine, and only if that isn't marked useless.
test.each([
	["one of the other engine is in force", false, ["other"]],
	["none is, if the other engine isn't here", true, []],
])("after the last model of an engine was deleted, %s", async (_case, isUseless, chosen) => {
	assignTextAgent(readBy("local", "gemma"));
	// The list isn't updated by the deletion, so "gemma" still counts as downloaded in it. It must
	// be passed over because of its id.
	const kindOf = (id: string) => ({
		options: [{ id, isDownloaded: true }],
		download: { deleteModel: async () => true },
	});
	const choose = vi.fn<(id: string) => void>();
	localPanelProps("text", [kindOf("gemma"), { ...kindOf("other"), isUseless }] as never, choose).onDelete(
		"gemma",
	);
	// One turn of the microtask queue is enough: the deletion resolves at once, and its
	// continuation was queued before this one.
	await Promise.resolve();
	expect(choose.mock.calls.flat()).toEqual(chosen);
});

// Deleting "llama" while "gemma" is in force must choose nothing.
test.each([
	["the one in force", "gemma", ["qwen"]],
	["another one", "llama", []],
])("after %s was deleted, a model that is here is in force", async (_case, deleted, chosen) => {
	assignTextAgent(readBy("local", "gemma"));
	// "phi" is listed but not downloaded, so it can't follow. Of the two that are left, the test
	// expects "qwen", the later one in the list.
	const options = ["gemma", "llama", "qwen", "phi"].map((id) => ({ id, isDownloaded: id !== "phi" }));
	const choose = vi.fn<(id: string) => void>();
	const kind = { options, download: { deleteModel: async () => true } };
	localPanelProps("text", [kind as never], choose).onDelete(deleted);
	await Promise.resolve();
	expect(choose.mock.calls.flat()).toEqual(chosen);
});

/** Two are here, and what is asked for arrives when a test says so. */
function offerModels(inForce: string) {
	// Unlike the mocks above, this really assigns the model, so the tests below can ask
	// getTextReader what is in force.
	const choose = (model: string) => assignTextAgent(readBy("local", model));
	choose(inForce);
	const arrivals: (() => void)[] = [];
	const download = {
		deleteModel: async () => true,
		downloadModel: (_id: string, begin: () => () => void) => arrivals.push(begin()),
	};
	const options = ["gemma", "llama"].map((id) => ({ id, isDownloaded: true }));
	return { arrivals, ...localPanelProps("text", [{ options, download } as never], choose) };
}

// The step to "llama" is only a stopgap after the deletion and must not cancel the request for
// "qwen".
test("a model that is on its way is also used if the one in force was deleted to make room", async () => {
	const { arrivals, onDownload, onDelete } = offerModels("gemma");
	onDownload("qwen");
	onDelete("gemma");
	// The deletion is asynchronous; the arrival has to come after the stopgap is in force, or the
	// case wouldn't be tested.
	await vi.waitFor(() => expect(getTextReader().model).toBe("llama"));
	for (const arrive of arrivals) arrive();
	expect(getTextReader().model).toBe("qwen");
});

// The callback plays the time in which the preset is being installed. Meanwhile "gemma" arrives
// and is deleted, and "llama" steps in; "qwen" from the preset must still win once the callback
// returns true.
test("a preset comes into force after all that was only chosen until it was here", async () => {
	const { arrivals, onDownload, onDelete } = offerModels("");
	onDownload("gemma");
	const { stt, llm } = captureCurrentPreset();
	const preset = { id: "own", name: "Own", stt, llm: { ...llm, model: "qwen" } };
	await installPreset(preset, async () => {
		for (const arrive of arrivals) arrive();
		expect(getTextReader().model).toBe("gemma");
		onDelete("gemma");
		await vi.waitFor(() => expect(getTextReader().model).toBe("llama"));
		return true;
	});
	expect(getTextReader().model).toBe("qwen");
});

// The opposite order: the preset puts "llama" in force first, and "qwen", requested during the
// install, replaces it on arrival.
test("a model that was asked for after a preset is used, also if the preset is here first", async () => {
	const { arrivals, onDownload } = offerModels("gemma");
	const { stt, llm } = captureCurrentPreset();
	const preset = { id: "own", name: "Own", stt, llm: { ...llm, model: "llama" } };
	await installPreset(preset, async () => {
		onDownload("qwen");
		return true;
	});
	expect(getTextReader().model).toBe("llama");
	for (const arrive of arrivals) arrive();
	expect(getTextReader().model).toBe("qwen");
});

// The callback reports success although "llama", which the preset needs, was deleted in it. The
// deletion must have withdrawn the preset, so "gemma" stays.
test("a preset that has lost one of its models on the way doesn't come into force", async () => {
	const { onDelete } = offerModels("gemma");
	const { stt, llm } = captureCurrentPreset();
	const preset = { id: "own", name: "Own", stt, llm: { ...llm, model: "llama" } };
	saveUserPreset(preset);
	await installPreset(preset, async () => {
		onDelete("llama");
		await vi.waitFor(() => expect(findWantedPreset()).toBeNull());
		return true;
	});
	expect([findWantedPreset(), getTextReader().model]).toEqual([null, "gemma"]); // an install that fails is wanted for a while
});
