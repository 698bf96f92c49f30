/*
 * Extends the desktop recipe with the objects that keep sound, notes and downloads, and with those
 * that carry out changes to them. Beside several of them stands what must happen when the
 * application stops or the user's data is wiped. Where an object made earlier needs one made here,
 * or a worker needs a way to report back, a small function joins the two.
 */
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { removeFolder } from "#helpers/app/running.ts";
import { DownloadRegistry } from "#helpers/catalogue/downloadRegistry.ts";
import { SearchThread, searchProgram } from "#helpers/chat/searchThread.ts";
import { VectorIndex } from "#helpers/chat/semantic/vectorIndex.ts";
import { DeletedNotes } from "#helpers/notes/deletedNotes.ts";
import { FolderChanges } from "#helpers/notes/folderChanges.ts";
import { NoteChanges } from "#helpers/notes/noteChanges.ts";
import { UnsavedNotes } from "#helpers/notes/unsavedNotes.ts";
import { AudioStorageManager } from "#helpers/store/audioStorageManager.ts";
import { type MirrorQuestion, MirrorThread } from "#helpers/store/mirror/mirrorThread.ts";
import { NoteFiles } from "#helpers/store/mirror/noteFiles.ts";
import { startAudioCleanup } from "#helpers/store/startAudioCleanup.ts";
import { createOneOnOneLabels } from "#helpers/transcript/oneOnOne.ts";
import { RecordingChanges } from "#helpers/transcript/recordingChanges.ts";
import type { DownloadJob } from "#types/downloads.ts";
import { desktopManagers } from "./desktopManagers.ts";

/** What is kept, and whatever changes it: sound, notes, their files and folders. */
export const noteManagers = desktopManagers
	.add("audioStorageManager", (made, { shell, running }) => {
		const { dataPath } = shell.app;
		const audio = new AudioStorageManager(dataPath);
		// One entry for all three steps, because the check at the end means something only after
		// both removals have run.
		const wipe = () => {
			audio.deleteAllAudio();
			for (const folder of ["note-audio", "meeting-audio"]) removeFolder(dataPath, folder);
			audio.assertEmpty(); // last: what resists must not save the rest
		};
		return running.own(audio, { wipe: { "Audio delete": wipe } });
	})
	.add("noteFiles", ({ databaseManager, windowManager }, { shell, running }) => {
		const tellFailure = (path: string) => windowManager.sendToControlPanel("note-files-failed", { path });
		const thread = new MirrorThread(shell.app);
		// `ask` is called on the thread itself, so it keeps its `this`. The note files get this
		// function and never see the thread.
		const askMirror = (question: MirrorQuestion) => thread.ask(question);
		return running.own(
			new NoteFiles({ databaseManager, dataPath: shell.app.dataPath, askMirror, tellFailure }),
			{
				stopServer: ["note-files", (files) => files.finish()],
				wipe: { "Note files": (files) => files.deleteOwnFolder() },
			},
		);
	})
	.add("searchThread", ({ databaseManager }, { shell, running }) => {
		// Shared by the ordinary stop and the wipe, so stopping has to bear a second call if both
		// happen.
		const stop = (search: SearchThread) => search.stop();
		const search = new SearchThread(databaseManager, searchProgram(shell.app));
		return running.own(search, { stop, wipe: { "Search stop": stop } });
	})
	.add("downloadRegistry", ({ broadcasting, windowManager }, { running }) => {
		const tell = (job: DownloadJob) => broadcasting.broadcastToWindows("download-job-updated", job);
		const registry = new DownloadRegistry(tell);
		// The window manager exists before the registry, so it gets its question here. The list is
		// read anew on each call: one job in it answers true, an empty list false.
		windowManager.isDownloading = () => registry.list().length > 0;
		return running.own(registry, { stop: (downloads) => downloads.cancelAll() });
	})
	/** Not ready until somebody starts it, which nothing does yet. */
	.add("vectorIndex", () => new VectorIndex(debugLogger))
	.add("noteChanges", (made) => new NoteChanges({ ...made, ...made.broadcasting }))
	.add("labelOneOnOne", (made) => createOneOnOneLabels(made))
	.add("recordingChanges", (made, { running }) => {
		const changes = new RecordingChanges({ ...made, ...made.broadcasting });
		// `startAudioCleanup` runs right here, not at the stop: the cleanup begins with this step,
		// and what the call returns is kept as the function that ends it.
		return running.own(changes, { stop: startAudioCleanup(changes, made.databaseManager) });
	})
	.add("unsavedNotes", (_, { shell, running }) =>
		running.own(new UnsavedNotes(shell.app.dataPath), {
			wipe: { "Unsaved words": (unsaved) => unsaved.deleteAll() },
		}),
	)
	.add("deletedNotes", (made) => new DeletedNotes(made))
	.add("folderChanges", (made) => new FolderChanges(made));
