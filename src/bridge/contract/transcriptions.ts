/*
 * Covers the life of a stored transcription: saving it, or creating it as pending and finalizing
 * it by id, then its audio, the jobs that transcribe it again, and the groups it can belong to.
 * The transcription's id links these parts, while jobs and groups have ids of their own. Requests
 * answer the window that asked; events tell of changes, with the whole item when something was
 * added or updated and with ids alone when it was deleted. A null `groupId` stands for no group.
 */
import { as, domain, event, request } from "#bridge/define.ts";
import type { TranscriptionSettingsSnapshot } from "#types/inference.ts";
import type { Outcome, Saved } from "#types/result.ts";
import type {
	NoteItem,
	TranscriptionGroup,
	TranscriptionItem,
	TranscriptionJob,
	TranscriptionJobKind,
} from "#types/store.ts";
import type {
	AudioMetadata,
	GroupUpdates,
	GroupWithTranscriptions,
	PendingTranscriptionOptions,
	SaveTranscriptionOptions,
	StoredGroup,
	StoredTranscription,
	TranscriptionOutcome,
} from "#types/storeResults.ts";
import type { RecordingWords } from "#types/transcript.ts";

/**
 * Answer of both ways to save audio, from bytes and from a file's path. There is no `error` field,
 * so a failure comes without a reason, and since this isn't a union, `path` has to be tested even
 * after `success` is true.
 */
type AudioSaved = { success: boolean; path?: string };

/**
 * What `enqueueTranscriptionJob` takes. Every field is optional, so even `{}` compiles: that one
 * of the two ids is present can't be left to the compiler, and a refusal has to come back in the
 * answer.
 */
interface JobRequest {
	/**
	 * Goes before `id` when both are given: `{ transcriptionId: 7, id: 3 }` means 7.
	 */
	transcriptionId?: number;
	/** Taken without a `transcriptionId`. */
	id?: number;
	/**
	 * The same type that `retryTranscription` takes as its second argument; that call has no way
	 * to name a `kind`.
	 */
	settings?: TranscriptionSettingsSnapshot;
	/** "retranscribe" when absent. */
	kind?: TranscriptionJobKind;
}
/**
 * For `listTranscriptionJobs`, which can also be called without any filter.
 */
interface JobFilter {
	/**
	 * Notes and transcriptions are both known by plain numbers, so swapping this with
	 * `transcriptionId` compiles without complaint.
	 */
	noteId?: number;
	transcriptionId?: number;
	activeOnly?: boolean;
	/**
	 * A field here, though `getTranscriptions` and `getTranscriptionGroups` take their limit as a
	 * bare number: `{ limit: 20 }` compiles, `listTranscriptionJobs(20)` doesn't.
	 */
	limit?: number;
}

/** Recordings and what became of them. */
export const transcriptions = domain({
	saveTranscription: request(
		"db-save-transcription",
		as<(text: string, rawText?: string | null, options?: SaveTranscriptionOptions) => StoredTranscription>(),
	),
	createPendingTranscription: request(
		"db-create-pending-transcription",
		as<(options?: PendingTranscriptionOptions) => StoredTranscription>(),
	),
	finalizeTranscription: request(
		"db-finalize-transcription",
		as<
			(
				id: number,
				outcome: TranscriptionOutcome,
			) => { success: true; transcription: TranscriptionItem | null }
		>(),
	),
	/** Its words were pasted into this note's text: it goes with that note. */
	tieTranscriptionToNote: request("db-tie-transcription-to-note", as<(id: number, noteId: number) => void>()),
	getTranscriptions: request("db-get-transcriptions", as<(limit?: number) => TranscriptionItem[]>()),
	getTranscriptionById: request("get-transcription-by-id", as<(id: number) => TranscriptionItem | null>()),
	updateTranscriptionText: request(
		"update-transcription-text",
		as<(id: number, text: string, rawText: string) => Saved<"transcription", TranscriptionItem | null>>(),
	),
	/**
	 * Of a recording that was transcribed again, and whose note has kept the former ones: these are the answer, and given
	 * back when they come along.
	 */
	takeWordsIntoNote: request(
		"take-words-into-note",
		as<(id: number, former?: RecordingWords) => Outcome & { former?: RecordingWords }>(),
	),
	deleteTranscription: request(
		"db-delete-transcription",
		as<(id: number) => { success: boolean; id: number }>(),
	),
	deleteTranscriptions: request(
		"db-delete-transcriptions",
		as<(transcriptionIds: number[]) => { success: true; deleted: number }>(),
	),
	clearTranscriptions: request("db-clear-transcriptions", as<() => { success: boolean; cleared: number }>()),
	markTranscriptionsInvalid: request(
		"db-mark-transcriptions-invalid",
		as<(transcriptionIds: number[], invalid: boolean) => { success: true; affected: number }>(),
	),
	hasLocalData: request("has-local-data", as<() => boolean>()),
	onTranscriptionAdded: event("transcription-added", as<TranscriptionItem>()),
	onTranscriptionUpdated: event("transcription-updated", as<TranscriptionItem>()),
	onTranscriptionDeleted: event("transcription-deleted", as<{ id: number }>()),
	onTranscriptionsCleared: event("transcriptions-cleared", as<{ cleared: number }>()),
	onTranscriptionsDeleted: event("transcriptions-deleted", as<{ ids: number[] }>()),
	onTranscriptionsInvalidMarked: event(
		"transcriptions-invalid-marked",
		as<{ ids: number[]; invalid: boolean }>(),
	),

	saveTranscriptionAudio: request(
		"save-transcription-audio",
		as<(id: number, audioBuffer: Uint8Array, metadata?: AudioMetadata) => AudioSaved>(),
	),
	saveTranscriptionAudioFromPath: request(
		"save-transcription-audio-from-path",
		as<(id: number, sourcePath: string, metadata?: AudioMetadata) => AudioSaved>(),
	),
	getAudioPath: request("get-audio-path", as<(id: number) => string | null>()),
	showAudioInFolder: request("show-audio-in-folder", as<(id: number) => Outcome>()),
	getAudioBuffer: request("get-audio-buffer", as<(id: number) => Uint8Array | null>()),
	getAudioPlayback: request(
		"get-audio-playback",
		as<(id: number) => { success: true; mime: string; buffer: Uint8Array } | { success: false }>(),
	),
	deleteTranscriptionAudio: request("delete-transcription-audio", as<(id: number) => Outcome>()),
	getAudioStorageUsage: request(
		"get-audio-storage-usage",
		as<() => { fileCount: number; totalBytes: number }>(),
	),
	/** Recordings whose sound would go at once with this retention. */
	countExpiredAudio: request("count-expired-audio", as<(days: number) => number>()),
	deleteAllAudio: request("delete-all-audio", as<() => { deleted: number }>()),

	/** Waits for the end of the job; `enqueueTranscriptionJob` doesn't. */
	retryTranscription: request(
		"retry-transcription",
		as<
			(
				id: number,
				settings?: TranscriptionSettingsSnapshot,
			) => {
				/**
				 * Testing this doesn't narrow the other fields, as the answer is one flat shape
				 * and not a union like that of `getAudioPlayback`. Each optional field needs its
				 * own check.
				 */
				success: boolean;
				/**
				 * Identifies the job, not the transcription; `cancelTranscriptionJob` takes this
				 * number, the audio calls take the other.
				 */
				jobId?: number;
				/**
				 * Can be handed over directly because this call waits for the job to end. After
				 * `enqueueTranscriptionJob` the outcome has to be followed through events instead.
				 */
				transcription?: TranscriptionItem;
				note?: NoteItem;
				/**
				 * Kept apart from `error`, so that a message can accompany a success without being
				 * taken for a failure.
				 */
				notice?: string;
				error?: string;
				/**
				 * Among the job calls only this one has a code beside the error's text. It is
				 * typed as any string, so a misspelt comparison isn't caught by the compiler.
				 */
				code?: string;
			}
		>(),
	),
	enqueueTranscriptionJob: request(
		"transcription-job-enqueue",
		as<
			(payload: JobRequest) => {
				/**
				 * Speaks of the queueing only. The answer doesn't wait for the work, so a job that
				 * was accepted here can still fail later.
				 */
				success: boolean;
				jobId?: number;
				/**
				 * The job as it stands at the time of the answer. `onTranscriptionJobUpdated`
				 * brings later states in the same type, so a page can match them by job and
				 * replace this one.
				 */
				job?: TranscriptionJob;
				/** The job still waits. */
				queued?: boolean;
				error?: string;
			}
		>(),
	),
	listTranscriptionJobs: request(
		"transcription-job-list",
		as<(options?: JobFilter) => { success: boolean; jobs: TranscriptionJob[]; error?: string }>(),
	),
	cancelTranscriptionJob: request(
		"transcription-job-cancel",
		as<
			(jobId: number) => {
				/**
				 * Not proof that the job is over: together with `cancelling` it still runs for a
				 * while, and whoever needs its real end has to watch the job's updates.
				 */
				success: boolean;
				job?: TranscriptionJob;
				/** It runs, and ends when its work has unwound. */
				cancelling?: boolean;
				/**
				 * Lets a repeated cancel be told from the first one, without making it an error.
				 */
				alreadyRequested?: boolean;
				error?: string;
			}
		>(),
	),
	onTranscriptionJobUpdated: event("transcription-job-updated", as<TranscriptionJob>()),

	getLastTranscriptionTimestamp: request("db-get-last-transcription-timestamp", as<() => string | null>()),
	getGroupTranscriptions: request(
		"db-get-group-transcriptions",
		as<(groupId: number) => TranscriptionItem[]>(),
	),
	getLatestTranscriptionForGroup: request(
		"db-get-latest-transcription-for-group",
		as<(groupId: number) => { timestamp: string } | null>(),
	),
	getTranscriptionsWithoutGroup: request(
		"db-get-transcriptions-without-group",
		as<(limit?: number) => TranscriptionItem[]>(),
	),
	createTranscriptionGroup: request(
		"db-create-transcription-group",
		as<(title?: string | null) => StoredGroup>(),
	),
	getActiveTranscriptionGroup: request(
		"db-get-active-transcription-group",
		as<() => TranscriptionGroup | null>(),
	),
	getTranscriptionGroups: request(
		"db-get-transcription-groups",
		as<(limit?: number) => TranscriptionGroup[]>(),
	),
	getTranscriptionGroup: request(
		"db-get-transcription-group",
		as<(id: number) => GroupWithTranscriptions | null>(),
	),
	updateTranscriptionGroup: request(
		"db-update-transcription-group",
		as<(id: number, fields: GroupUpdates) => Saved<"group", TranscriptionGroup>>(),
	),
	closeTranscriptionGroup: request(
		"db-close-transcription-group",
		as<(id: number) => Saved<"group", TranscriptionGroup>>(),
	),
	deleteTranscriptionGroup: request(
		"db-delete-transcription-group",
		as<(id: number) => Saved<"group", TranscriptionGroup>>(),
	),
	assignTranscriptionToGroup: request(
		"db-assign-transcription-to-group",
		as<(transcriptionId: number, groupId: number | null) => Saved<"transcription", TranscriptionItem>>(),
	),
	assignTranscriptionsToGroup: request(
		"db-assign-transcriptions-to-group",
		as<(transcriptionIds: number[], groupId: number | null) => { success: true; affected: number }>(),
	),
	onTranscriptionGroupCreated: event("transcription-group-created", as<TranscriptionGroup>()),
	onTranscriptionGroupUpdated: event("transcription-group-updated", as<TranscriptionGroup>()),
	onTranscriptionGroupClosed: event("transcription-group-closed", as<TranscriptionGroup>()),
	onTranscriptionGroupDeleted: event("transcription-group-deleted", as<{ id: number }>()),
	onTranscriptionsAssignedToGroup: event(
		"transcriptions-assigned-to-group",
		as<{ ids: number[]; groupId: number | null }>(),
	),
});
