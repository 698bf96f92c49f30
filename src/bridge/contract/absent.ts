/*
 * Declares, as types alone, the calls for cloud synchronisation and for telling speakers apart
 * that windows may look for on the bridge. AppBridge extends this interface, so the names are
 * known to the type checker although they are in no table of the contract. As every member is
 * optional, a caller has to test for it first: `await bridge.getPendingNotes?.()` gives undefined
 * when it is absent.
 */
import type { AgentConversationItem } from "#types/chat.ts";
import type {
	CloudConversation,
	CloudFolder,
	CloudMessage,
	CloudNote,
	CloudTranscription,
} from "#types/cloudSync.ts";
import type { NoteItem, TranscriptionItem, WorkspaceItem } from "#types/store.ts";

type List<T> = () => Promise<T[]>;
/**
 * The client id is a string, unlike the numeric id that the marking and deleting calls take; null
 * stands for no match.
 */
type Find<T> = (clientId: string) => Promise<T | null>;
/**
 * Ties the numeric id of a local row to the string by which the cloud knows it.
 */
type MarkSynced = (id: number, cloudId: string) => Promise<{ success: boolean }>;
type HardDelete = (id: number) => Promise<{ success: boolean }>;
/**
 * Returns the function that ends the subscription. The payload is unknown, so a callback has to
 * narrow it before use.
 */
type Subscribe = (callback: (payload: unknown) => void) => () => void;

/**
 * Members that windows ask for and that no bridge has: each is tested for before it is called, and then
 * answers nothing. Nothing leaves this machine through them.
 */
export interface AbsentMembers {
	getPendingNotes?: List<NoteItem>;
	getPendingNoteDeletes?: List<NoteItem>;
	getNoteByClientId?: Find<NoteItem>;
	upsertNoteFromCloud?: (note: CloudNote, localFolderId: number | null) => Promise<NoteItem>;
	markNoteSynced?: MarkSynced;
	markNoteSyncError?: (id: number) => Promise<{ success: boolean }>;
	hardDeleteNote?: HardDelete;

	getPendingFolders?: List<WorkspaceItem>;
	getFolderByClientId?: Find<WorkspaceItem>;
	upsertFolderFromCloud?: (folder: CloudFolder) => Promise<WorkspaceItem>;
	markFolderSynced?: MarkSynced;
	/** Every folder that isn't deleted; the caller makes the map. */
	getFolderIdMap?: List<WorkspaceItem>;
	getPendingFolderDeletes?: List<WorkspaceItem>;
	hardDeleteFolder?: HardDelete;

	getPendingConversations?: List<AgentConversationItem>;
	getPendingConversationDeletes?: List<AgentConversationItem>;
	getConversationByClientId?: Find<AgentConversationItem>;
	upsertConversationFromCloud?: (
		conversation: CloudConversation,
		messages: CloudMessage[],
	) => Promise<AgentConversationItem>;
	markConversationSynced?: MarkSynced;
	hardDeleteConversation?: HardDelete;

	getPendingTranscriptions?: List<TranscriptionItem>;
	getTranscriptionByClientId?: Find<TranscriptionItem>;
	upsertTranscriptionFromCloud?: (transcription: CloudTranscription) => Promise<TranscriptionItem>;
	markTranscriptionSynced?: MarkSynced;
	getPendingTranscriptionDeletes?: List<TranscriptionItem>;
	hardDeleteTranscription?: HardDelete;

	/**
	 * A promise of never can't be fulfilled with a value, so no caller can come to depend on a
	 * result of these four.
	 */
	downloadDiarizationModels?: () => Promise<never>;
	getDiarizationModelStatus?: () => Promise<never>;
	deleteDiarizationModels?: () => Promise<never>;
	cancelDiarizationDownload?: () => Promise<never>;
	onDiarizationDownloadProgress?: Subscribe;
	onSpeakerReviewReady?: Subscribe;
	onSpeakerReviewResolved?: Subscribe;
}
