import type { ModelDefinition } from "#models/builtInCatalogue.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { DownloadError } from "./downloads/downloadError.ts";
import { DiskSpaceError } from "./downloads/housekeeping.ts";

/** What became of a language model; the code is for the program. */
export class ModelError extends Error {
	override readonly name = "ModelError";
	constructor(
		message: string,
		readonly code: string,
		readonly details: Record<string, unknown> = {},
	) {
		super(message);
	}
}

/** Why a model could not be fetched. */
export function asModelError(error: unknown, { sizeBytes: required }: ModelDefinition): ModelError {
	if (error instanceof ModelError) return error;
	if (error instanceof DiskSpaceError) {
		const details = { required, available: error.availableBytes };
		return new ModelError(error.message, "INSUFFICIENT_DISK_SPACE", details);
	}
	if (error instanceof DownloadError && error.isHttpError) {
		const { statusCode } = error;
		return new ModelError(`Download failed with status ${statusCode}`, "DOWNLOAD_FAILED", { statusCode });
	}
	const reason = errorMessage(error);
	return new ModelError(`Network error: ${reason}`, "NETWORK_ERROR", { error: reason });
}
