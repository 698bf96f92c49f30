/*
 * Checks which source decides a model's context window, with real catalogues over a test store and
 * only the machine's profile faked. The table runs before any rows are written; the last test then
 * stores some, and the store is shared, so this order matters.
 */
import { expect, test } from "vitest";
import { openTestStore } from "#testing/openTestStore.ts";
import { silentLog } from "#testing/silentLog.ts";
import { CloudModelCatalog } from "./cloudModelCatalog.ts";
import { LocalModelCatalog } from "./localModelCatalog.ts";
import { ModelContext } from "./modelContext.ts";

const GIB = 1024 ** 3;
const { store } = openTestStore();

/**
 * Each call builds a fresh context with no remembered windows. The cast lets a profile with
 * nothing but its memory stand in for a whole one.
 */
const contextOn = (machine: { totalRamBytes: number } | null) =>
	new ModelContext({
		databaseManager: store,
		localModelCatalog: new LocalModelCatalog(store, silentLog),
		cloudModelCatalog: new CloudModelCatalog(store, silentLog),
		machineProfiler: { getCachedMachineProfile: () => machine as never },
	});

test.each([
	["qwen3.5-9b-q4_k_m", 32_768],
	["llama-3.3-70b-versatile", 128_000],
	["anthropic/claude-sonnet-4", 128_000],
	["google/gemini-2.5-flash", 128_000], // also a model of speech, which has no window
	["gemini-2.5-flash", 200_000],
	["whisper-1", null],
	["", null],
])("the window of %s", (modelId, tokens) => {
	expect(contextOn(null).getModelContextLength(modelId)).toBe(tokens);
});

test("a local model has what this computer can hold, and what the server says of a model wins", () => {
	const context = contextOn({ totalRamBytes: 8 * GIB });
	const modelId = "gemma-3-4b-it-q4_k_m";
	expect(context.getModelContextLength(modelId)).toBe(9676);
	const row = { provider_id: "p", scope_type: "s", model_name: "", model_type: "llm", description: "" };
	store.updateCloudModels([
		{ ...row, model_id: modelId, context_length: 5000 },
		{ ...row, model_id: "", context_length: 8192 },
	]);
	// The first question above has already made the context remember the synced windows; without
	// this, the new row with 5000 would go unseen.
	context.invalidate();
	expect(context.getModelContextLength(modelId)).toBe(5000);
	// The local catalogue doesn't know this id, so there is no local window to work out.
	expect(context.getEffectiveLocalContextLength("gpt-5.5")).toBeNull();
});
