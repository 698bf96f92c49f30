import { truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { builtInCatalogue } from "#models/builtInCatalogue.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { ModelManager } from "./modelManager.ts";

test("a model counts as downloaded once its file is whole", async () => {
	const folder = temporaryFolder();
	const manager = new ModelManager(folder);
	const [whole, broken] = builtInCatalogue.localProviders.flatMap(({ models }) => models);
	for (const [model, bytes] of [
		[whole, 1_000_001],
		[broken, 1_000_000],
	] as const) {
		const path = join(folder, model!.fileName);
		writeFileSync(path, "");
		truncateSync(path, bytes); // sparse
	}
	const downloaded = (await manager.getModelsWithStatus()).filter(({ isDownloaded }) => isDownloaded);
	expect(downloaded.map(({ id, path }) => [id, path])).toEqual([[whole!.id, join(folder, whole!.fileName)]]);
	expect(await manager.isModelDownloaded(broken!.id)).toBe(false);
	await manager.deleteAllModels();
	expect(await manager.isModelDownloaded(whole!.id)).toBe(false);
});
