import { useTranslation } from "react-i18next";
import { useShallow } from "zustand/react/shallow";
import { logger } from "#renderer/app/logger.ts";
import { meetingRecorder } from "#renderer/meetings/meetingRecorder.ts";
import { useMeetingRecordingStore } from "#renderer/meetings/meetingRecordingStore.ts";
import { panel } from "#renderer/windows/panelStore.ts";
import type { NoteItem } from "#types/store.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

/** What is being recorded into a note, and how to start and stop that. */
export function useNoteCapture({ id, folder_id }: Pick<NoteItem, "id" | "folder_id">) {
	const { t } = useTranslation();
	const { isStarting, isRecording, isProcessing, trouble, startedAt, completed, total } =
		useMeetingRecordingStore(
			useShallow((state) => {
				const isOurs = state.recordingNoteId === id;
				return {
					isStarting: isOurs && state.isAnnouncing,
					isRecording: isOurs && state.isRecording,
					isProcessing: isOurs && state.isTranscribing,
					trouble: isOurs ? state.troubles.at(-1) : undefined,
					startedAt: state.startedAt,
					completed: state.batchCompletedChunks,
					total: state.batchTotalChunks,
				};
			}),
		);
	const progress =
		total > 0
			? t("notes.editor.batchTranscribing", { completed, total })
			: t("notes.editor.batchTranscribingIndeterminate");
	return {
		isStarting,
		isRecording,
		isProcessing,
		startedAt,
		trouble: trouble ? t(trouble.title as "notes.capture.notStored.title") : undefined,
		processingLabel: isProcessing ? progress : undefined,
		onStartRecording: () =>
			panel.requestRecording({ noteId: id, folderId: folder_id ?? 0, kind: "note", event: null }),
		onStopRecording: () =>
			inBackground(logger, "Stopping a recording", () => meetingRecorder.stopRecording()),
	};
}
