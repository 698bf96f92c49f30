import { as, domain, event, request } from "#bridge/define.ts";
import type { Outcome, Saved } from "#types/result.ts";
import type {
	ActionItem,
	ChatContextMessage,
	NoteBrew,
	TranscriptionItem,
	VeskTaskMutationResult,
} from "#types/store.ts";
import type {
	ActionDeleteResult,
	ActionUpdates,
	BrewCreateResult,
	DefaultActionResult,
	MoveTranscriptionResult,
	NoteRepairPreview,
	NoteRepairResult,
	TranscriptSlicesResult,
} from "#types/storeResults.ts";

/** VeskTasks, the brews that they make of a note, and the recordings that a brew is made from. */
export const brews = domain({
	getActions: request("db-get-actions", as<() => ActionItem[]>()),
	getAction: request("db-get-action", as<(id: number) => ActionItem | null>()),
	createAction: request(
		"db-create-action",
		as<(name: string, description: string, prompt: string, icon?: string) => VeskTaskMutationResult>(),
	),
	/** A built-in VeskTask stays as it is: the answer is a copy with the changes. */
	updateAction: request(
		"db-update-action",
		as<(id: number, updates: ActionUpdates) => VeskTaskMutationResult>(),
	),
	deleteAction: request("db-delete-action", as<(id: number) => ActionDeleteResult>()),
	setDefaultAction: request("db-set-default-action", as<(id: number) => DefaultActionResult>()),
	countNotesUsingAction: request("db-count-notes-using-action", as<(id: number) => number>()),
	onActionCreated: event("action-created", as<ActionItem>()),
	onActionUpdated: event("action-updated", as<ActionItem>()),
	onActionDeleted: event("action-deleted", as<{ id: number }>()),

	/** Whichever note has it. */
	getBrew: request("db-get-brew", as<(id: number) => NoteBrew | null>()),
	getBrewsForNote: request("db-get-brews-for-note", as<(noteId: number) => NoteBrew[]>()),
	/** `readIds`: the recordings whose words it has read. */
	createBrew: request(
		"db-create-brew",
		as<
			(
				noteId: number,
				actionId: number | null,
				actionName: string,
				content: string,
				sourceContentHash?: string | null,
				sourceTranscriptionId?: number | null,
				readIds?: readonly number[],
			) => BrewCreateResult
		>(),
	),
	/** The user's own words in a summary; the newest one's also go into its note. */
	updateBrew: request(
		"db-update-brew",
		as<(id: number, updates: { content: string }) => Saved<"brew", NoteBrew>>(),
	),
	deleteBrew: request("db-delete-brew", as<(id: number) => Outcome>()),
	/** By note id; notes without unread brews are missing. */
	getUnreadBrewCounts: request("db-get-unread-brew-counts", as<() => Record<number, number>>()),
	markBrewsSeen: request(
		"db-mark-brews-seen",
		as<(noteId: number) => { success: boolean; changed: number }>(),
	),

	getTranscriptionsForNote: request(
		"db-get-transcriptions-for-note",
		as<(noteId: number) => TranscriptionItem[]>(),
	),
	getNoteTranscriptSlices: request(
		"db-get-note-transcript-slices",
		as<(noteId: number) => TranscriptSlicesResult>(),
	),
	/** Only the link; `moveTranscriptionToNote` takes the words along. */
	linkTranscriptionToNote: request(
		"db-link-transcription-to-note",
		as<(transcriptionId: number, noteId: number) => Outcome>(),
	),
	moveTranscriptionToNote: request(
		"db-move-transcription-to-note",
		as<(transcriptionId: number, noteId: number) => MoveTranscriptionResult>(),
	),
	previewNoteRepair: request("db-preview-note-repair", as<(noteId: number) => NoteRepairPreview>()),
	repairNoteRepetition: request("db-repair-note-repetition", as<(noteId: number) => NoteRepairResult>()),
	getChatContextForNote: request(
		"db-get-chat-context-for-note",
		as<(noteId: number, maxMessages?: number) => ChatContextMessage[]>(),
	),
});
