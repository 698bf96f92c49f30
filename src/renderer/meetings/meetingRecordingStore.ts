import { create } from "zustand";

export interface MeetingRecordingState {
	isRecording: boolean;
	/** After the stop, until the last part has its text. */
	isTranscribing: boolean;
	recordingNoteId: number | null;
	recordingNoteTitle: string | null;
	recordingFolderId: number | null;
	/** Of the parts that a recording is transcribed in; 0 until their number is known. */
	batchCompletedChunks: number;
	batchTotalChunks: number;
	/** 0 to 1. */
	currentMicLevel: number;
}

/** The recording of a meeting or into a note, as every view of this window sees it. */
export const useMeetingRecordingStore = create<MeetingRecordingState>(() => ({
	isRecording: false,
	isTranscribing: false,
	recordingNoteId: null,
	recordingNoteTitle: null,
	recordingFolderId: null,
	batchCompletedChunks: 0,
	batchTotalChunks: 0,
	currentMicLevel: 0,
}));

interface MeetingRecorder {
	/** Loads what a recording needs, so that it starts at once. */
	prepare(): Promise<void>;
	/** Of the running recording's microphone. */
	micAnalyser(): AnalyserNode | null;
	/** Resolves when nothing is recorded any more. */
	stop(): Promise<void>;
}
/** What other subjects may ask of the recorder; empty where this window has none. */
export const meetingRecorder: Partial<MeetingRecorder> = {};
