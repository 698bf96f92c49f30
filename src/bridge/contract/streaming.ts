/*
 * Carries live speech to three streaming transcribers and their words back. Each has a warmup, a
 * start, a one-way send for audio and a stop that answers with the text; partial and final texts,
 * errors and the end of the session arrive meanwhile as events. Since a `send` returns nothing to
 * the window, trouble with a piece of audio can't show up at that call. The shared types below
 * keep the three sets of rows alike where they agree.
 */
import { as, domain, event, request, send } from "#bridge/define.ts";
import type { Result } from "#types/result.ts";
import type {
	StreamingFailure,
	StreamingSessionEnd,
	StreamingSessionOptions,
	StreamingStatus,
} from "#types/speech.ts";

/**
 * For AssemblyAI and Deepgram. `alreadyWarm` is either `true` or absent, so a warmup that had to
 * connect simply leaves it out.
 */
const warmup =
	as<(options?: StreamingSessionOptions) => { success: true; alreadyWarm?: true } | StreamingFailure>();
/**
 * Only the answer, not the whole function, because the two starts that use it differ in their
 * options: Deepgram's also take `forceNew`. Unlike `alreadyWarm`, `usedWarmConnection` may be an
 * explicit `false`.
 */
type Started = { success: true; usedWarmConnection?: boolean } | StreamingFailure;
/** 16-bit PCM, mono, 16000 samples a second. */
const audio = as<(audioBuffer: Uint8Array) => void>();
/**
 * Payload of the partial, final and error events alike: an error arrives as a bare string, not as
 * an object with a `message`.
 */
const text = as<string>();
/**
 * Serves both warmup and start of the realtime dictation. Its options are required, unlike those
 * of the other two services, and success doesn't tell whether a warm connection was used.
 */
const connect = as<(options: StreamingSessionOptions) => { success: true } | StreamingFailure>();
/** `discard`: the words aren't wanted. `isCut`: the service may have missed some. */
type Stop<Answer> = (options?: { discard?: boolean }) => Result<{ text: string; isCut?: true } & Answer>;

/** A partial text replaces the one before; a final text is all of the session so far. */
export const streaming = domain({
	assemblyAiStreamingWarmup: request("assemblyai-streaming-warmup", warmup),
	assemblyAiStreamingStart: request(
		"assemblyai-streaming-start",
		as<(options?: StreamingSessionOptions) => Started>(),
	),
	assemblyAiStreamingSend: send("assemblyai-streaming-send", audio),
	assemblyAiStreamingForceEndpoint: send("assemblyai-streaming-force-endpoint", as<() => void>()),
	assemblyAiStreamingStop: request("assemblyai-streaming-stop", as<Stop<object>>()),
	assemblyAiStreamingStatus: request("assemblyai-streaming-status", as<() => StreamingStatus>()),
	onAssemblyAiPartialTranscript: event("assemblyai-partial-transcript", text),
	onAssemblyAiFinalTranscript: event("assemblyai-final-transcript", text),
	onAssemblyAiError: event("assemblyai-error", text),
	onAssemblyAiSessionEnd: event("assemblyai-session-end", as<StreamingSessionEnd>()),

	deepgramStreamingWarmup: request("deepgram-streaming-warmup", warmup),
	deepgramStreamingStart: request(
		"deepgram-streaming-start",
		as<(options?: StreamingSessionOptions & { forceNew?: boolean }) => Started>(),
	),
	deepgramStreamingSend: send("deepgram-streaming-send", audio),
	deepgramStreamingFinalize: send("deepgram-streaming-finalize", as<() => void>()),
	deepgramStreamingStop: request(
		"deepgram-streaming-stop",
		as<Stop<{ model: string; audioBytesSent: number }>>(),
	),
	deepgramStreamingStatus: request("deepgram-streaming-status", as<() => StreamingStatus>()),
	onDeepgramPartialTranscript: event("deepgram-partial-transcript", text),
	onDeepgramFinalTranscript: event("deepgram-final-transcript", text),
	onDeepgramError: event("deepgram-error", text),
	onDeepgramSessionEnd: event("deepgram-session-end", as<StreamingSessionEnd>()),

	dictationRealtimeWarmup: request("dictation-realtime-warmup", connect),
	dictationRealtimeStart: request("dictation-realtime-start", connect),
	dictationRealtimeSend: send("dictation-realtime-send", audio),
	dictationRealtimeStop: request("dictation-realtime-stop", as<Stop<object>>()),
	onDictationRealtimePartial: event("dictation-realtime-partial", text),
	onDictationRealtimeFinal: event("dictation-realtime-final", text),
	onDictationRealtimeError: event("dictation-realtime-error", text),
	onDictationRealtimeSessionEnd: event("dictation-realtime-session-end", as<{ text?: string }>()),
});
