/*
 * Merges hosted rows into the built-in local catalogue and checks both the resulting models and
 * the counts of rows added, overridden and dropped. The cases run from refused rows through
 * corrections and additions to rows that bring a new provider. Each merge starts from the same
 * imported catalogue, so the tests rely on the merge leaving that object unchanged.
 */
import { expect, test } from "vitest";
import { builtInCatalogue } from "#models/builtInCatalogue.ts";
import { type LocalCatalogRow, mergeLocalModelCatalog } from "./localModelCatalogMerge.ts";

const merge = (...rows: LocalCatalogRow[]) => mergeLocalModelCatalog(builtInCatalogue, rows);
const counts = ({ added, overridden, dropped }: ReturnType<typeof merge>) => [added, overridden, dropped];
const host = "https://models.example";

test("without rows, and with rows that can't be trusted, the catalogue is as it was built in", () => {
	// Taken before any merge, so that the last check can show that only a clone was written to.
	const before = structuredClone(builtInCatalogue);
	const { localProviders, whisperModels, parakeetModels } = builtInCatalogue;
	const builtIn = { localProviders, whisperModels, parakeetModels };
	expect(merge()).toEqual({ ...builtIn, added: 0, overridden: 0, dropped: 0 });
	// Each row fails for its own reason. "constructor" is looked up as an own key, so the
	// inherited one doesn't pass for a model, and the row has no download source. "nobody" is a
	// new provider without a prompt template, and "diarization" is a kind that the merge doesn't
	// place.
	const refused = merge(
		{ id: "base", kind: "whisper", fileName: "a..b.bin" },
		{ id: "Base", kind: "whisper", downloadUrl: `${host}/a.bin` },
		{ id: "new", kind: "whisper", downloadUrl: "http://models.example/a.bin" },
		{ id: "constructor", kind: "parakeet" },
		{ id: "qwen3-8b-q4_k_m", kind: "llm", hfRepo: "a/b/c" },
		{ id: "new", kind: "llm", providerId: "nobody", downloadUrl: `${host}/a.gguf` },
		{ id: "new", kind: "diarization", downloadUrl: `${host}/a.bin` },
	);
	expect(refused).toEqual({ ...builtIn, added: 0, overridden: 0, dropped: 7 });
	expect(builtInCatalogue).toEqual(before);
});

test("a row corrects a model where it stands, and hides it without taking it away", () => {
	const merged = merge(
		{ id: "base", kind: "whisper", name: "Basic", recommended: false, sizeBytes: 200_000_000 },
		{ id: "qwen3-8b-q4_k_m", kind: "llm", providerId: "llama", status: "hidden", priority: 100 },
	);
	expect(counts(merged)).toEqual([0, 2, 0]);
	expect(Object.keys(merged.whisperModels)).toEqual(Object.keys(builtInCatalogue.whisperModels));
	// False counts as given and replaces the mark, while fields absent from the row keep their
	// built-in values. The size text is worked out anew: 200,000,000 / 1,048,576 is about 190.7.
	expect(merged.whisperModels.base).toMatchObject({
		name: "Basic",
		description: "Good balance",
		fileName: "ggml-base.bin",
		recommended: false,
		expectedSizeBytes: 200_000_000,
		size: "190.7 MB",
	});
	const [qwen] = merged.localProviders;
	// Found by its id and replaced at the same index: priority doesn't sort these lists. Without
	// sizeBytes in the row the old size text stays.
	expect(qwen?.models[3]).toMatchObject({ id: "qwen3-8b-q4_k_m", hidden: true, size: "5.0GB" });
});

test("a model that a row adds can be fetched and stored, whichever way its file is named", () => {
	const { whisperModels, parakeetModels, localProviders, ...rest } = merge(
		{ id: "medium-en", kind: "whisper", downloadUrl: `${host}/ggml-medium.en.bin`, sizeBytes: 5_000_000 },
		{ id: "odd", kind: "whisper", downloadUrl: `${host}/?file=1` },
		{ id: "repo", kind: "whisper", hfRepo: "owner/name", fileName: "r.bin" },
		{ id: "v4", kind: "parakeet", downloadUrl: `${host}/parakeet-v4-int8.tar.bz2` },
		{ id: "tiny-llm", kind: "llm", providerId: "gemma", downloadUrl: `${host}/x?y` },
	);
	expect(rest).toEqual({ added: 5, overridden: 0, dropped: 0 });
	// The path of "/?file=1" ends in an empty name, so the file is called after the id, "odd.bin".
	expect(whisperModels).toMatchObject({
		"medium-en": { name: "medium-en", fileName: "ggml-medium.en.bin", expectedSizeBytes: 5_000_000 },
		odd: { fileName: "odd.bin" },
		repo: { downloadUrl: "https://huggingface.co/owner/name/resolve/main/r.bin" },
	});
	expect(parakeetModels.v4).toMatchObject({ extractDir: "parakeet-v4-int8", language: "multilingual" });
	const gemma = localProviders.find(({ id }) => id === "gemma");
	expect(gemma?.models.at(-1)).toMatchObject({ id: "tiny-llm", fileName: "x", contextLength: 0 });
});

test("the first model of a new provider brings the prompt's form", () => {
	const model = { kind: "llm", providerId: "new", hfRepo: "owner/name", fileName: "m.gguf" };
	const template = { promptTemplate: "{system} {user}" };
	// The order of the rows matters: "early" comes before any template and is dropped, "first"
	// creates the provider, and "second" then needs no template and can't rename it.
	const merged = merge(
		{ ...model, id: "early" },
		{ ...model, ...template, id: "unsafe", baseUrl: "http://models.example" },
		{ ...model, ...template, id: "first", providerName: "New" },
		{ ...model, id: "second", providerName: "Other" },
	);
	expect(counts(merged)).toEqual([2, 0, 2]);
	expect(merged.localProviders.at(-1)).toMatchObject({
		id: "new",
		name: "New",
		baseUrl: "https://huggingface.co",
		models: [{ id: "first" }, { id: "second" }],
	});
});
