/*
 * Decides whether speech is recognised while the user talks, and through which bridge methods.
 * Each service's methods are gathered under common names, so a caller can run a session without
 * knowing which service it has. The name shown in results and the service that gets the audio are
 * worked out separately, since a realtime model overrides the configured service but not its name.
 * Whether to stream at all depends on the settings and on the cloud's configuration.
 */
import type { AppBridge } from "#bridge/appBridge.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import type { SttConfig } from "#types/speech.ts";
import { type HearerSettings, type LiveHearer, whoHearsLive } from "#utils/speech/whoHears.ts";

/** What each service that recognises while the user speaks is asked through. */
const createStreamingProviders = (bridge: AppBridge) => ({
	deepgram: {
		warmup: bridge.deepgramStreamingWarmup,
		start: bridge.deepgramStreamingStart,
		send: bridge.deepgramStreamingSend,
		finalize: bridge.deepgramStreamingFinalize,
		stop: bridge.deepgramStreamingStop,
		onPartial: bridge.onDeepgramPartialTranscript,
		onFinal: bridge.onDeepgramFinalTranscript,
		onError: bridge.onDeepgramError,
		onSessionEnd: bridge.onDeepgramSessionEnd,
	},
	assemblyai: {
		warmup: bridge.assemblyAiStreamingWarmup,
		start: bridge.assemblyAiStreamingStart,
		send: bridge.assemblyAiStreamingSend,
		finalize: bridge.assemblyAiStreamingForceEndpoint,
		stop: bridge.assemblyAiStreamingStop,
		onPartial: bridge.onAssemblyAiPartialTranscript,
		onFinal: bridge.onAssemblyAiFinalTranscript,
		onError: bridge.onAssemblyAiError,
		onSessionEnd: bridge.onAssemblyAiSessionEnd,
	},
	"openai-realtime": {
		warmup: bridge.dictationRealtimeWarmup,
		start: bridge.dictationRealtimeStart,
		send: bridge.dictationRealtimeSend,
		finalize: undefined,
		stop: bridge.dictationRealtimeStop,
		onPartial: bridge.onDictationRealtimePartial,
		onFinal: bridge.onDictationRealtimeFinal,
		onError: bridge.onDictationRealtimeError,
		onSessionEnd: bridge.onDictationRealtimeSessionEnd,
	},
});
type StreamingProviders = ReturnType<typeof createStreamingProviders>;
/**
 * One of the three entries. `finalize` is undefined for the realtime service, so callers must
 * check for it before the call.
 */
export type StreamingProvider = StreamingProviders[keyof StreamingProviders];

/**
 * The facts that both the name and the receiver are derived from. A `hearer` of null just means
 * that no realtime model overrides the choice.
 */
interface StreamingChoice {
	context: "dictation" | "notes";
	/** As the cloud's configuration names it. */
	streamingProvider?: string;
	hearer: Pick<LiveHearer, "service"> | null;
}
/**
 * Notes go to "deepgram" and dictations to "openai-realtime" when the configuration names nothing
 * that can be used.
 */
const defaultProvider = ({ context }: StreamingChoice) =>
	context === "notes" ? "deepgram" : "openai-realtime";

/** The name that results carry. A realtime model can send the audio elsewhere. */
export const getStreamingProviderName = (choice: StreamingChoice): string =>
	choice.streamingProvider || defaultProvider(choice);

/** Where the audio goes. */
export function getStreamingProvider(bridge: AppBridge, choice: StreamingChoice): StreamingProvider {
	// The entries hold methods taken off the bridge, so they are called without the bridge as
	// `this`.
	const providers = createStreamingProviders(bridge);
	// It recognises in one way only, whatever else is configured.
	if (choice.hearer?.service === "openai") return providers["openai-realtime"];
	const name = getStreamingProviderName(choice);
	// The name comes from configuration and may be unknown. An own-key check is needed because a
	// plain index would find inherited members: "toString" would yield a function instead of a
	// service. With that name, notes go to "deepgram".
	return providers[
		Object.hasOwn(providers, name) ? (name as keyof StreamingProviders) : defaultProvider(choice)
	];
}

/** Whether a dictation is heard while it is spoken. */
export function shouldUseStreaming(
	settings: HearerSettings & Pick<SettingsValues, "openaiApiKey">,
	config: SttConfig | null,
): boolean {
	const hearer = whoHearsLive(settings);
	const mode = config?.dictation?.mode;
	// The mode "batch" rules streaming out for every hearer, the user's own key included.
	if (!hearer || mode === "batch") return false;
	// The account's cloud has to ask for streaming outright; without a configuration the answer is
	// no.
	if (hearer.service === "cloud") return mode === "streaming";
	// Here a missing mode is no obstacle. Without an account a key is needed: "sk" with no
	// configuration gives true, a key of spaces gives false.
	return hearer.isByAccount || settings.openaiApiKey.trim() !== "";
}
