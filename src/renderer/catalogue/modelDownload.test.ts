import { expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import type { DownloadJob } from "#types/downloads.ts";
import type { Outcome } from "#types/result.ts";
import { createDownloadJobs } from "./downloadJobs.ts";
import { createModelDownload } from "./modelDownload.ts";
import { createTierInstall, type InstallStep } from "./tierInstall.ts";

/** A main process whose downloads end when a test says so. */
function open() {
	const ends = new Map<string, (answer: Outcome & { code?: string }) => void>();
	const stopped: string[] = [];
	let tell = (_event: unknown, _job: DownloadJob) => {};
	const ask = (type: string) => (modelId: string) =>
		new Promise<never>((resolve) => ends.set(`${type}:${modelId}`, resolve as never));
	const main: AppBridge = standInBridge({
		downloadWhisperModel: ask("whisper"),
		downloadParakeetModel: ask("parakeet"),
		modelDownload: ask("llm"),
		cancelDownloadJob: async (id) => {
			stopped.push(id);
			return { success: true };
		},
		getDownloadJobs: async () => [],
		onDownloadJobUpdated: (callback) => {
			tell = callback as typeof tell;
			return () => {};
		},
	});
	const downloads = createDownloadJobs(main);
	const receive = (id: string, receivedBytes: number, status: DownloadJob["status"] = "downloading") =>
		tell({}, { id, modelId: id.split(":")[1], status, receivedBytes, totalBytes: 100 } as DownloadJob);
	const end = async (id: string, answer: Outcome & { code?: string }) => {
		await vi.waitFor(() => expect([...ends.keys()]).toContain(id));
		ends.get(id)?.(answer);
		ends.delete(id);
	};
	return { main, downloads, receive, end, stopped };
}
const pair = (speech: string, language = "gemma"): InstallStep[] => [
	{ stage: "speech", type: "whisper", modelId: speech, sizeBytes: 40 },
	{ stage: "text", type: "llm", modelId: language, sizeBytes: 60 },
];
const interrupted = { success: false, error: "Download interrupted by user" };

test("a preset's one bar runs over both files, and only its own downloads move it", async () => {
	const { main, downloads, receive, end } = open();
	const { store, install } = createTierInstall(main, downloads);
	const state = () => `${store.getState().stage} ${store.getState().percent}`;
	const installed = install(pair("turbo"));
	receive("whisper:turbo", 50);
	receive("whisper:base", 90);
	expect(state()).toBe("speech 20");
	await end("whisper:turbo", { success: true });
	await vi.waitFor(() => expect(state()).toBe("text 40"));
	receive("llm:gemma", 50);
	expect(state()).toBe("text 70");
	await end("llm:gemma", { success: true });
	expect(await installed).toBe(true);
	receive("llm:gemma", 10);
	expect(state()).toBe("done 100");
});

test("a preset that is cancelled doesn't disturb the next one", async () => {
	const { main, downloads, end, stopped } = open();
	const { store, install, cancel } = createTierInstall(main, downloads);
	const first = install(pair("turbo"));
	await cancel();
	expect([store.getState().stage, stopped]).toEqual(["cancelled", ["whisper:turbo"]]);
	const second = install(pair("medium"));
	await end("whisper:turbo", interrupted);
	expect([await first, store.getState().stage]).toEqual([false, "speech"]);
	await end("whisper:medium", { success: true });
	await end("llm:gemma", { success: true });
	expect([await second, store.getState().stage]).toEqual([true, "done"]);
});

test("whoever turns to another preset no longer fetches the first one's model, unless both need it or it was asked for by itself", async () => {
	const { main, downloads, receive, end, stopped } = open();
	const { install, leave, store } = createTierInstall(main, downloads);
	const first = install(pair("turbo"));
	void install(pair("medium"));
	expect(stopped).toEqual(["whisper:turbo"]);
	await end("whisper:turbo", interrupted);
	expect(await first).toBe(false);
	await end("whisper:medium", { success: true });
	await vi.waitFor(() => expect(store.getState().stage).toBe("text"));
	receive("whisper:large", 10);
	void install(pair("large")); // with the same language model
	void install(pair("small"));
	expect(stopped).toEqual(["whisper:turbo"]);
	void install(pair("small", "qwen"));
	expect(stopped).toEqual(["whisper:turbo", "llm:gemma"]);
	leave(); // for one whose models are here
	expect([store.getState().stage, stopped.at(-1), stopped.includes("whisper:large")]).toEqual([
		"cancelled",
		"whisper:small",
		false,
	]);
});

test("a preset ends with its first failure, and quietly when somebody stops it elsewhere", async () => {
	const { main, downloads, end } = open();
	const { store, install } = createTierInstall(main, downloads);
	for (const [answer, stage, error] of [
		[{ success: false, error: "HTTP 503" }, "error", "HTTP 503"],
		[{ success: false }, "error", "speech-download-failed"],
		[interrupted, "cancelled", null],
	] as const) {
		const installed = install(pair("turbo"));
		await end("whisper:turbo", answer);
		expect(await installed).toBe(false);
		expect(store.getState()).toMatchObject({ stage, error, percent: 0 });
	}
});

test("after a cancel the next download has the field to itself, and lists hear of every end", async () => {
	const { main, downloads, receive, end, stopped } = open();
	const { download, cancel, store, onEnded } = createModelDownload(main, downloads, "whisper");
	const ended = vi.fn<() => void>();
	onEnded(ended);
	downloads.follow();
	const first = download("base");
	await cancel("base");
	const second = download("small");
	await end("whisper:base", interrupted);
	await first;
	expect([store.getState().requested, stopped]).toEqual(["small", ["whisper:base"]]);
	await end("whisper:small", { success: false, error: "HTTP 503" });
	await second;
	expect(store.getState()).toMatchObject({
		requested: null,
		failure: { modelId: "small", error: "HTTP 503" },
	});
	expect(ended).toHaveBeenCalledTimes(2);
	receive("whisper:turbo", 10);
	receive("whisper:turbo", 100, "completed");
	receive("llm:gemma", 10);
	receive("llm:gemma", 100, "completed");
	expect(ended).toHaveBeenCalledTimes(3);
});
