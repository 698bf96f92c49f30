/*
 * Checks that updates to the shared settings last, while a write to the object from getConfig
 * changes nothing.
 */
import { expect, test } from "vitest";
import { inferenceConfig } from "./inferenceConfig.ts";

test("what is changed holds for everybody, but not through a copy", () => {
	inferenceConfig.getConfig().maxTokens = 1;
	inferenceConfig.updateConfig(inferenceConfig.getConfigForUseCase("factual"));
	expect(inferenceConfig.getConfig()).toMatchObject({ temperature: 0.1, topK: 20, maxTokens: 512 });
	expect([1, 8].map((count) => inferenceConfig.getOptimalThreadCount(count))).toEqual([1, 6]);
});
