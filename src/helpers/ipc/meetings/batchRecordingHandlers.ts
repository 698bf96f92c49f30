/*
 * Answers the windows' requests about batch recordings, leaving the work to PageRecordings. A page
 * opens a recording, audio is written to it, and it is then transcribed or closed, which discards
 * it; a token names the recording when it is moved or closed, or when its system capture is
 * started or stopped. After a successful transcription asked for by the main window, the note's
 * words are also broadcast.
 */
import type { meetings } from "#bridge/contract/meetings.ts";
import { fromPage, type HandlersOf } from "#bridge/define.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { PageRecordings } from "#helpers/meetings/capture/pageRecordings.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { Broadcasting } from "#helpers/windows/broadcast.ts";
import type { WindowManager } from "#helpers/windows/windowManager.ts";
import { attempt } from "#utils/lib/attempt.ts";

interface BatchRecordingNeeds extends Pick<Broadcasting, "broadcastToWindows"> {
	databaseManager: Pick<DatabaseManager, "getNote">;
	windowManager: Pick<WindowManager, "mainWindow">;
	pageRecordings: PageRecordings;
}

/** Conversations that are transcribed at their end. */
export const batchRecordingHandlers = (hub: BatchRecordingNeeds) => {
	const { pageRecordings } = hub;
	const scope = "batch-recording";
	/** Whoever looks at notes wants to know where the words went. */
	const tellDictated = (noteId: number) => {
		const note = hub.databaseManager.getNote(noteId);
		// A deleted note can still have its row, with deleted_at set, so finding one is not
		// enough.
		if (!note || note.deleted_at) return; // the overlay offers them for another one
		const { title: noteTitle, transcript } = note;
		hub.broadcastToWindows("dictation-speaker-complete", {
			noteId,
			noteTitle,
			transcript: transcript || null,
		});
	};
	return {
		batchRecordingOpen: fromPage((page, options) =>
			attempt(debugLogger, { failure: "Failed to open batch recording session", scope }, () =>
				pageRecordings.open(page, options),
			),
		),
		batchRecordingMove: ({ token, noteId }) =>
			attempt(debugLogger, { failure: "Failed to move a recording to another note", scope }, () =>
				pageRecordings.move(token, noteId),
			),
		batchRecordingWrite: (audio) => pageRecordings.write(audio),
		batchRecordingClose: ({ token }) =>
			attempt(debugLogger, { failure: "Failed to close batch recording session", scope }, () =>
				pageRecordings.discard(token),
			),
		batchRecordingStartSystemCapture: ({ token }) => pageRecordings.startSystemCapture(token),
		batchRecordingStopSystemCapture: async ({ token }) => {
			// Awaited so that the answer comes after the stop has been carried out.
			await pageRecordings.stopSystemCapture(token);
			return { success: true };
		},
		batchRecordingTranscribe: fromPage(async (page, asked) => {
			const heard = await pageRecordings.transcribe(asked);
			// Compared by identity. Without a main window the right side is undefined, and nothing
			// is broadcast.
			const isDictated = page === hub.windowManager.mainWindow?.page;
			if (isDictated && heard.success && heard.noteId !== null) tellDictated(heard.noteId);
			// The null stands only if heard brings no diarizationSessionId of its own, as the
			// later spread wins.
			return { diarizationSessionId: null, ...heard };
		}),
	} satisfies Partial<HandlersOf<typeof meetings>>;
};
