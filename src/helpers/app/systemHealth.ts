/*
 * Collects the state of the local servers, tools and stored data into the figures that a dashboard
 * shows. The three exported functions ask their sources through orElse, which puts a fallback in
 * place of a missing part, an empty answer or a failure, so one broken part doesn't cost the
 * others their figures. Nothing is kept between calls: each one asks anew.
 */
import type { DashboardStats, ProviderUsageStats, ServiceHealth } from "#types/activity.ts";
import type { LlamaServerStatus, ParakeetServerStatus, WhisperServerStatus } from "#types/engines.ts";
import type { GpuDetection } from "./gpuDetection.ts";

interface ModelList {
	models: { downloaded: boolean }[];
}
/**
 * The summary lacks downloadedModels and storageBytes, which the database doesn't supply here;
 * getAppMetrics adds them.
 */
type StoredStats = Pick<DashboardStats, "modelUsage" | "recentNotes"> & {
	summary: Pick<DashboardStats["summary"], "totalMinutesRecorded" | "totalNotes" | "totalTranscriptions">;
};
/** What is asked. A part that doesn't exist on this machine, or fails, leaves its own figures at zero. */
export interface HealthSources {
	whisperManager: {
		getServerStatus(): Pick<WhisperServerStatus, "running">;
		listWhisperModels(): Promise<ModelList>;
	} | null;
	parakeetManager: {
		getServerStatus(): Pick<ParakeetServerStatus, "running" | "modelName">;
		listParakeetModels(): Promise<ModelList>;
	} | null;
	modelManager: {
		getServerStatus(): Pick<LlamaServerStatus, "running" | "modelPath">;
		getModelsWithStatus(): Promise<{ isDownloaded: boolean }[]>;
	} | null;
	databaseManager: { getDashboardStats(): StoredStats } | null;
	audioStorageManager: { getStorageUsage(): { totalBytes: number } } | null;
	ffmpeg: { getFFmpegPath(): string | null };
	gpus: Pick<GpuDetection, "detectNvidiaGpu" | "detectVulkanGpu"> | null;
}

/**
 * Takes a function and not a promise, so that an error thrown while asking is caught as well as a
 * later rejection. Null and undefined give the fallback, but false, 0 and an empty list are
 * answers and stay.
 */
async function orElse<T>(fallback: T, ask: () => T | undefined | Promise<T | undefined>): Promise<T> {
	try {
		return (await ask()) ?? fallback;
	} catch {
		return fallback; // the dashboard shows the rest
	}
}

export async function getServiceHealth(sources: HealthSources): Promise<ServiceHealth> {
	const whisper = await orElse({ running: false }, () => sources.whisperManager?.getServerStatus());
	const parakeet = await orElse({ running: false, modelName: null }, () =>
		sources.parakeetManager?.getServerStatus(),
	);
	const llama = await orElse({ running: false, modelPath: null }, () =>
		sources.modelManager?.getServerStatus(),
	);
	// Null stands for both no path found and a failed search; either way ffmpeg is shown as not
	// available.
	const ffmpegPath = await orElse<string | null>(null, () => sources.ffmpeg.getFFmpegPath());
	// Each check has its own fallback inside, so neither can make the pair reject.
	const [nvidia, vulkan] = await Promise.all([
		orElse({ hasNvidiaGpu: false }, () => sources.gpus?.detectNvidiaGpu()),
		orElse({ available: false }, () => sources.gpus?.detectVulkanGpu()),
	]);
	return {
		whisper: { running: whisper.running === true, version: null },
		parakeet: { running: parakeet.running === true, model: parakeet.modelName },
		llama: { running: llama.running, model: llama.modelPath },
		qdrant: { running: false, collectionCount: 0 }, // the application doesn't start a vector store
		ffmpeg: { available: ffmpegPath !== null, path: ffmpegPath },
		microphone: { deviceCount: 0 }, // only windows can see them
		gpu: { cuda: nvidia.hasNvidiaGpu, vulkan: vulkan.available },
	};
}

/**
 * Shared by both readers of the statistics, which copy from it or pass its lists on; it must not
 * be changed in place.
 */
const NOTHING_STORED: StoredStats = {
	summary: { totalMinutesRecorded: 0, totalNotes: 0, totalTranscriptions: 0 },
	modelUsage: [],
	recentNotes: [],
};

/** Calls are counted over all time; latency and quota aren't known. */
export async function getProviderUsageStats({
	databaseManager,
}: Pick<HealthSources, "databaseManager">): Promise<ProviderUsageStats> {
	// Without a database, or when reading it fails, this is the empty list, and so is the answer.
	const { modelUsage } = await orElse(NOTHING_STORED, () => databaseManager?.getDashboardStats());
	const providers = modelUsage.map(({ provider, model, count }) => ({
		name: `${provider}/${model}`,
		callsToday: count,
		avgLatencyMs: 0,
		quotaRemaining: 0,
	}));
	return { providers };
}

export async function getAppMetrics(sources: HealthSources): Promise<DashboardStats> {
	const { summary, modelUsage, recentNotes } = await orElse(NOTHING_STORED, () =>
		sources.databaseManager?.getDashboardStats(),
	);
	// One fallback covers both listings: if either rejects, the speech count is 0. A manager that
	// is null merely adds no models, and the other's are still counted.
	const speechModels = await orElse(0, async () => {
		const lists = await Promise.all([
			sources.whisperManager?.listWhisperModels(),
			sources.parakeetManager?.listParakeetModels(),
		]);
		return lists.flatMap((list) => list?.models ?? []).filter((model) => model.downloaded).length;
	});
	// Counted apart from the speech models, since these carry isDownloaded instead of downloaded,
	// and a failure here leaves the speech count alone.
	const languageModels = await orElse(0, async () => {
		const models = await sources.modelManager?.getModelsWithStatus();
		return models?.filter((model) => model.isDownloaded).length;
	});
	const { totalBytes } = await orElse({ totalBytes: 0 }, () =>
		sources.audioStorageManager?.getStorageUsage(),
	);
	return {
		summary: { ...summary, downloadedModels: speechModels + languageModels, storageBytes: totalBytes },
		modelUsage,
		recentNotes,
	};
}
