/*
 * Rows of a remote catalogue are laid over a small built-in one, and the tests look at the merged
 * providers, the counts of what happened to the rows, and what remains selectable or findable
 * afterwards.
 */
import { expect, test } from "vitest";
import { builtInCatalogue } from "#models/builtInCatalogue.ts";
import {
	type CloudCatalogRow,
	findCloudModelById,
	mergeCloudModelCatalog,
	selectableCloudCatalog,
} from "./cloudModelCatalogMerge.ts";

const provider = (id: string, ...models: string[]) => ({
	id,
	name: id,
	models: models.map((model) => ({ id: model, name: model, description: "", contextLength: 9000 })),
});
/**
 * Two providers share the model id "a", so a row that matched by model id alone would show up in
 * the wrong one.
 */
const catalogue = {
	cloudProviders: [provider("one", "a", "b", "c"), provider("two", "a")],
	transcriptionProviders: [{ ...provider("speech", "s"), baseUrl: "" }],
};
const merge = (...rows: Partial<CloudCatalogRow>[]) =>
	mergeCloudModelCatalog(
		catalogue,
		rows.map((row) => ({ provider_id: "one", model_id: "a", ...row })),
	);

// The provider id is matched without its surrounding blanks. Null and 0 leave the old value, while
// false is a real value and is taken over.
test("a row changes the one model that it names, and only where it says something", () => {
	const before = structuredClone(catalogue);
	const merged = merge({
		provider_id: " one ",
		model_name: null,
		description: "New",
		context_length: 0,
		supports_temperature: false,
	});
	const [one, two] = merged.cloudProviders;
	expect(one?.models[0]).toEqual({
		id: "a",
		name: "a",
		description: "New",
		contextLength: 9000,
		supportsTemperature: false,
	});
	expect(two).toEqual(catalogue.cloudProviders[1]);
	// The merge must leave its input untouched.
	expect(catalogue).toEqual(before);
	expect(mergeCloudModelCatalog(builtInCatalogue, [])).toMatchObject({
		cloudProviders: builtInCatalogue.cloudProviders,
		transcriptionProviders: builtInCatalogue.transcriptionProviders,
	});
});

test("models with a priority come first, the others stay in their order", () => {
	// "d" is unknown and gets added; its priority 0 counts as one and sorts before 1. "b" has a
	// row without priority, so it is overridden but keeps its place after "a".
	const merged = merge({ model_id: "c", priority: 1 }, { model_id: "d", priority: 0 }, { model_id: "b" });
	expect(merged.cloudProviders[0]?.models.map(({ id }) => id)).toEqual(["d", "c", "a", "b"]);
	expect(merged).toMatchObject({ added: 1, overridden: 2, dropped: 0 });
});

test("rows without a place", () => {
	const merged = merge(
		{ model_id: "" },
		{ model_type: "LLM" },
		{ model_type: "embedding" },
		{ provider_id: "speech" },
		{ provider_id: "new" },
	);
	expect(merged).toEqual({ ...catalogue, added: 0, overridden: 0, dropped: 5 });
});

// Only "hidden" takes a model off the offer; "deprecated" leaves it selectable. The lookup also
// covers transcription models.
test("a retired model is offered no more, and found by those who use it", () => {
	const merged = merge({ status: "hidden" }, { model_id: "b", status: "deprecated" });
	const [one] = selectableCloudCatalog(merged).cloudProviders;
	expect(one?.models.map(({ id }) => id)).toEqual(["b", "c"]);
	expect(findCloudModelById(merged, "a")).toMatchObject({ hidden: true });
	expect(findCloudModelById(merged, "s")).toBe(merged.transcriptionProviders[0]?.models[0]);
});
