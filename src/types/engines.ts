/** Answers of the local speech engines, the GPU probes and the local language-model server. */
export interface GpuDevice {
	index: number;
	name: string;
	/** 0: unknown. */
	vramMb: number;
}
export interface GpuInfo {
	hasNvidiaGpu: boolean;
	gpuName?: string;
	driverVersion?: string;
	vramMb?: number;
}
export type GpuPurpose = "transcription" | "intelligence";

export interface CudaWhisperStatus {
	downloaded: boolean;
	downloading: boolean;
	path: string | null;
	gpuInfo: GpuInfo;
}

// ---- speech engines

interface EngineCheckResult {
	installed: boolean;
	working: boolean;
	path?: string;
}
export type WhisperCheckResult = EngineCheckResult;
export type ParakeetCheckResult = EngineCheckResult;

export interface SpeechModelResult {
	success: boolean;
	model: string;
	downloaded: boolean;
	path?: string;
	size_bytes?: number;
	/** MiB, rounded. */
	size_mb?: number;
	error?: string;
	code?: string;
}
export type WhisperModelResult = SpeechModelResult;
export type ParakeetModelResult = SpeechModelResult;
/** A download that failed names no model. */
export type SpeechModelDownloadResult = SpeechModelResult | { success: false; error: string; code: string };

export interface SpeechModelDeleteResult {
	success: boolean;
	model: string;
	deleted: boolean;
	freed_bytes?: number;
	freed_mb?: number;
	error?: string;
}
export type WhisperModelDeleteResult = SpeechModelDeleteResult;
export type ParakeetModelDeleteResult = SpeechModelDeleteResult;

export interface SpeechModelsDeleteResult {
	success: boolean;
	deleted_count?: number;
	freed_bytes?: number;
	freed_mb?: number;
	error?: string;
}

interface SpeechModelsListResult {
	success: boolean;
	/** In the order of the catalogue. */
	models: SpeechModelResult[];
	cache_dir: string;
}
export type WhisperModelsListResult = SpeechModelsListResult;
export type ParakeetModelsListResult = SpeechModelsListResult;

export interface CancelDownloadResult {
	success: boolean;
	message?: string;
	error?: string;
}

export interface FFmpegAvailabilityResult {
	available: boolean;
	path?: string;
	error?: string;
}

interface EngineDiagnostics {
	platform: string;
	arch: string;
	resourcesPath: string | null;
	isPackaged: boolean;
	modelsDir: string;
	/** The downloaded ones. */
	models: string[];
}
interface ProgramDiagnostics {
	available: boolean;
	path: string | null;
}
export interface AudioDiagnosticsResult extends EngineDiagnostics {
	ffmpeg: ProgramDiagnostics & { error: string | null };
	whisperServer: ProgramDiagnostics;
}
export interface ParakeetDiagnosticsResult extends EngineDiagnostics {
	sherpaOnnx: ProgramDiagnostics;
}

export type ServerStartResult = { success: true; port: number } | { success: false; reason: string };

export interface WhisperServerStatus {
	available: boolean;
	running: boolean;
	port: number | null;
	hostname: string | null;
	/** A server on the local network. */
	isRemote: boolean;
	modelPath: string | null;
	modelName: string | null;
}
export interface ParakeetServerStatus {
	available: boolean;
	running: boolean;
	port: number | null;
	modelName: string | null;
}

// ---- recognition

export interface LocalTranscriptionOptions {
	model?: string;
	/** Absent: detected. */
	language?: string;
	/** Whisper only: words that it should spell right. */
	initialPrompt?: string;
}
export interface TranscribeFileOptions extends LocalTranscriptionOptions {
	provider?: "whisper" | "nvidia";
}

export interface TimedText {
	text: string;
	/** Seconds from the start of the clip. */
	start: number;
	end?: number;
}
/** Without speech: no success, and "No audio detected" as message. */
export interface LocalTranscriptionResult {
	success: boolean;
	text?: string;
	/** Only when asked for. */
	segments?: TimedText[];
	/** Parts of a long recording are missing. Their places are marked in the text. */
	incomplete?: true;
	message?: string;
	/** For the program: "model_not_found", "ffmpeg_error" … */
	error?: string;
}
export type WhisperTranscriptionResult = LocalTranscriptionResult;
export type ParakeetTranscriptionResult = Omit<LocalTranscriptionResult, "segments">;

// ---- language-model server

/** null: no server runs. */
export type GpuBackend = "vulkan" | "cpu" | "metal" | null;

export interface LlamaServerStatus {
	available: boolean;
	running: boolean;
	port: number | null;
	modelPath: string | null;
	modelName: string | null;
	contextSize: number | null;
	backend: GpuBackend;
	gpuAccelerated: boolean;
}

export interface VulkanGpuResult {
	available: boolean;
	deviceName?: string | null;
	error?: string;
}

export interface LlamaVulkanStatus {
	supported: boolean;
	downloaded: boolean;
	downloading?: boolean;
	error?: string;
}
