/*
 * Exercises the catalogue caches and the integration connections through a test store, writing
 * rows and reading them back. The cases fix what happens to duplicates, missing values, empty
 * answers and failed updates, which differ from one table to the next.
 */
import { expect, test } from "vitest";
import { openTestStore } from "#testing/openTestStore.ts";

test("a cache is replaced whole, and only by rows that are whole", () => {
	const { store } = openTestStore();
	const model = {
		provider_id: "p",
		scope_type: "chat",
		model_id: "a:b",
		model_name: "First",
		model_type: "llm",
	};
	// A row without a model id is valid here, and its context length of 0 is read back as null.
	const anyModel = { ...model, model_id: "", context_length: 0 };
	// Both rows share the key `p:chat:a:b`, and the first one wins. The colon within the model id
	// has to survive the way back.
	expect(store.updateCloudModels([model, { ...model, model_name: "Second" }, anyModel])).toEqual({
		success: true,
	});
	const stored = store.getCloudModels();
	expect(stored).toMatchObject([
		{ model_id: "a:b", model_name: "First" },
		{ model_id: "", context_length: null },
	]);
	// The missing name reaches the table as null and the insert fails. The rows from before must
	// still be there, although they were deleted first.
	expect(store.updateCloudModels([{ ...model, model_name: undefined }])).toMatchObject({ success: false });
	expect(store.updateCloudModels([])).toEqual({ success: true, skipped: true });
	expect(store.getCloudModels()).toEqual(stored);
});

test("what the server leaves out", () => {
	const { store } = openTestStore();
	// The second row lacks a model id and is dropped. Here a context length of 0 stays 0.
	store.updateCloudModelCatalog([
		{ provider_id: "p", model_id: "m", streaming: false, context_length: 0 },
		{ provider_id: "p" },
	]);
	expect(store.getCloudModelCatalog()).toMatchObject([
		{ model_type: "llm", supports_thinking: null, streaming: false, context_length: 0, priority: null },
	]);
	// In this table the later duplicate wins, unlike in `updateCloudModels`.
	store.updateLocalModelCatalog([
		{ id: "x", kind: "llm", name: "1" },
		{ id: "x", kind: "llm", name: "2" },
	]);
	expect(store.getLocalModelCatalog()).toMatchObject([{ name: "2", recommended: false, priority: 100 }]);
	store.updateModelTierCatalog([{ id: "t" }]);
	expect(store.getModelTierCatalog()).toMatchObject([
		{ sttKind: "whisper", sttModelId: null, priority: 100 },
	]);
	store.updateIntegrationCatalog([
		{ slug: "slack", capabilities: ["push-note"] },
		{ slug: "odd", capabilities: "text" },
	]);
	// Both have the usual priority of 100, so the slug decides the order. Capabilities that aren't
	// a list read as an empty one.
	expect(store.getIntegrationCatalog()).toMatchObject([
		{ slug: "odd", capabilities: [] },
		{ display_name: "slack", capabilities: ["push-note"] },
	]);
	expect(store.updateModelTierCatalog("text" as never)).toEqual({
		success: false,
		error: "rows must be an array",
	});
	// An empty list does clear this table, where the cloud tables would skip it.
	expect(store.updateLocalModelCatalog([])).toEqual({ success: true });
	expect(store.getLocalModelCatalog()).toEqual([]);
});

test("a connection changes by what is given", () => {
	const { store } = openTestStore();
	const change = (changes: object) => {
		store.upsertIntegrationConnection({ slug: "slack", ...changes });
		return store.getIntegrationConnection("slack");
	};
	expect(change({ account_label: "Team", target_id: "C1", last_error: "FAILED" })).toMatchObject({
		footer_enabled: 1,
	});
	expect(change({ footer_enabled: false })).toMatchObject({
		target_id: "C1",
		last_error: "FAILED",
		footer_enabled: 0,
	});
	// Null means two things: it leaves `target_id` alone but clears `last_error`.
	expect(change({ target_id: null, last_error: null })).toMatchObject({
		target_id: "C1",
		last_error: null,
		footer_enabled: 0,
	});
	// An empty string is the way to clear the target.
	expect(change({ target_id: "" })).toMatchObject({ target_id: null, account_label: "Team" });
	expect(store.upsertIntegrationConnection({} as never)).toEqual({
		success: false,
		error: "slug is required",
	});
	expect(store.deleteIntegrationConnection("slack")).toEqual({ success: true });
	expect(store.getIntegrationConnections()).toEqual([]);
});
