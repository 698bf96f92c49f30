import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import type { SpeechReadiness } from "#types/speechReadiness.ts";
import { type ReadinessNeeds, ReadinessWatch } from "./readinessWatch.ts";

afterEach(() => void vi.useRealTimers());

test("windows hear how it goes on, and the engine starts as soon as it can", async () => {
	vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
	const file = join(temporaryFolder(), "setup.json");
	const found = { installed: false, downloaded: false };
	const told: SpeechReadiness[] = [];
	const startServer = vi.fn<ReadinessNeeds["whisperManager"]["startServer"]>();
	const env = { CORVALEN_SETUP_STATE: file, LOCAL_TRANSCRIPTION_PROVIDER: "whisper" };
	const watch = new ReadinessWatch({
		app: { appPath: "/app" },
		whisperManager: {
			checkWhisperInstallation: async () => ({ installed: found.installed, working: true }),
			checkModelStatus: async (model) => ({ success: true, model, downloaded: found.downloaded }),
			getModelPath: (model) => `/models/${model}.bin`,
			startServer,
			listWhisperModels: async () => ({ success: true, models: [], cache_dir: "/models" }),
			downloadWhisperModel: (model, tell) => {
				tell?.({ type: "progress", model, downloaded_bytes: 40, total_bytes: 100, percentage: 40 });
				return new Promise(() => {});
			},
		},
		parakeetManager: {
			checkParakeetInstallation: async () => ({ installed: true, working: true }),
			checkModelStatus: async (model) => ({ success: true, model, downloaded: model === "tdt" }),
			getModelPath: (model) => `/parakeet/${model}`,
			startServer,
		},
		ffmpeg: { getFFmpegPath: () => "/bin/ffmpeg" },
		speechSettings: { getWhisperVadOptionsForContext: vi.fn<() => never>() },
		broadcastToWindows: (_channel, ...values) => void told.push(values[0] as SpeechReadiness),
		env,
	});
	const pass = async (change: Partial<typeof found>) => {
		Object.assign(found, change);
		writeFileSync(file, JSON.stringify({ engine: "building" }));
		const before = told.length;
		vi.advanceTimersByTime(1000);
		await vi.waitFor(() => expect(told).toHaveLength(before + 1));
		return told.at(-1);
	};
	expect(await pass({})).toEqual({ state: "building" });
	expect(await pass({ installed: true })).toEqual({ state: "fetching", received: 40, total: 100 });
	expect(await watch.look({ engine: "whisper", model: "small" })).toMatchObject({
		what: "model",
		reason: "absent", // nobody fetches that one
	});
	Object.assign(env, { LOCAL_TRANSCRIPTION_PROVIDER: "nvidia", PARAKEET_MODEL: "tdt" });
	expect(await watch.look()).toEqual({ state: "ready" });
	expect(await watch.look({ engine: "parakeet", model: "other" })).toMatchObject({
		detail: "/parakeet/other",
	});
	Object.assign(env, { LOCAL_TRANSCRIPTION_PROVIDER: "whisper" });
	expect(await pass({ downloaded: true })).toEqual({ state: "ready" });
	await vi.waitFor(() => expect(startServer).toHaveBeenCalledOnce());
	expect(vi.getTimerCount()).toBe(0);
});
