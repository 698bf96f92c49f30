/*
 * Runs the exchange of the four kinds of rows between the local store and the account's cloud. The
 * constructor hands the same needs to four step objects, one for each kind, and the methods here
 * only choose among their steps and set the order. In each kind's run, changes made here go out
 * first, then deletions, and the pull comes last. A push of a single row goes through canSync,
 * which answers false, so it ends before any step is reached.
 */
import { bridge } from "#renderer/app/bridge.ts";
import { createCloudServices } from "./cloudServices.ts";
import { conversationSync } from "./conversationSync.ts";
import { folderSync } from "./folderSync.ts";
import { noteSync } from "./noteSync.ts";
import type { SyncNeeds } from "./syncSteps.ts";
import { transcriptionSync } from "./transcriptionSync.ts";

type Entity = "folder" | "note" | "conversation" | "transcription";

/**
 * Keeps this computer's folders, notes, chats and recordings like those in the account's cloud. It is off: nothing of
 * them leaves this computer.
 */
export class SyncService {
	private readonly folders: ReturnType<typeof folderSync>;
	private readonly notes: ReturnType<typeof noteSync>;
	private readonly conversations: ReturnType<typeof conversationSync>;
	private readonly transcriptions: ReturnType<typeof transcriptionSync>;

	constructor(needs: SyncNeeds) {
		this.folders = folderSync(needs);
		this.notes = noteSync(needs);
		this.conversations = conversationSync(needs);
		this.transcriptions = transcriptionSync(needs);
	}

	canSync(): boolean {
		return false;
	}
	async syncAll(): Promise<void> {}
	debouncedPush(_kind: Entity, _id: number): void {}

	/**
	 * With canSync false this resolves without reading the store. The functions in the table are
	 * taken off their objects, so they must not use this; those of transcriptionSync are arrow
	 * functions that hold their needs by closure. Typing the table as a Record over Entity makes a
	 * new kind without a push a type error.
	 */
	async pushEntity(kind: Entity, id: number): Promise<void> {
		if (!this.canSync()) return;
		const push: Record<Entity, (id: number) => Promise<void>> = {
			folder: this.folders.pushFolder,
			note: this.notes.pushNote,
			conversation: this.conversations.pushConversation,
			transcription: this.transcriptions.pushTranscription,
		};
		await push[kind](id);
	}

	/** Before the notes, which look their folders up. */
	async syncFolders(): Promise<void> {
		await this.folders.pushPendingFolders();
		await this.folders.pushFolderDeletes();
		await this.folders.pullFolders();
	}
	async syncNotes(): Promise<void> {
		await this.notes.pushPendingNotes();
		await this.notes.pushNoteDeletes();
		await this.notes.pullNotes();
	}
	async syncConversations(): Promise<void> {
		await this.conversations.pushPendingConversations();
		await this.conversations.pushConversationDeletes();
		await this.conversations.pullConversations();
	}
	async syncTranscriptions(): Promise<void> {
		await this.transcriptions.pushPendingTranscriptions();
		await this.transcriptions.pushTranscriptionDeletes();
		await this.transcriptions.pullTranscriptions();
	}
}

/**
 * Made once on import: NotesService and syncService share this one set of cloud services.
 */
const cloud = createCloudServices();
export const { NotesService } = cloud;
export const syncService = new SyncService({ bridge, cloud, storage: localStorage });
