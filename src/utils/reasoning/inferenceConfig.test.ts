import { expect, test } from "vitest";
import { inferenceConfig } from "./inferenceConfig.ts";

test("a change keeps the other values, and nobody changes them from outside", () => {
	inferenceConfig.getConfig(8).maxTokens = 1;
	inferenceConfig.updateConfig(inferenceConfig.getConfigForUseCase("factual"));
	expect(inferenceConfig.getConfig(8)).toMatchObject({
		temperature: 0.1,
		topK: 20,
		maxTokens: 512,
		threads: 6,
	});
	inferenceConfig.updateConfig({ threads: 2 });
	expect([1, 8].map((processors) => inferenceConfig.getConfig(processors).threads)).toEqual([2, 2]);
	expect(inferenceConfig.getOptimalThreadCount(1)).toBe(1);
});
