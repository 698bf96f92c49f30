import { create } from "zustand";
import type { RecordingError } from "#utils/dictation/recordingErrors.ts";

export interface MeetingRecordingState {
	/** A recording begins: the room hears of it, or the microphone opens. */
	isAnnouncing: boolean;
	isRecording: boolean;
	startedAt: number;
	/** There may be a call. In a room the microphone alone hears everybody. */
	isSystemAudioRecorded: boolean;
	/** After the stop, until the last part has its text. */
	isTranscribing: boolean;
	/** Null once it is deleted. */
	recordingNoteId: number | null;
	recordingNoteTitle: string | null;
	recordingFolderId: number | null;
	/** Of the parts that a recording is transcribed in; 0 until their number is known. */
	batchCompletedChunks: number;
	batchTotalChunks: number;
	/** 0 to 1. */
	currentMicLevel: number;
	/** The last one; each is an object of its own. */
	error: RecordingError | null;
	/**
	 * Those of them that still cost words. The latest says most of what is lost now. After the end they still say why words
	 * are missing, until the next one begins.
	 */
	troubles: readonly RecordingError[];
}

/** The latest recording of a meeting or into a note, as every view of this window sees it. */
export const useMeetingRecordingStore = create<MeetingRecordingState>(() => ({
	isAnnouncing: false,
	isRecording: false,
	startedAt: 0,
	isSystemAudioRecorded: false,
	isTranscribing: false,
	recordingNoteId: null,
	recordingNoteTitle: null,
	recordingFolderId: null,
	batchCompletedChunks: 0,
	batchTotalChunks: 0,
	currentMicLevel: 0,
	error: null,
	troubles: [],
}));
