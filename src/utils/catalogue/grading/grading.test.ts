/*
 * These tests follow a model from its size to a verdict on a given machine, and from there to the
 * load, the order in pickers and the advice to use a cloud. Quality grades and the search are
 * checked apart, as they need no machine. The limits are tested at their exact edges, so changing
 * a constant in the grading code is likely to fail a row here.
 */
import { expect, test } from "vitest";
import { builtInCatalogue } from "#models/builtInCatalogue.ts";
import type { MachineProfile } from "#types/platform.ts";
import { resolveModelTiers } from "#utils/catalogue/merge/modelTierMerge.ts";
import { adviseCloudFallback, type CloudAdviceKind } from "./cloudFallbackAdvice.ts";
import { compareByFit, type FitInput, type FitVerdict, fitModel, fitPair } from "./modelFit.ts";
import { filterModelOptions, shouldOfferSearch } from "./modelSearch.ts";
import { type ModelRole, qualityLabelKey, qualityTierForModel } from "./qualityTier.ts";
import { gradeSustainedLoad } from "./sustainedLoad.ts";

const GIB = 2 ** 30;
/**
 * The base machine that rows override. An infinite free disk isn't finite and so counts as
 * unmeasured, which keeps the disk rule out of rows that don't set it.
 */
const pc: MachineProfile = {
	platform: "linux",
	arch: "x64",
	unifiedMemory: false,
	totalRamBytes: 16 * GIB,
	freeRamBytes: 0,
	vramBytes: null,
	freeDiskBytes: Number.POSITIVE_INFINITY,
	cpuCount: 8,
};
/** A model that takes so much while it runs. */
const running = (gib: number): FitInput => ({ sizeBytes: (gib - 1) * GIB });

// running(n) needs exactly n GiB: the default 4096 tokens cost half a GiB and the overhead another
// half. With 16 GiB of memory a model fits up to 8.8 and is tight up to 12. A 12 GiB card takes
// 10.8, so 11 falls back to memory. Shared memory has a budget of 11.2, comfortable up to 8.4, so
// 9 is tight. The long context is capped at 8192 tokens, or 1 GiB: 4.5 + 1 + 0.5 = 6, still cool.
test.each<[string, FitInput, Partial<MachineProfile>, string, string]>([
	["at the comfortable limit", running(16 * 0.55), {}, "fits ok", "warm"],
	["no headroom", running(12), {}, "tight tightMemory", "hot"],
	["too large", running(12.1), {}, "exceeds memory", "hot"],
	["exactly 6 GiB", running(6), {}, "fits ok", "cool"],
	["a byte more", { sizeBytes: 5 * GIB + 1 }, {}, "fits ok", "warm"],
	["on a card", running(10.5), { vramBytes: 12 * GIB }, "fits vram", "cool"],
	["beside a card", running(11), { vramBytes: 12 * GIB }, "tight tightMemory", "warm"],
	[
		"shared memory asks no card",
		running(9),
		{ unifiedMemory: true, vramBytes: 99 * GIB },
		"tight unified",
		"warm",
	],
	["a full disk comes first", running(99), { freeDiskBytes: GIB }, "noDisk disk", "unknown"],
	["disk just enough", { sizeBytes: 10 }, { freeDiskBytes: 11 }, "fits ok", "cool"],
	["an empty disk counts as unmeasured", running(3), { freeDiskBytes: 0 }, "fits ok", "cool"],
	["a size that nobody knows", {}, {}, "unknown noMeasurement", "unknown"],
	["memory that nobody knows", running(3), { totalRamBytes: 0 }, "unknown noMeasurement", "unknown"],
	[
		"a long context is charged in part",
		{ sizeBytes: 4.5 * GIB, contextLength: 262_144 },
		{},
		"fits ok",
		"cool",
	],
])("fit and load: %s", (_case, model, change, expected, load) => {
	const machine = { ...pc, ...change };
	const fit = fitModel(model, machine);
	expect(`${fit.verdict} ${fit.reason}`).toBe(expected);
	expect(gradeSustainedLoad(fit, machine)).toBe(load);
});

test("an unmeasured machine admits every model, and says nothing of its load", () => {
	expect([fitModel(running(99), null).verdict, gradeSustainedLoad(null, pc)]).toEqual(["unknown", "unknown"]);
});

// The second set-up needs about 5.88 GiB, which explains its column: 8 GiB of ordinary memory
// allows 6 (tight), 8 GiB shared allows 5.6 (exceeds), 4 GiB allows 3 (exceeds).
test.each<[string, Partial<MachineProfile>, FitVerdict[], CloudAdviceKind]>([
	["a PC of 8 GiB", { totalRamBytes: 8 * GIB }, ["fits", "tight", "exceeds"], "none"],
	[
		"a Mac of 8 GiB",
		{ totalRamBytes: 8 * GIB, unifiedMemory: true },
		["tight", "exceeds", "exceeds"],
		"none",
	],
	["a PC of 16 GiB", {}, ["fits", "fits", "exceeds"], "none"],
	["a PC of 4 GiB", { totalRamBytes: 4 * GIB }, ["exceeds", "exceeds", "exceeds"], "tooHeavy"],
	["a full disk", { freeDiskBytes: GIB }, ["noDisk", "noDisk", "noDisk"], "noDisk"],
])("the built-in set-ups on %s", (_case, change, expected, advice) => {
	const { tiers } = resolveModelTiers(builtInCatalogue.modelTiers, builtInCatalogue);
	const fits = tiers.map(({ stt, llm }) => fitPair(stt, llm, { ...pc, ...change }));
	expect(fits.map(({ verdict }) => verdict)).toEqual(expected);
	// The need doesn't depend on the machine, so one number holds for each row. It changes when
	// the catalogue's sizes or the estimate do.
	expect(fits[1]?.requiredBytes).toBe(6_314_963_360);
	expect(adviseCloudFallback(expected)).toBe(advice);
});

test("one set-up that can't be judged keeps all advice back; one that lacks memory outweighs a full disk", () => {
	expect(adviseCloudFallback(["exceeds", "unknown"])).toBe("none");
	expect(adviseCloudFallback(["noDisk", "exceeds"])).toBe("tooHeavy");
	// Needs its own guard, since every() is true of an empty list and would report a full disk.
	expect(adviseCloudFallback([])).toBe("none");
});

test("what runs best comes first", () => {
	const verdicts: FitVerdict[] = ["exceeds", "fits", "noDisk", "unknown", "tight"];
	expect(verdicts.toSorted(compareByFit)).toEqual(["fits", "unknown", "tight", "noDisk", "exceeds"]);
});

// A size in the name decides before the label is read. "26b" counts and "a4b" doesn't; "e4b" is
// 4000 million, exactly where grade 2 begins. "constructor" must not find an inherited property in
// the table of known names.
test.each<[ModelRole, string, string | undefined, number]>([
	["llm", "gemma-4-26b-a4b-it-q4_k_m", undefined, 4],
	["llm", "gemma-4-e4b-it-q4_k_m", undefined, 2],
	["llm", "gemma-3-4b-it-q4_k_m", undefined, 2],
	["llm", "qwen3-1.7b-q8_0", undefined, 1],
	["llm", "gpt-oss-20b-mxfp4", undefined, 4],
	["llm", "qwen3.5", undefined, 0],
	["llm", "qwen3.5", "Qwen3.5 9B", 3],
	["llm", "model-0b", undefined, 0],
	["stt", "tiny", undefined, 1],
	["stt", "turbo", undefined, 3],
	["stt", "large", undefined, 4],
	["stt", "parakeet-tdt-0.6b-v3", undefined, 3],
	["stt", "constructor", undefined, 0],
])("quality of %s %s %s", (role, id, label, expected) => {
	expect(qualityTierForModel(role, id, label)).toBe(expected);
});

test("search finds every word anywhere, keeps the order, and is offered from seven models on", () => {
	expect(qualityLabelKey(0)).toBe("models.quality.ungraded");
	const models = [{ value: "qwen3.5-9b-q4_k_m" }, { value: "qwen3-8b", description: "9 languages" }, {}];
	// The second model has "qwen" and a 9, but nowhere "9b", so it drops out.
	expect(filterModelOptions(models, " QWEN 9b ")).toEqual([models[0]]);
	// A blank query returns the very same array, not a copy.
	expect(filterModelOptions(models, "  ")).toBe(models);
	expect([shouldOfferSearch(Array(6)), shouldOfferSearch(Array(7))]).toEqual([false, true]);
});
