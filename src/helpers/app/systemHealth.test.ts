import { expect, test } from "vitest";
import {
	getAppMetrics,
	getProviderUsageStats,
	getServiceHealth,
	type HealthSources,
} from "./systemHealth.ts";

/**
 * Builds a model listing from flags: list(true, true, false) answers three models, two of them
 * downloaded.
 */
const list =
	(...downloaded: boolean[]) =>
	async () => ({ models: downloaded.map((one) => ({ downloaded: one })) });
/**
 * Throws at once instead of returning a rejected promise, so it also covers parts that fail before
 * there is anything to wait for.
 */
const fail = () => {
	throw new Error("not today");
};
const sources = {
	whisperManager: { getServerStatus: () => ({ running: true }), listWhisperModels: list(true, true, false) },
	parakeetManager: {
		getServerStatus: () => ({ running: true, modelName: "tdt" }),
		listParakeetModels: list(true),
	},
	modelManager: {
		getServerStatus: () => ({ running: false, modelPath: "/m.gguf" }),
		getModelsWithStatus: async () => [{ isDownloaded: true }],
	},
	databaseManager: {
		getDashboardStats: () => ({
			summary: { totalMinutesRecorded: 1.5, totalNotes: 2, totalTranscriptions: 3 },
			modelUsage: [{ provider: "groq", model: "v3", count: 4, totalDurationMs: 5 }],
			recentNotes: [],
		}),
	},
	audioStorageManager: { getStorageUsage: () => ({ totalBytes: 9 }) },
	ffmpeg: { getFFmpegPath: () => "/usr/bin/ffmpeg" },
	gpus: {
		detectNvidiaGpu: async () => ({ hasNvidiaGpu: true }),
		detectVulkanGpu: async () => ({ available: true }),
	},
} satisfies HealthSources;

test("the health of every service, each on its own", async () => {
	const healthy = {
		whisper: { running: true, version: null },
		parakeet: { running: true, model: "tdt" },
		llama: { running: false, model: "/m.gguf" },
		ffmpeg: { available: true, path: "/usr/bin/ffmpeg" },
		gpu: { cuda: true, vulkan: true },
	};
	expect(await getServiceHealth(sources)).toMatchObject(healthy);
	// One part is missing and two throw. CUDA and Vulkan are asked separately, so the failing
	// NVIDIA check must leave vulkan at true.
	const broken = {
		...sources,
		ffmpeg: { getFFmpegPath: fail },
		gpus: { ...sources.gpus, detectNvidiaGpu: fail },
		whisperManager: null,
	};
	expect(await getServiceHealth(broken)).toMatchObject({
		...healthy,
		whisper: { running: false, version: null },
		ffmpeg: { available: false, path: null },
		gpu: { cuda: false, vulkan: true },
	});
});

// With everything there, the count is 2 from Whisper, 1 from Parakeet and 1 language model, which
// makes 4. The two speech listings are counted together: when Parakeet's fails, Whisper's 2 are
// lost with it and the 1 language model is left.
test.each<[string, HealthSources, object]>([
	["everything there", sources, { totalNotes: 2, downloadedModels: 4, storageBytes: 9 }],
	[
		"no database",
		{ ...sources, databaseManager: null },
		{ totalNotes: 0, downloadedModels: 4, storageBytes: 9 },
	],
	[
		"one speech listing fails",
		{ ...sources, parakeetManager: { ...sources.parakeetManager, listParakeetModels: fail } },
		{ totalNotes: 2, downloadedModels: 1 },
	],
])("figures with %s", async (_case, asked, summary) => {
	expect(await getAppMetrics(asked)).toMatchObject({ summary });
});

test("usage by provider and model", async () => {
	const usage = { name: "groq/v3", callsToday: 4, avgLatencyMs: 0, quotaRemaining: 0 };
	expect(await getProviderUsageStats(sources)).toEqual({ providers: [usage] });
	expect(await getProviderUsageStats({ databaseManager: { getDashboardStats: fail } })).toEqual({
		providers: [],
	});
});
