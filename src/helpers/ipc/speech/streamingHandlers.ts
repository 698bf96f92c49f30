/*
 * Connects windows with three live transcription services through one set of handlers.
 * `handlersOf` binds a dictation stream to its event names, and `streamingHandlers` hands the
 * results out under the method names of the bridge. Sound flows in through `send`; transcripts,
 * errors and the end of a session flow back as events to the page that called `start`. Warming up,
 * starting and stopping go through `answer`, which turns a thrown error into a failure result.
 */
import type { BridgeEvents } from "#bridge/appBridge.ts";
import type { streaming } from "#bridge/contract/streaming.ts";
import { fromPage, type HandlersOf } from "#bridge/define.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { DictationStream } from "#helpers/speech/streaming/dictationStream.ts";
import type { DictationStreams } from "#helpers/speech/streaming/dictationStreams.ts";
import type { SpeechCallbacks } from "#helpers/speech/streaming/speechSocket.ts";
import type { ShellPage } from "#types/shell.ts";
import type { StreamingFailure, StreamingSessionOptions } from "#types/speech.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

type Events = Record<"partial" | "final" | "error" | "end", keyof BridgeEvents>;
/**
 * `satisfies` checks the names against the bridge's events, so a misspelt one does not compile,
 * and still keeps the three keys known to the type checker.
 */
const EVENTS = {
	assemblyAi: {
		partial: "assemblyai-partial-transcript",
		final: "assemblyai-final-transcript",
		error: "assemblyai-error",
		end: "assemblyai-session-end",
	},
	deepgram: {
		partial: "deepgram-partial-transcript",
		final: "deepgram-final-transcript",
		error: "deepgram-error",
		end: "deepgram-session-end",
	},
	realtime: {
		partial: "dictation-realtime-partial",
		final: "dictation-realtime-final",
		error: "dictation-realtime-error",
		end: "dictation-realtime-session-end",
	},
} satisfies Record<string, Events>;
const tellPage = (page: ShellPage, { partial, final, error, end }: Events): SpeechCallbacks => ({
	onPartialTranscript: (text) => page.send(partial, text),
	onFinalTranscript: (text) => page.send(final, text),
	// Just the message reaches the window here; the end of a session, by contrast, is sent with
	// its whole result.
	onError: ({ message }) => page.send(error, message),
	onSessionEnd: (result) => page.send(end, result),
});

type Options = StreamingSessionOptions & { forceNew?: boolean };

/** A recording streams as soon as its window asks for it: the answer only tells whether the service listens by now. */
const handlersOf = (stream: DictationStream, events: Events) => ({
	// Success without `alreadyWarm` means that `warmUp` gave a falsy answer, not that it failed.
	// `forceNew`, if present, stays among the options here, while `start` takes it out and passes
	// it separately.
	warmup: (options: Partial<Options> = {}) =>
		answer("Streaming warmup", async () =>
			(await stream.warmUp(options)) ? { alreadyWarm: true as const } : {},
		),
	start: fromPage((page: ShellPage, { forceNew, ...options }: Partial<Options> = {}) =>
		answer("Streaming start", async () => ({
			usedWarmConnection: await stream.start(options, tellPage(page, events), { forceNew }),
		})),
	),
	// Not wrapped in `answer`: no success flag is added and no error is caught or logged, as with
	// `endTurn` and `status`.
	send: (pcm: Uint8Array) => stream.send(pcm),
	endTurn: () => stream.endTurn(),
	stop: (options?: { discard?: boolean }) => answer("Streaming stop", () => stream.stop(options)),
	status: () => stream.getStatus(),
});

async function answer<T extends object>(
	work: string,
	run: () => Promise<T>,
): Promise<({ success: true } & T) | StreamingFailure> {
	try {
		// `success` comes after the spread, so a field of that name in the result of `run` cannot
		// replace it.
		return { ...(await run()), success: true };
	} catch (error) {
		// The cast checks nothing. An ordinary Error has no `messageKey` or `networkCode`, and
		// those fields are then undefined in the answer.
		const { code, messageKey, networkCode } = error as Partial<StreamingFailure>;
		debugLogger.warn(`${work} failed`, { error: errorMessage(error), code, networkCode }, "streaming");
		return { success: false, error: errorMessage(error), code, messageKey, networkCode };
	}
}

/**
 * The realtime service has `endTurn` and `status` too, but the bridge gets no method for them.
 */
export const streamingHandlers = ({ dictationStreams }: { dictationStreams: DictationStreams }) => {
	const assemblyAi = handlersOf(dictationStreams["assemblyai-realtime"], EVENTS.assemblyAi);
	const deepgram = handlersOf(dictationStreams["deepgram-realtime"], EVENTS.deepgram);
	const realtime = handlersOf(dictationStreams["openai-realtime"], EVENTS.realtime);
	return {
		assemblyAiStreamingWarmup: assemblyAi.warmup,
		assemblyAiStreamingStart: assemblyAi.start,
		assemblyAiStreamingSend: assemblyAi.send,
		assemblyAiStreamingForceEndpoint: assemblyAi.endTurn,
		assemblyAiStreamingStop: assemblyAi.stop,
		assemblyAiStreamingStatus: assemblyAi.status,
		deepgramStreamingWarmup: deepgram.warmup,
		deepgramStreamingStart: deepgram.start,
		deepgramStreamingSend: deepgram.send,
		deepgramStreamingFinalize: deepgram.endTurn,
		deepgramStreamingStop: deepgram.stop,
		deepgramStreamingStatus: deepgram.status,
		dictationRealtimeWarmup: realtime.warmup,
		dictationRealtimeStart: realtime.start,
		dictationRealtimeSend: realtime.send,
		dictationRealtimeStop: realtime.stop,
	} satisfies HandlersOf<typeof streaming>;
};
