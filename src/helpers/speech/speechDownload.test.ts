/*
 * Three downloads of two engines share one registry, to show that cancel() ends just the newest
 * running download of its own engine and cancelAll() whatever its engine has left. The work never
 * finishes by itself and fails only when its signal aborts, so each download stays listed until it
 * is stopped.
 */
import { expect, test } from "vitest";
import { DownloadRegistry, type DownloadWork } from "#helpers/catalogue/downloadRegistry.ts";
import type { SpeechModelResult } from "#types/engines.ts";
import { SpeechDownloads } from "./speechDownload.ts";

test("a stop that names no model ends the newest download of its engine alone", async () => {
	const registry = new DownloadRegistry(() => {});
	const [whisper, parakeet] = [
		new SpeechDownloads("whisper", registry),
		new SpeechDownloads("parakeet", registry),
	];
	const work: DownloadWork<SpeechModelResult> = (_report, signal) =>
		new Promise((_finish, fail) => signal.addEventListener("abort", () => fail(signal.reason)));
	// The rejections are expected before anything is cancelled, so that none of them goes
	// unhandled. "medium" was started after "small", so it has to go first.
	const [small, medium, other] = [
		whisper.run("small", work),
		whisper.run("medium", work),
		parakeet.run("v3", work),
	].map((download) => expect(download).rejects.toThrow("Download interrupted by user"));

	for (const [stopped, left] of [
		[medium, ["whisper:small", "parakeet:v3"]],
		[small, ["parakeet:v3"]],
	] as const) {
		expect(whisper.cancel()).toMatchObject({ success: true });
		await stopped;
		expect(registry.list().map(({ id }) => id)).toEqual(left);
	}
	expect(whisper.cancel()).toEqual({ success: false, error: "No active download to cancel" });
	await parakeet.cancelAll();
	expect(registry.list()).toEqual([]);
	await other;
});
