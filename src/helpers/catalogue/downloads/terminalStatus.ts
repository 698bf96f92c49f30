import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import { DownloadError } from "./downloadError.ts";

/** What the user stopped didn't fail. Words only count without a code: a lost connection reads "aborted", too. */
export function terminalStatusForError(error: unknown): "cancelled" | "failed" {
	if (error instanceof DownloadError && error.isAbort) return "cancelled";
	const code = errorCode(error);
	if (code) return code === "DOWNLOAD_CANCELLED" || code === "ABORT_ERR" ? "cancelled" : "failed";
	return /cancell?ed|aborted|interrupted by user/i.test(errorMessage(error)) ? "cancelled" : "failed";
}
