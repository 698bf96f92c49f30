import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import { DownloadError } from "./downloadError.ts";

/** A download that the user stopped is no failure. A failure with a code says by it what it is: a lost connection also reads "aborted". */
export function terminalStatusForError(error: unknown): "cancelled" | "failed" {
	if (error instanceof DownloadError && error.isAbort) return "cancelled";
	const code = errorCode(error);
	if (code) return code === "DOWNLOAD_CANCELLED" || code === "ABORT_ERR" ? "cancelled" : "failed";
	return /cancell?ed|aborted|interrupted by user/i.test(errorMessage(error)) ? "cancelled" : "failed";
}
