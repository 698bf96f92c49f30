import type { TFunction } from "i18next";
import type en from "#locales/en/translation.json";

type Reason = keyof typeof en.hooks.modelDownload.errors;

/** The first line that matches counts: by the failure's code, or by its words. */
const REASONS: readonly [reason: Reason, code: string, words: RegExp][] = [
	["extractionFailed", "EXTRACTION_FAILED", /installation failed/],
	["tlsError", "TLS_ERROR", /certificate|issuer/],
	["timeout", "ETIMEDOUT", /timeout|stalled|ETIMEDOUT/],
	["notFound", "ENOTFOUND", /ENOTFOUND|EAI_AGAIN|ECONNREFUSED|E(NET|HOST)UNREACH|a page in place/],
	["diskSpace", "", /disk space.*?~(?<needed>\d+)MB.*?(?<available>\d+)MB/],
	["diskFull", "ENOSPC", /ENOSPC|disk space|system error -122/], // the last is a quota that is used up
	["notWritable", "", /E(?:ACCES|PERM|ROFS|NOENT|NOTDIR):.*'(?<path>.+)'/],
	["elsewhere", "ERR_DOWNLOADED_ELSEWHERE", /Another application is downloading/],
	["corrupted", "", /corrupted|too small|Checksum mismatch/],
	["interrupted", "ECONNRESET", /incomplete|ECONNRESET|EPIPE|socket hang up|other side closed|premature/i],
	["rateLimited", "", /(HTTP|status) 429|rate limit/],
	["server", "", /(HTTP|status) [45]/],
];

/** Why a file didn't arrive, in the user's language: on cards, in notices, in the status bar and the set-up alike. */
export function describeDownloadError(t: TFunction, error: string, code?: string): string {
	for (const [reason, ofReason, words] of REASONS) {
		const found = words.exec(error);
		if (!found && !(ofReason && ofReason === code)) continue;
		return t(`hooks.modelDownload.errors.${reason}`, { error, ...found?.groups });
	}
	return t("hooks.modelDownload.errors.generic", { error });
}
