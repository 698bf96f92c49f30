import type { AppBridge } from "#bridge/appBridge.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import type { SttConfig } from "#types/speech.ts";
import type { RouteSettings } from "#utils/dictation/chooseRoute.ts";
import { isLiveModel } from "#utils/speech/speechModel.ts";
import { whoHears } from "#utils/speech/whoHears.ts";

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
export type StreamingProvider = StreamingProviders[keyof StreamingProviders];

interface StreamingChoice {
	context: "dictation" | "notes";
	/** As the cloud's configuration names it. */
	streamingProvider?: string;
	cloudTranscriptionModel: string;
}
const defaultProvider = ({ context }: StreamingChoice) =>
	context === "notes" ? "deepgram" : "openai-realtime";

/** The name that results carry. A realtime model can send the audio elsewhere. */
export const getStreamingProviderName = (choice: StreamingChoice): string =>
	choice.streamingProvider || defaultProvider(choice);

/** Where the audio goes. */
export function getStreamingProvider(bridge: AppBridge, choice: StreamingChoice): StreamingProvider {
	const providers = createStreamingProviders(bridge);
	// It recognises in one way only, whatever else is configured.
	if (isLiveModel(choice.cloudTranscriptionModel)) return providers["openai-realtime"];
	const name = getStreamingProviderName(choice);
	return providers[
		Object.hasOwn(providers, name) ? (name as keyof StreamingProviders) : defaultProvider(choice)
	];
}

type StreamingSettings = Pick<SettingsValues, keyof RouteSettings | "openaiApiKey">;

/** Whether a dictation is heard while it is spoken. Nobody hears it who wouldn't be sent its recording. */
export function shouldUseStreaming(settings: StreamingSettings, config: SttConfig | null): boolean {
	const { route, provider } = whoHears(settings);
	if (provider === "local" || provider === "lan" || config?.dictation?.mode === "batch") return false;
	const isAccount = route === "account";
	if (!isLiveModel(settings.cloudTranscriptionModel)) {
		return isAccount && config?.dictation?.mode === "streaming";
	}
	const hasOwnKey = settings.cloudTranscriptionMode === "byok" && settings.openaiApiKey.trim() !== "";
	return (settings.cloudTranscriptionProvider || "openai") === "openai" && (isAccount || hasOwnKey);
}
