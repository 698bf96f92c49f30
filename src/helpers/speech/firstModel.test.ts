import { expect, test, vi } from "vitest";
import { DownloadError } from "#helpers/catalogue/downloads/downloadError.ts";
import { FirstModel } from "./firstModel.ts";
import { onceOnline } from "./onceOnline.ts";
import { DownloadStopped } from "./speechDownload.ts";

const fetchFirst = async (download: () => Promise<never>, downloaded = false) => {
	const models = [{ success: true as const, model: "small", downloaded }];
	const first = new FirstModel({
		listWhisperModels: async () => ({ success: true, models, cache_dir: "/models" }),
		downloadWhisperModel: download,
	});
	await first.fetch();
	return first.trouble;
};

test.each([
	["refused", new Error("HTTP 404"), { state: "failed", problem: "HTTP 404" }],
	["paused by the user", new DownloadStopped("interrupted"), null],
])("a first model that is %s", async (_case, error, trouble) => {
	expect(await fetchFirst(async () => Promise.reject(error))).toEqual(trouble);
});

test("whoever has another model gets none", async () => {
	const download = vi.fn<() => Promise<never>>();
	await fetchFirst(download, true);
	expect(download).not.toHaveBeenCalled();
});

test("a network that is gone is waited for, anything else is not", async () => {
	const reasons = ["ENOTFOUND", "ECONNRESET", "ERR_SHA256_MISMATCH"];
	const fetchAll = vi.fn<() => Promise<never>>(async () => {
		throw new DownloadError("no", { code: reasons.shift() });
	});
	const onOffline = vi.fn<() => void>();
	await expect(onceOnline(fetchAll, onOffline, new AbortController().signal, 1)).rejects.toThrow("no");
	expect([fetchAll.mock.calls.length, onOffline.mock.calls.length]).toEqual([3, 2]);
});
