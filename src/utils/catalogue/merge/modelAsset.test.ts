/*
 * Checks which fault, if any, is reported for the texts that name a model's file and its source.
 * Each case spreads one of two valid assets and changes little, so that the expected fault is the
 * first one found.
 */
import { expect, test } from "vitest";
import { validateCatalogAsset } from "./modelAsset.ts";

const file = { id: "m", hfRepo: "owner/name", fileName: "Model-1.gguf" };
const address = { id: "m", downloadUrl: "https://models.example/a.bin" };

// An undefined reason means that the asset is valid. Empty and undefined fields count as not
// given. The id pattern takes one character and up to 63 more, hence 64 and 65; its $ doesn't
// match before a final line break.
test.each([
	["a file of a repository", file, undefined],
	["an address", { ...address, hfRepo: "", fileName: undefined }, undefined],
	["capitals in an id", { ...file, id: "Base" }, "bad-id"],
	["the longest id", { ...file, id: "a".repeat(64) }, undefined],
	["one more letter", { ...file, id: "a".repeat(65) }, "bad-id"],
	["a line break at the end", { ...file, id: "m\n" }, "bad-id"],
	["two full stops inside a name", { ...file, fileName: "a..b.gguf" }, "bad-file-name"],
	["a hidden file", { ...file, fileName: ".gguf" }, "bad-file-name"],
	["a folder", { ...file, fileName: "a/b.gguf" }, "bad-file-name"],
	["a name that the address doesn't need", { ...address, fileName: "a\\b" }, "bad-file-name"],
	["a repository within another", { ...file, hfRepo: "a/b/c" }, "bad-hf-repo"],
	["a repository of nobody", { ...file, hfRepo: "name" }, "bad-hf-repo"],
	["an open line", { ...address, downloadUrl: "http://models.example/a.bin" }, "bad-download-url"],
	["a blank after the address", { ...address, downloadUrl: `${address.downloadUrl} ` }, "bad-download-url"],
	["no address", { ...address, downloadUrl: "models.example" }, "bad-download-url"],
	["a repository without a file", { ...file, fileName: "" }, "no-download-source"],
])("%s", (_case, asset, reason) => {
	expect(validateCatalogAsset(asset).reason).toBe(reason);
});
