// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { inferenceConfig } from "./inferenceConfig.ts";

test("a change keeps the other values, and nobody changes them from outside", () => {
	inferenceConfig.updateConfig(inferenceConfig.getConfigForUseCase("creative"));
	// This writes to a copy, so maxTokens is still 512 below, while the preset's values have come
	// in through updateConfig.
	inferenceConfig.getConfig().maxTokens = 1;
	expect(inferenceConfig.getConfig()).toMatchObject({ temperature: 0.8, topK: 100, maxTokens: 512 });
	expect(inferenceConfig.getConfig().threads).toBeGreaterThan(0);
});
