/*
 * Declares the requests and events for model catalogues, local language models and their
 * downloads. An update of a catalogue brings only its revision, so a window that wants the new
 * content asks for the catalogue again. Downloads are reported in two ways: progress events for
 * language models, and jobs that are listed once and then followed by their updates.
 */
import { as, domain, event, OF_THIS_MOMENT, rawEvent, request } from "#bridge/define.ts";
import type { DownloadJob, LLMDownloadProgressEvent } from "#types/downloads.ts";
import type { Failure, Outcome, Result, Saved } from "#types/result.ts";
import type {
	ModelWithStatus,
	SelectableCloudCatalog,
	SelectableLocalCatalog,
} from "#utils/catalogue/catalogueRecords.ts";

/**
 * The values in `details` are unknown and need a check before use. The runtime check reuses this
 * shape but puts `available: false` in place of `success`.
 */
type ModelFailure = Failure & { details?: Record<string, unknown> };
/**
 * For deletions, which have nothing to add on success; a download spells out its own answer
 * because it also gives the path.
 */
type ModelOutcome = { success: true } | ModelFailure;

/** Catalogues of models, local language models and all downloads. */
export const models = domain({
	localModelCatalogGet: request(
		"local-model-catalog-get",
		as<() => Saved<"catalog", SelectableLocalCatalog>>(),
	),
	localModelCatalogSync: request("local-model-catalog-sync", as<() => Result<{ count: number }>>()),
	onLocalModelCatalogUpdated: event("local-model-catalog-updated", as<{ revision: number }>()),
	cloudModelCatalogGet: request(
		"cloud-model-catalog-get",
		as<() => Saved<"catalog", SelectableCloudCatalog>>(),
	),
	onCloudModelCatalogUpdated: event("cloud-model-catalog-updated", as<{ revision: number }>()),

	modelGetAll: request("model-get-all", as<() => ModelWithStatus[]>()),
	modelCheck: request("model-check", as<(modelId: string) => boolean>()),
	modelDownload: request(
		"model-download",
		as<(modelId: string) => { success: true; path: string } | ModelFailure>(),
	),
	modelDelete: request("model-delete", as<(modelId: string) => ModelOutcome>()),
	modelDeleteAll: request("model-delete-all", as<() => ModelOutcome>()),
	modelCheckRuntime: request(
		"model-check-runtime",
		as<() => { available: true } | (Omit<ModelFailure, "success"> & { available: false })>(),
	),
	modelCancelDownload: request("model-cancel-download", as<(modelId: string) => Outcome>()),
	onModelDownloadProgress: rawEvent(
		"model-download-progress",
		as<LLMDownloadProgressEvent>(),
		OF_THIS_MOMENT,
	),

	getDownloadJobs: request("download-jobs-get", as<() => DownloadJob[]>()),
	/** Success: it was told to stop. The job's last state follows. */
	cancelDownloadJob: request("download-job-cancel", as<(jobId: string) => Outcome>()),
	onDownloadJobUpdated: rawEvent("download-job-updated", as<DownloadJob>()),
});
