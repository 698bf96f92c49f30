import { as, domain, event, local, OF_THIS_MOMENT, rawEvent, request, signal } from "#bridge/define.ts";
import type {
	CudaDownloadProgress,
	ParakeetDownloadProgressData,
	WhisperDownloadProgressData,
} from "#types/downloads.ts";
import type {
	AudioDiagnosticsResult,
	CancelDownloadResult,
	CudaWhisperStatus,
	FFmpegAvailabilityResult,
	GpuDevice,
	GpuInfo,
	GpuPurpose,
	LocalTranscriptionOptions,
	ParakeetCheckResult,
	ParakeetDiagnosticsResult,
	ParakeetModelDeleteResult,
	ParakeetModelResult,
	ParakeetModelsListResult,
	ParakeetServerStatus,
	ParakeetTranscriptionResult,
	ServerStartResult,
	SpeechModelDownloadResult,
	SpeechModelsDeleteResult,
	TranscribeFileOptions,
	WhisperCheckResult,
	WhisperModelDeleteResult,
	WhisperModelResult,
	WhisperModelsListResult,
	WhisperServerStatus,
	WhisperTranscriptionResult,
} from "#types/engines.ts";
import type { MachineProfile } from "#types/platform.ts";
import type { Outcome, Result } from "#types/result.ts";
import type { SttQualitySettings, WhisperVadSettings } from "#types/speech.ts";
import type { SpeechReadiness } from "#types/speechReadiness.ts";

/** Speech recognition on this machine: the engines, their models and servers, and the GPUs. */
export const engines = domain({
	transcribeLocalWhisper: request(
		"transcribe-local-whisper",
		as<(audio: Uint8Array, options?: LocalTranscriptionOptions) => WhisperTranscriptionResult>(),
	),
	/** Of the dictation that this window has sent last: the next one needn't wait for it. */
	cancelLocalTranscription: request("cancel-local-transcription", as<() => void>()),
	checkWhisperInstallation: request("check-whisper-installation", as<() => WhisperCheckResult>()),
	downloadWhisperModel: request(
		"download-whisper-model",
		as<(modelName: string) => SpeechModelDownloadResult>(),
	),
	onWhisperDownloadProgress: rawEvent(
		"whisper-download-progress",
		as<WhisperDownloadProgressData>(),
		OF_THIS_MOMENT,
	),
	checkModelStatus: request("check-model-status", as<(modelName: string) => WhisperModelResult>()),
	listWhisperModels: request("list-whisper-models", as<() => WhisperModelsListResult>()),
	deleteWhisperModel: request("delete-whisper-model", as<(modelName: string) => WhisperModelDeleteResult>()),
	deleteAllWhisperModels: request("delete-all-whisper-models", as<() => SpeechModelsDeleteResult>()),
	cancelWhisperDownload: request("cancel-whisper-download", as<() => CancelDownloadResult>()),
	checkFFmpegAvailability: request("check-ffmpeg-availability", as<() => FFmpegAvailabilityResult>()),
	getAudioDiagnostics: request("get-audio-diagnostics", as<() => AudioDiagnosticsResult>()),
	whisperServerStart: request("whisper-server-start", as<(modelName: string) => ServerStartResult>()),
	whisperServerStop: request("whisper-server-stop", as<() => void>()),
	whisperServerStatus: request("whisper-server-status", as<() => WhisperServerStatus>()),
	/** To the window that asked, before it gets its answer. */
	onNoAudioDetected: rawEvent("no-audio-detected", as<void>()),

	transcribeLocalParakeet: request(
		"transcribe-local-parakeet",
		as<(audio: Uint8Array, options?: LocalTranscriptionOptions) => ParakeetTranscriptionResult>(),
	),
	checkParakeetInstallation: request("check-parakeet-installation", as<() => ParakeetCheckResult>()),
	downloadParakeetModel: request(
		"download-parakeet-model",
		as<(modelName: string) => SpeechModelDownloadResult>(),
	),
	onParakeetDownloadProgress: rawEvent(
		"parakeet-download-progress",
		as<ParakeetDownloadProgressData>(),
		OF_THIS_MOMENT,
	),
	checkParakeetModelStatus: request(
		"check-parakeet-model-status",
		as<(modelName: string) => ParakeetModelResult>(),
	),
	listParakeetModels: request("list-parakeet-models", as<() => ParakeetModelsListResult>()),
	deleteParakeetModel: request(
		"delete-parakeet-model",
		as<(modelName: string) => ParakeetModelDeleteResult>(),
	),
	deleteAllParakeetModels: request("delete-all-parakeet-models", as<() => SpeechModelsDeleteResult>()),
	cancelParakeetDownload: request("cancel-parakeet-download", as<() => CancelDownloadResult>()),
	getParakeetDiagnostics: request("get-parakeet-diagnostics", as<() => ParakeetDiagnosticsResult>()),
	parakeetServerStart: request("parakeet-server-start", as<(modelName: string) => ServerStartResult>()),
	parakeetServerStop: request("parakeet-server-stop", as<() => void>()),
	parakeetServerStatus: request("parakeet-server-status", as<() => ParakeetServerStatus>()),

	/** Of the engine and model that the settings name now. */
	getSpeechReadiness: request("get-speech-readiness", as<() => SpeechReadiness>()),
	onSpeechReadinessChanged: event("speech-readiness-changed", as<SpeechReadiness>()),
	/** Of the engine of local language models. Asked only by those who use one: it is built for them. */
	getLanguageReadiness: request("get-language-readiness", as<() => SpeechReadiness>()),
	onLanguageReadinessChanged: event("text-readiness-changed", as<SpeechReadiness>()),

	selectAudioFile: request("select-audio-file", as<() => { canceled: boolean; filePath?: string }>()),
	/** Bytes, 0 when it can't be read. */
	getFileSize: request("get-file-size", as<(filePath: string) => number>()),
	transcribeAudioFile: request(
		"transcribe-audio-file",
		as<(filePath: string, options?: TranscribeFileOptions) => WhisperTranscriptionResult>(),
	),
	/** Empty for a file that isn't on disk. */
	getPathForFile: local(as<(file: File) => string>()),

	detectGpu: request("detect-gpu", as<() => GpuInfo>()),
	listGpus: request("list-gpus", as<() => GpuDevice[]>()),
	setGpuDeviceIndex: request("set-gpu-device-index", as<(purpose: GpuPurpose, index: number) => Outcome>()),
	/** The index as text, "0" when none was chosen. */
	getGpuDeviceIndex: request("get-gpu-device-index", as<(purpose: GpuPurpose) => string>()),
	getSystemHardwareProfile: request("system-hardware-profile", as<() => MachineProfile | null>()),
	getCudaWhisperStatus: request("get-cuda-whisper-status", as<() => CudaWhisperStatus>()),
	downloadCudaWhisperBinary: request("download-cuda-whisper-binary", as<() => Outcome>()),
	cancelCudaWhisperDownload: request("cancel-cuda-whisper-download", as<() => CancelDownloadResult>()),
	deleteCudaWhisperBinary: request("delete-cuda-whisper-binary", as<() => Outcome>()),
	onCudaDownloadProgress: event("cuda-download-progress", as<CudaDownloadProgress>(), OF_THIS_MOMENT),
	onCudaFallbackNotification: signal("cuda-fallback-notification"),

	getWhisperVadConfig: request("whisper-vad-get-config", as<() => Result<{ config: WhisperVadSettings }>>()),
	setWhisperVadConfig: request(
		"whisper-vad-set-config",
		as<(config: Partial<WhisperVadSettings>) => Result<{ config: WhisperVadSettings }>>(),
	),
	getSttQualityConfig: request("stt-quality-get-config", as<() => Result<{ config: SttQualitySettings }>>()),
	setSttQualityConfig: request(
		"stt-quality-set-config",
		as<(config: Partial<SttQualitySettings>) => Result<{ config: SttQualitySettings }>>(),
	),
});
