import { as, domain, event, optional, request, send } from "#bridge/define.ts";
import type { Result } from "#types/result.ts";
import type {
	StreamingFailure,
	StreamingSessionEnd,
	StreamingSessionOptions,
	StreamingStatus,
} from "#types/speech.ts";

const warmup =
	as<(options?: StreamingSessionOptions) => { success: true; alreadyWarm?: true } | StreamingFailure>();
type Started = { success: true; usedWarmConnection?: boolean } | StreamingFailure;
/** 16-bit PCM, mono, 16000 samples a second. */
const audio = as<(audioBuffer: Uint8Array) => void>();
const text = as<string>();
const connect = as<(options: StreamingSessionOptions) => { success: true } | StreamingFailure>();

/** A partial text replaces the one before; a final text is all of the session so far. */
export const streaming = domain({
	assemblyAiStreamingWarmup: optional(request("assemblyai-streaming-warmup", warmup)),
	assemblyAiStreamingStart: optional(
		request("assemblyai-streaming-start", as<(options?: StreamingSessionOptions) => Started>()),
	),
	assemblyAiStreamingSend: optional(send("assemblyai-streaming-send", audio)),
	assemblyAiStreamingForceEndpoint: optional(send("assemblyai-streaming-force-endpoint", as<() => void>())),
	assemblyAiStreamingStop: optional(
		request("assemblyai-streaming-stop", as<() => Result<{ text: string }>>()),
	),
	assemblyAiStreamingStatus: optional(request("assemblyai-streaming-status", as<() => StreamingStatus>())),
	onAssemblyAiPartialTranscript: optional(event("assemblyai-partial-transcript", text)),
	onAssemblyAiFinalTranscript: optional(event("assemblyai-final-transcript", text)),
	onAssemblyAiError: optional(event("assemblyai-error", text)),
	onAssemblyAiSessionEnd: optional(event("assemblyai-session-end", as<StreamingSessionEnd>())),

	deepgramStreamingWarmup: optional(request("deepgram-streaming-warmup", warmup)),
	deepgramStreamingStart: optional(
		request(
			"deepgram-streaming-start",
			as<(options?: StreamingSessionOptions & { forceNew?: boolean }) => Started>(),
		),
	),
	deepgramStreamingSend: optional(send("deepgram-streaming-send", audio)),
	deepgramStreamingFinalize: optional(send("deepgram-streaming-finalize", as<() => void>())),
	deepgramStreamingStop: optional(
		request(
			"deepgram-streaming-stop",
			as<() => Result<{ text: string; model: string; audioBytesSent: number }>>(),
		),
	),
	deepgramStreamingStatus: optional(request("deepgram-streaming-status", as<() => StreamingStatus>())),
	onDeepgramPartialTranscript: optional(event("deepgram-partial-transcript", text)),
	onDeepgramFinalTranscript: optional(event("deepgram-final-transcript", text)),
	onDeepgramError: optional(event("deepgram-error", text)),
	onDeepgramSessionEnd: optional(event("deepgram-session-end", as<StreamingSessionEnd>())),

	dictationRealtimeWarmup: optional(request("dictation-realtime-warmup", connect)),
	dictationRealtimeStart: optional(request("dictation-realtime-start", connect)),
	dictationRealtimeSend: optional(send("dictation-realtime-send", audio)),
	dictationRealtimeStop: optional(
		request("dictation-realtime-stop", as<() => { success: true; text: string }>()),
	),
	onDictationRealtimePartial: optional(event("dictation-realtime-partial", text)),
	onDictationRealtimeFinal: optional(event("dictation-realtime-final", text)),
	onDictationRealtimeError: optional(event("dictation-realtime-error", text)),
	onDictationRealtimeSessionEnd: optional(event("dictation-realtime-session-end", as<{ text?: string }>())),
});
