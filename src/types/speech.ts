import type { Failure } from "./result.ts";

/** Speech recognition: streaming sessions, the cloud's configuration, and voice activity detection. */
export interface StreamingSessionOptions {
	sampleRate: number;
	/** Missing: the recogniser finds out. */
	language?: string;
	/** The custom dictionary, as hints. */
	keyterms?: string[];
	model?: string;
	/** The user's own key, or the account's cloud. */
	mode?: "byok" | "orvasi";
}
export interface StreamingFailure extends Failure {
	/** Text for people. */
	messageKey?: string;
	/** Of a failing network. */
	networkCode?: string;
}
export interface StreamingStatus {
	isConnected: boolean;
	sessionId: string | null;
}
export interface StreamingSessionEnd {
	/** Seconds that the recogniser processed. */
	audioDuration?: number;
	text?: string;
}

type TranscriptionMode = "batch" | "streaming";
/** `dictation` and the others are missing when no cloud is configured. */
export interface SttConfig {
	dictation?: { mode: TranscriptionMode };
	notes?: { mode: TranscriptionMode };
	streamingProvider?: string;
}
export interface NoteRecordingProvider {
	id: string;
	name: string;
	models: { id: string; name: string; default?: boolean }[];
}

/** What the cloud says of a transcription; cleanup reports it back. */
export interface CloudSttReport {
	sttProvider?: string;
	sttModel?: string;
	sttProcessingMs?: number;
	sttWordCount?: number;
	sttLanguage?: string;
	audioDurationMs?: number;
}
export interface HeardSpeech {
	text: string;
	/** Parts of the recording are missing. */
	incomplete?: true;
}
/** Where parts are missing, `warning` says how many. */
export interface CloudTranscript extends HeardSpeech {
	warning?: string;
}
export interface ChunkedUploadProgress {
	stage: "splitting" | "transcribing";
	chunksTotal: number;
	chunksCompleted: number;
}

export interface WhisperVadConfig {
	threshold: number;
	minSpeechDurationMs: number;
	minSilenceDurationMs: number;
	maxSpeechDurationS: number;
	speechPadMs: number;
	samplesOverlap: number;
}
/** The numbers, and where voice activity detection is on. */
export interface WhisperVadSettings extends WhisperVadConfig {
	dictationSileroEnabled: boolean;
	noteRecordingSileroEnabled: boolean;
	meetingSileroEnabled: boolean;
}
export interface SttQualitySettings {
	removeTranscriptionLoops: boolean;
}
