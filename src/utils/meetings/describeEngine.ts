/*
 * Reduces the options that a transcription was started with to a route, a provider and a model.
 * Local options take the same helper in both functions; a cloud provider that isn't given becomes
 * "unknown" rather than an error.
 */
import type { LiveCallEngine } from "#types/liveCall.ts";
import type { BatchTranscriptionOptions, MeetingStreamingOptions } from "#types/meetings.ts";

const localEngine = ({
	localProvider,
	localModel,
}: Pick<BatchTranscriptionOptions, "localProvider" | "localModel">) => ({
	provider: localProvider === "nvidia" ? "parakeet" : "whisper",
	model: localModel || null,
});

/** Who transcribes a running recording, as it was started: the settings may have changed since. */
export function describeBatchEngine(options: Partial<BatchTranscriptionOptions> = {}): LiveCallEngine {
	if (options.provider === "local") return { route: "local", ...localEngine(options) };
	// Decided before the cloud provider is read, so that a "groq" left in the options has no say.
	if (options.mode === "orvasi") return { route: "cloud-batch", provider: "orvasi", model: null };
	const { cloudProvider, cloudModel } = options;
	return { route: "cloud-batch", provider: cloudProvider || "unknown", model: cloudModel || null };
}

export function describeStreamingEngine(options: Partial<MeetingStreamingOptions> = {}): LiveCallEngine {
	if (options.provider === "local") return { route: "local-streaming", ...localEngine(options) };
	// Only the ending goes: "deepgram-realtime" becomes "deepgram".
	const provider = (options.provider || "unknown").replace(/-realtime$/, "");
	return { route: "cloud-realtime", provider, model: null };
}
