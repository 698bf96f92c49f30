import { expect, test } from "vitest";
import { getSelectableCatalog } from "./shippedCatalogue.ts";

test("every rung of the ladder names two models that there are", () => {
	const { tiers, localProviders } = getSelectableCatalog();
	expect(tiers.map(({ id }) => id)).toEqual(["low", "medium", "high"]);
	for (const { stt, llm } of tiers) {
		expect(stt.sizeBytes).toBeGreaterThan(0);
		expect(localProviders.find(({ id }) => id === llm.providerId)?.models).toContainEqual(
			expect.objectContaining({ id: llm.id }),
		);
	}
});
