/*
 * Lays hosted rows over the built-in ladder, then looks up the speech and language model of each
 * rung that isn't hidden. A row can thus fail at two points: dropped in the merge, or added and
 * later listed as unresolved.
 */
import { expect, test } from "vitest";
import { builtInCatalogue } from "#models/builtInCatalogue.ts";
import { mergeModelTiers, resolveModelTiers, type TierCatalogRow } from "./modelTierMerge.ts";

const resolve = (...rows: TierCatalogRow[]) => {
	const { tiers, added, overridden, dropped } = mergeModelTiers(builtInCatalogue.modelTiers, rows);
	const { tiers: rungs, unresolved } = resolveModelTiers(tiers, builtInCatalogue);
	return { rungs, unresolved, counts: [added, overridden, dropped] };
};
const ids = ({ rungs }: ReturnType<typeof resolve>) => rungs.map(({ id }) => id);

test("every built-in rung names two models that there are", () => {
	const built = resolve();
	expect(ids(built)).toEqual(["low", "medium", "high"]);
	expect(built.rungs[0]).toMatchObject({
		stt: { id: "medium", sizeBytes: 1500 * 1_048_576 },
		llm: { id: "gemma-3-1b-it-q4_k_m", providerId: "gemma" },
	});
});

test("hosted rungs", () => {
	// These values count as given, so they replace the built-in ones: "low" moves to priority 100.
	const cached = { sttKind: "whisper", priority: 100 }; // what the store makes of empty columns
	const parakeet = { sttKind: "parakeet", sttModelId: "parakeet-tdt-0.6b-v3" };
	const llmModelId = "gemma-3-4b-it-q4_k_m";
	const hosted = resolve(
		{ ...cached, id: "low", llmModelId },
		{ ...cached, id: "medium", status: "hidden" },
		{ ...parakeet, id: "fast", llmModelId, priority: 30 },
		{ ...parakeet, id: "half" },
		{ ...parakeet, id: "odd", sttKind: "other", llmModelId },
		{ ...parakeet, id: "lost", llmModelId: "nothing" },
	);
	// "half" lacks a language model and "odd" has an unknown kind, so both are dropped. "lost" is
	// complete and counts as added, but its model isn't found.
	expect(hosted).toMatchObject({ unresolved: ["lost"], counts: [2, 2, 2] });
	// The hidden "medium" is neither offered nor reported as unresolved.
	expect(ids(hosted)).toEqual(["fast", "high", "low"]);
	expect(hosted.rungs[0]?.stt).toMatchObject({ extractDir: expect.any(String), sizeBytes: 680 * 1_048_576 });
});
