/*
 * Carries notes between the local store and the cloud, translating their folder ids on the way in
 * both directions. Pending notes with a cloud id are updated singly, the others are created in
 * batches, and an answer is recorded through markSent. A failed push marks its notes and lets the
 * next ones go on. Folder maps are read once at the start of a run, so a folder synced later isn't
 * seen by it.
 */
import type { NoteItem } from "#types/store.ts";
import { buildCloudToLocalFolderMap, buildLocalToCloudFolderMap } from "./folderSync.ts";
import { chunksOf, isAsSent, pull, type SyncNeeds, tryEach } from "./syncSteps.ts";

const SYNC_BATCH_SIZE = 50;

/** Whole: what is missing in the cloud would be missing here after the next pull. */
const changedNote = (note: NoteItem, folderId?: string) => ({
	title: note.title,
	content: note.content,
	enhanced_content: note.enhanced_content,
	enhancement_prompt: note.enhancement_prompt,
	enhanced_at_content_hash: note.enhanced_at_content_hash,
	note_type: note.note_type,
	source_file: note.source_file,
	audio_duration_seconds: note.audio_duration_seconds,
	transcript: note.transcript,
	participants: note.participants,
	calendar_event_id: note.calendar_event_id,
	diarization_enabled: note.diarization_enabled,
	expected_speaker_count: note.expected_speaker_count,
	folder_id: folderId ?? null,
	updated_at: note.updated_at,
});
/**
 * The client id ties the cloud's record to the local note: the batch answer is matched by it, and
 * a later pull finds the note by it.
 */
const newNote = (note: NoteItem, folderId?: string) => ({
	client_note_id: note.client_note_id,
	...changedNote(note, folderId),
	created_at: note.created_at,
});

export function noteSync(needs: SyncNeeds) {
	const { bridge, storage } = needs;
	const { NotesService } = needs.cloud;
	/** Marks those that the cloud refuses: they aren't sent again. */
	const pushOrMark = async (notes: readonly NoteItem[], push: () => Promise<unknown>) => {
		// The whole step stands or falls together: a failure in a batch marks each note that was
		// in it, while in an update it marks just the one.
		try {
			await push();
		} catch {
			for (const { id } of notes) await bridge.markNoteSyncError?.(id);
		}
	};
	const markSent = async (note: NoteItem, cloudId: string) => {
		// A note edited during the request no longer equals what was sent and stays unmarked, so
		// that the edit goes with the next push. If it was new, its cloud id is kept all the same,
		// or that push would create it twice.
		if (isAsSent(note, await bridge.getNote(note.id))) await bridge.markNoteSynced?.(note.id, cloudId);
		else if (!note.cloud_id) await bridge.updateNoteCloudId(note.id, cloudId);
	};

	return {
		pushPendingNotes: async (): Promise<void> => {
			const pending = (await bridge.getPendingNotes?.()) ?? [];
			if (pending.length === 0) return;
			const folders = await buildLocalToCloudFolderMap(needs);
			// A note in no folder is looked up under 0. When nothing is found, changedNote sends
			// null as the folder.
			const folderOf = (note: NoteItem) => folders.get(note.folder_id ?? 0);
			for (const note of pending) {
				const { cloud_id } = note;
				if (!cloud_id) continue;
				await pushOrMark([note], async () => {
					await NotesService.update(cloud_id, changedNote(note, folderOf(note)));
					await markSent(note, cloud_id);
				});
			}
			const added = pending.filter(({ cloud_id }) => !cloud_id);
			for (const notes of chunksOf(added, SYNC_BATCH_SIZE)) {
				await pushOrMark(notes, async () => {
					const records = notes.map((note) => newNote(note, folderOf(note)));
					const { created } = await NotesService.batchCreate(records);
					for (const { client_note_id, id } of created) {
						const local = notes.find((note) => note.client_note_id === client_note_id);
						if (local) await markSent(local, id);
					}
				});
			}
		},
		pushNoteDeletes: async (): Promise<void> =>
			tryEach(await bridge.getPendingNoteDeletes?.(), "Note delete sync failed:", async (note) => {
				if (!note.cloud_id) return;
				await NotesService.delete(note.cloud_id);
				await bridge.hardDeleteNote?.(note.id);
			}),
		pullNotes: async (): Promise<void> => {
			// Built before the first page is asked for, because each stored row needs it. A row
			// whose cloud folder isn't known here goes to the default folder.
			const { folders, defaultFolderId } = await buildCloudToLocalFolderMap(needs);
			await pull(
				{
					kind: "notes",
					pageSize: SYNC_BATCH_SIZE,
					failure: "Note pull failed:",
					list: async (page) => (await NotesService.list(page)).notes,
					find: (note) => bridge.getNoteByClientId?.(note.client_note_id ?? ""),
					store: (note) =>
						bridge.upsertNoteFromCloud?.(note, folders.get(note.folder_id ?? "") ?? defaultFolderId),
					remove: (id) => bridge.hardDeleteNote?.(id),
				},
				storage,
			);
		},
		pushNote: async (id: number): Promise<void> => {
			// Here a failure rejects to the caller and doesn't mark the note, unlike in
			// pushPendingNotes.
			const note = await bridge.getNote(id);
			if (!note) return;
			const folderId = (await buildLocalToCloudFolderMap(needs)).get(note.folder_id ?? 0);
			if (note.cloud_id) await NotesService.update(note.cloud_id, changedNote(note, folderId));
			else await markSent(note, (await NotesService.create(newNote(note, folderId))).id);
		},
	};
}
