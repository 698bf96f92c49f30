import { expect, test, vi } from "vitest";
import { DownloadError } from "#helpers/catalogue/downloads/downloadError.ts";
import { KEPT_SETTINGS } from "#utils/settings/keptSettings.ts";
import { FirstModel } from "./firstModel.ts";
import { onceOnline } from "./onceOnline.ts";
import { DownloadStopped } from "./speechDownload.ts";

/** Answers whether it was asked for, and why it doesn't come. */
async function fetchFirst(
	download: () => Promise<never>,
	{ downloaded = false, settings = {}, hasCome = null as string | null } = {},
) {
	// The listed model isn't the one that would be fetched: any downloaded model is enough to
	// prevent the download.
	const models = [{ success: true as const, model: "small", downloaded }];
	const downloadWhisperModel = vi.fn<() => Promise<never>>(download);
	const first = new FirstModel({
		whisperManager: {
			listWhisperModels: async () => ({ success: true, models, cache_dir: "/models" }),
			downloadWhisperModel,
		},
		databaseManager: {
			// The kept defaults must lead to the first model, or the cases that expect a download
			// would fail; each case changes only what it names.
			getKeptSettings: () => ({ ...KEPT_SETTINGS, ...settings }),
			getAppMeta: () => hasCome,
			setAppMeta: () => {},
		},
	});
	await first.fetch();
	return { isAsked: downloadWhisperModel.mock.calls.length > 0, trouble: first.trouble };
}

test.each([
	["refused", new Error("HTTP 404"), { state: "failed", problem: "HTTP 404" }],
	["paused by the user", new DownloadStopped("interrupted"), null],
])("a first model that is %s", async (_case, error, trouble) => {
	expect(await fetchFirst(async () => Promise.reject(error))).toEqual({ isAsked: true, trouble });
});

test.each([
	["has another one", { downloaded: true }],
	["has removed it", { hasCome: "1" }],
	["uses another engine", { settings: { localTranscriptionProvider: "nvidia" } }],
	["is heard by a provider", { settings: { useLocalWhisper: false, transcriptionMode: "providers" } }],
])("whoever %s gets none", async (_case, changes) => {
	// The download would reject if it were called, but the fetch has to return before that.
	expect(await fetchFirst(async () => Promise.reject(new Error("no")), changes)).toMatchObject({
		isAsked: false,
	});
});

test("a network that is gone is waited for, and another instance that fetches the same; anything else is not", async () => {
	// Each attempt takes the next code. The first three are followed by another attempt and the
	// fourth ends it, which makes four calls. Only the two network codes count as offline, hence
	// two.
	const reasons = ["ENOTFOUND", "ENETUNREACH", "ERR_DOWNLOADED_ELSEWHERE", "ERR_SHA256_MISMATCH"];
	const fetchAll = vi.fn<() => Promise<never>>(async () => {
		throw new DownloadError("no", { code: reasons.shift() });
	});
	const onOffline = vi.fn<() => void>();
	await expect(onceOnline(fetchAll, onOffline, new AbortController().signal, 1)).rejects.toThrow("no");
	expect([fetchAll.mock.calls.length, onOffline.mock.calls.length]).toEqual([4, 2]);
});
