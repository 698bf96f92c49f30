/*
 * Each table row runs one failure through the real translator and compares a fragment of the
 * resulting English sentence. Together the rows fix the order of the reasons as well as their
 * patterns, because several messages match more than one.
 */
import { expect, test } from "vitest";
import { createTranslator } from "#locales/createTranslator.ts";
import { describeDownloadError } from "./describeDownloadError.ts";

const { t } = createTranslator({ returnEmptyString: true });

// The first matching reason wins. "Download stalled after HTTP 503" also fits the server pattern,
// but timeout stands earlier; status 429 would read as a server error if rateLimited came after
// server. Numbers and paths reach the sentence through named groups: "~900MB, only 12MB" yields
// needed 900 and available 12.
test.each([
	["Model installation failed: no space", "EXTRACTION_FAILED", "Model downloaded but installation failed."],
	["unable to get local issuer certificate", undefined, "Certificate error"],
	["Download stalled after HTTP 503", undefined, "Download timed out."],
	["getaddrinfo", "ENOTFOUND", "Could not reach the download server."],
	[
		"Network error: connect ECONNREFUSED 127.0.0.1:38241",
		"NETWORK_ERROR",
		"Could not reach the download server.",
	],
	["read ECONNRESET", undefined, "The connection was lost."],
	["Download incomplete: received 5 of 9 bytes", undefined, "The connection was lost."],
	[
		"Not enough disk space to download model. Need ~900MB, only 12MB available.",
		undefined,
		"Not enough disk space: 900 MB are needed, 12 MB are free.",
	],
	["ENOSPC: no space left on device, write", undefined, "The disk is full."],
	["Unknown system error -122: Unknown system error -122, write", undefined, "The disk is full."],
	["EACCES: permission denied, mkdir '/home/ada/.cache'", undefined, "can't write here: /home/ada/.cache."],
	[
		"Network error: Checksum mismatch: expected 1…, got 2…",
		undefined,
		"Download was incomplete or corrupted.",
	],
	["Download failed with status 429", undefined, "Download server is rate limiting."],
	["Download failed with status 503", undefined, "Server error (Download failed with status 503)."],
	["odd", undefined, "Download failed: odd"],
])("%s (%s)", (error, code, text) => {
	expect(describeDownloadError(t, error, code)).toContain(text);
});
